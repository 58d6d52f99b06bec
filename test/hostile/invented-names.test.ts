import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { largePhoto } from '../../backend/test-backend.ts';
import { agent, ANOTHER, API, clock, folder, get, HONEST, HOSTILE, longestWait, phone, post, route, startServers, times } from './attacker.ts';

startServers();

const photo = largePhoto(1_000_000);
const report = (type: string) => JSON.stringify({ type, lat: -40, lng: 20, evidenceImage: photo });
const hazards = async () => (JSON.parse(await get(`${API}/hazards/feed?lat=-40&lng=20`)) as { results: Array<{ id: string; type: string }> }).results;

test('one phone under 190 names jumps no queue', async () => {
  const look = (lat: number, lng: number, headers: object) => get(`${API}/road/traffic-controls?lat=${lat}&lng=${lng}&radius=5000`, headers);
  const crowd = times(190, (i) => {
    const invented = phone(`ktd-an-invented-name-${i}`, HOSTILE);
    return i % 2 ? route(-71.5 - i / 10_000, 42.36, invented) : look(20, i / 3, invented);
  });
  const driver = phone('ktd-an-honest-driver', HONEST);
  const waits: number[] = [];
  for (const lng of [10, 20, 30]) {
    const asked = clock();
    await Promise.all([route(-71.06 - lng / 1000, 42.36, driver), look(10, lng, driver)]);
    waits.push(clock() - asked);
  }
  agent.destroy();
  await Promise.allSettled(crowd);
  console.log(`the honest driver waited ${waits.map(Math.round).join(', ')} ms`);
  // The first one may still wait for the crowd's handshakes.
  expect(Math.min(...waits)).toBeLessThan(longestWait());
});

test('one phone under ever new names keeps no driver waiting who shares its address', async () => {
  const driver = phone('ktd-who-drives-every-day', HOSTILE);
  const records = new Database(join(folder, 'backend.sqlite'));
  records.exec("INSERT INTO drives (device_id, metres, started_at, ended_at) VALUES ('ktd-who-drives-every-day', 5000, 0, 1)").close();
  const over = new AbortController();
  const crowd = times(60, async (lng) => {
    for (let i = 0; i < 300 && !over.signal.aborted; i++) await get(`${API}/search/suggest?q=zzz&lat=${20 + i / 9}&lng=${lng}&radius=5000`, phone(`ktd-an-invented-name-${lng}-${i}`, HOSTILE));
  });
  await wait(1000);
  const waits: number[] = [];
  for (let i = 0; i < 5; i++) {
    const asked = clock();
    await get(`${API}/road/speed-limit?lat=42.36&lng=-71.06&speed=30`, driver);
    waits.push(clock() - asked);
  }
  over.abort();
  await Promise.allSettled(crowd);
  console.log(`the driver waited ${waits.map(Math.round).join(', ')} ms`);
  expect(Math.max(...waits)).toBeLessThan(longestWait());
});

test('one phone under ever new names fills up no room but its own', async () => {
  for (const [path, field, size] of [['captures', 'mediaImage', 7_900_000], ['driver-profile', 'avatarBase64', 1_900_000]] as const) {
    const large = largePhoto(size);
    let status = 200;
    for (let i = 0; i < 100 && status === 200; i++) {
      const deviceId = `ktd-an-invented-name-${i}`;
      status = await post(`${API}/${path}`, JSON.stringify({ deviceId, [field]: large }), phone(deviceId, HOSTILE));
    }
    expect(status).toBe(507);
  }
  expect(await post(`${API}/community-hazards`, report('flood'), phone('ktd-an-honest-driver', HONEST))).toBe(200);
  expect(await hazards()).toMatchObject([{ type: 'flood' }]);
});

test('two invented drivers dismiss nothing; two real ones do', async () => {
  await post(`${API}/community-hazards`, report('ice'), phone('ktd-who-reported-it', HONEST));
  const { id } = (await hazards()).find(({ type }) => type === 'ice')!;
  const drivers = [[1, HOSTILE], [2, HOSTILE], [3, HONEST], [4, ANOTHER]].map(([i, address]) => phone(`ktd-somebody-who-drives-${i}`, String(address)));
  const beAt = (lat: number) => Promise.all(drivers.map((driver) => get(`${API}/road/speed-limit?lat=${lat}&lng=20&speed=60`, driver)));
  await beAt(-40);
  // 450 m, faster than any car would be a jump.
  await wait(7000);
  await beAt(-40.00405);
  // Nobody's word counts on the first day.
  new Database(join(folder, 'backend.sqlite')).exec('UPDATE drives SET ended_at = ended_at - 24 * 3600000').close();
  const dismiss = (some: typeof drivers) => Promise.all(some.map((driver) => post(`${API}/community-hazards/${id}/dismiss`, '{}', driver)));
  const isThere = async () => (await hazards()).some((hazard) => hazard.id === id);
  await dismiss(drivers.slice(0, 2));
  expect(await isThere()).toBe(true);
  await dismiss(drivers.slice(2));
  expect(await isThere()).toBe(false);
});
