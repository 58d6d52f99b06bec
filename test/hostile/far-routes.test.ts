import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { API, expectOthersToGoOn, HOSTILE, JSON_TYPE, MEASURES_TAKE_MS, open, phone, route, startServers, times } from './attacker.ts';

/** Somebody asks for routes across a continent on real streets, as many as they can. */

/** A service that knows one road, in so many points. */
function roadOf(points: number): Buffer {
  const at = (i: number) => [-(71 + (50 * i) / points).toFixed(6), 42.36];
  const step = (from: number, to: number, type: string) => ({
    distance: 1,
    duration: 1,
    name: 'Main Street',
    maneuver: { type, location: at(from) },
    intersections: [{ location: at(from), bearings: [90], entry: [true] }],
    geometry: { type: 'LineString', coordinates: times(to - from + 1, (i) => at(from + i)) },
  });
  const legs = [{ distance: 1, duration: 1, steps: [step(0, points, 'depart'), step(points, points, 'arrive')] }];
  return Buffer.from(JSON.stringify({ code: 'Ok', routes: [{ distance: 1, duration: 1, legs }] }));
}
const [NEAR, FAR] = [roadOf(2), roadOf(2_000_000)];
/** Far answers that the service still has to give. */
const held = new Set<() => void>();
let mostHeld = 0;
let isSlow = true;

const service = createServer((request, response) => {
  const isFar = request.url!.includes(';-118');
  const answer = () => void response.end(isFar ? FAR : request.url!.includes('/driving/') ? NEAR : '{"elements":[],"features":[]}');
  if (!isFar || !isSlow) return answer();
  held.add(answer);
  response.on('close', () => held.delete(answer));
  mostHeld = Math.max(mostHeld, held.size);
});
startServers(async () => {
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  return { STREETS: 'real', ...Object.fromEntries(['OSRM', 'PHOTON', 'NOMINATIM', 'OVERPASS', 'MAP'].map((name) => [`STREETS_${name}`, address])) };
});
afterAll(() => void service.close());

const askFar = (i: number, address: string) => {
  const trip = JSON.stringify({ origin: { lat: 42.36, lng: -71.06 }, destination: { lat: 42.36, lng: -118 } });
  const request = open('POST', `${API}/route`, { ...JSON_TYPE, ...phone(`ktd-a-hostile-phone-${i}`, address) });
  const status = new Promise<number>((resolve) => {
    request.on('response', (answer) => resolve(answer.resume().statusCode!));
    request.on('close', () => resolve(0));
  });
  request.end(trip);
  return { request, status };
};
/** Each asks for a way through its own town, as drivers do. */
async function fiveDrive(): Promise<void> {
  const routes = times(5, (i) => route(-71.2 - i / 100, 42.36, phone(`ktd-a-driver-${i}`, `198.51.100.${i}`)));
  expect(await Promise.all(routes)).toEqual(Array(5).fill(200));
}

test('one phone that keeps asking leaves its neighbours their connections', async () => {
  const attack = times(190, (i) => askFar(i, HOSTILE));
  const told: number[] = [];
  for (const { status } of attack) void status.then((code) => told.push(code));
  await expect.poll(() => told.filter((code) => code === 503).length, { timeout: 60_000 }).toBeGreaterThan(170);
  for (const { request } of attack) request.destroy();
}, MEASURES_TAKE_MS);

test('a hundred far routes from many networks: few are fetched at a time, and others drive on', async () => {
  await expectOthersToGoOn(async () => {
    isSlow = true;
    const attack = times(100, (i) => askFar(i, `192.0.2.${i % 25}`));
    await fiveDrive();
    expect(mostHeld).toBeLessThan(3);
    isSlow = false;
    for (const answer of held) answer();
    // Others may be told to try again.
    await Promise.any(attack.map(async ({ status }) => expect(await status).toBe(200)));
    await fiveDrive();
    for (const { request } of attack) request.destroy();
  });
}, MEASURES_TAKE_MS);
