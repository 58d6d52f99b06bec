/*
 * Tests the route finder against a made-up server that draws straight roads with as many points as
 * a test wants. The first two tests call routeFinder directly and count the questions that reach
 * the server. The last goes through waysInThreads and measures how busy the main thread is
 * meanwhile.
 */
import { performance } from 'node:perf_hooks';
import { expect, test } from 'vitest';
import type { LatLng } from '../../lib/geo.ts';
import { waysInThreads } from './route-thread.ts';
import { routeFinder } from './routes.ts';

const wishes = { heading: null, hastyTurnSeconds: 0, preferences: { avoidHighways: false, avoidTolls: false }, types: [{ type: 'fastest' as const }], withInstructions: false };

/** One road due east, in so many points a leg. */
function answerTo(address: string, pointsOfLeg: number) {
  const places = /driving\/([^?]+)/.exec(address)![1]!.split(';').map((place) => place.split(',').map(Number) as [number, number]);
  const legs = places.slice(1).map(([lng, lat], i) => {
    // The start is left out and the last point falls on the leg's destination: from 0 to 1 in two
    // points gives 0.5 and 1. The finder keys the next leg by where this one ends, so a line that
    // stopped short would never be found again.
    const coordinates = Array.from({ length: pointsOfLeg }, (_, point) => [places[i]![0] + ((lng - places[i]![0]) * (point + 1)) / pointsOfLeg, lat]);
    const step = { distance: 1, duration: 1, name: '', maneuver: { type: 'depart' }, intersections: [], geometry: { type: 'LineString', coordinates } };
    return { distance: 1, duration: 1, steps: [step, { ...step, maneuver: { type: 'arrive' }, geometry: { type: 'LineString', coordinates: [] } }] };
  });
  return { code: 'Ok', routes: [{ distance: 1, duration: 1, legs }] };
}

function finder(pointsOfLeg: number) {
  const asked: string[] = [];
  const ask = (address: string) => {
    asked.push(address);
    return Promise.resolve({ status: 200, json: answerTo(address, pointsOfLeg) });
  };
  const ways = routeFinder('');
  const remember = (lines: unknown[]) => lines.map((_, i) => String(i));
  const go = (origin: LatLng, destination: LatLng, onward: LatLng[] = []) =>
    ways({ ...wishes, origin, destination, onward }, { ask, remember });
  return { asked, go };
}

test('legs wait for those who go on, but no more of them than there is room for', async () => {
  const places = Array.from({ length: 12 }, (_, lng) => ({ lat: 50, lng }));
  const go = async (points: number, from: number) => {
    // A new finder for each case, so no legs are left over from the one before.
    const { asked, go } = finder(points);
    await go(places[0]!, places[1]!, places.slice(2));
    await go(places[from]!, places[from + 1]!);
    return asked.length;
  };
  // The first request brings ten onward legs. At 1,000 points each they all fit into the 200,000
  // that are kept, so neither later request asks again. At 50,000 only the last four fit: leg 1
  // has gone and costs a second question, leg 10 is still there.
  expect([await go(1000, 1), await go(1000, 10), await go(50_000, 1), await go(50_000, 10)]).toEqual([1, 1, 2, 1]);
});

test('people drive from coast to coast; for the far end of the next continent nobody is asked', async () => {
  const { asked, go } = finder(2);
  const [boston, seattle, lisbon, vladivostok] = [[42.36, -71.06], [47.6, -122.33], [38.72, -9.14], [43.12, 131.89]].map(([lat, lng]) => ({ lat: lat!, lng: lng! })) as [LatLng, LatLng, LatLng, LatLng];
  expect(await go(boston, seattle)).toContain('"ok":true');
  expect(asked).toHaveLength(1);
  // The second trip is refused for its onward places: three crossings of some 4,000 kilometres
  // exceed the 8,000 allowed, though one alone passes. Both give null before the server is asked,
  // so the count stays at 1.
  expect([await go(lisbon, vladivostok), await go(boston, seattle, [boston, seattle])]).toEqual([null, null]);
  expect(asked).toHaveLength(1);
});

test('while a far way is read and written, there is time for others', async () => {
  const [origin, near, far] = [0, 0.01, 60].map((lng) => ({ lat: 50, lng })) as [LatLng, LatLng, LatLng];
  // Both answers are made and encoded before the measuring starts, so that this work doesn't count
  // as the main thread's.
  const json = (to: LatLng, points: number) => new TextEncoder().encode(JSON.stringify(answerTo(`driving/0,50;${to.lng},50?`, points)));
  const answers = [json(near, 2), json(far, 300_000)];
  const ask = async () => ({ status: 200, json: [answers.shift()!] });
  const ways = waysInThreads('', { near: ask, far: ask }, () => {});
  const caller = { network: '', phone: '', isWanted: () => true };
  // The thread has to start first.
  await ways({ ...wishes, origin, destination: near }, caller);
  const before = performance.eventLoopUtilization();
  expect((await ways({ ...wishes, origin, destination: far }, caller))!.length).toBeGreaterThan(5_000_000);
  // Covers only the time since the first reading. Parsing or writing the 300,000 points on this
  // thread would keep its event loop busy and raise the share.
  expect(performance.eventLoopUtilization(before).utilization).toBeLessThan(0.4);
});
