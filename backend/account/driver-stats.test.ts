/*
 * Tests the driver's figures, tokens and saved places, mostly over HTTP against a backend started
 * afresh for each test. Requests go through ask, which carries the cookie from one reply to the
 * next, and drive sends the speed-limit requests from which miles are measured. Those don't name
 * the driver, so the cookie has to be there first. Time passes only when a test moves the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { ASKED_AHEAD } from '../../lib/speed-limit.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { NETWORK_HEADER } from '../../gateway/networks.ts';
import { type Backend, startBackend } from '../server.ts';
import { signInWithCode } from '../test-backend.ts';
import { driverStats } from './driver-stats.ts';

const driver = 'ktd-abcdefgh-12345678';
const home = { lat: 42.36, lng: -71.06 };

let backend: Backend;
/** What a phone would have kept. */
let cookie: string;
beforeEach(async () => {
  // Only Date is faked, so the timers that fetch and the server rely on keep running. It is eight
  // in the evening, local time, which puts midnight within a 12-hour wait.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2030, 5, 1, 20) });
  backend = await startBackend({ isBehindGateway: true });
  cookie = '';
});
afterEach(async () => {
  vi.useRealTimers();
  await backend.close();
});

async function ask(path: string, body?: unknown, method = body === undefined ? 'GET' : 'POST', headers = {}) {
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
    method,
    // Each driver is in a network of its own.
    headers: { 'Content-Type': 'application/json', Cookie: cookie, [NETWORK_HEADER]: cookie, ...headers },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  cookie = response.headers.get('Set-Cookie')?.split(';')[0] ?? cookie;
  return response.json();
}

const stats = async () => (await ask(`/stats?deviceId=${driver}`)).stats;
const tokens = () => ask(`/tokens/balance?deviceId=${driver}`);

/** North at a mile a minute, heard of every 10 s. */
async function drive(miles: number) {
  // The first request only marks where the drive begins, so one mile takes seven requests for six
  // stretches. Each is about 268 m in 10 s, well below the speed that driveMeasuring stops
  // believing.
  for (let step = 0; step <= miles * 6; step++) {
    const { lat, lng } = pointAt(home.lat, home.lng, 0, (step * METRES_PER_MILE) / 6);
    await ask(`/road/speed-limit?lat=${lat}&lng=${lng}&speed=60&heading=0`);
    // The page wants to know what comes, too.
    const ahead = pointAt(lat, lng, 0, 900);
    await ask(`/road/speed-limit?lat=${ahead.lat}&lng=${ahead.lng}&speed=60&heading=0&reason=${ASKED_AHEAD}`);
    vi.advanceTimersByTime(10_000);
  }
}
const wait = (hours: number) => vi.advanceTimersByTime(hours * 3_600_000);

test('miles, hours and trips are those that the phone was seen to drive', async () => {
  await drive(1);
  // No call has named the driver before this one, so without a cookie the first mile counted for
  // nobody.
  expect(await stats()).toMatchObject({ milesDriven: 0, totalTrips: 0 });

  await drive(3);
  // The jump adds no metres, and the hour after it ends the drive. That makes 3 + 6 miles in two
  // trips, and a little over nine minutes, 0.15 hours, round to 0.2.
  await ask(`/road/speed-limit?lat=10&lng=10&speed=60`);
  wait(1);
  await drive(6);
  wait(1);
  await ask(`/road/speed-limit?lat=${home.lat}&lng=${home.lng}&speed=2`);
  expect(await stats()).toMatchObject({ milesDriven: 9, totalTrips: 2, totalHours: 0.2 });
});

test('who has signed up earns a token a mile', async () => {
  await ask('/driver-profile', { deviceId: driver, displayName: 'Ada' });
  await drive(2.5);
  expect(await tokens()).toEqual({ ok: false, error: 'no_linked_account' });
  await ask('/driver-profile', { deviceId: driver, signedUp: true });
  // Midnight now lies between the drives. Miles from before the sign-up count as well, so 2.5 +
  // 1.5 give a balance of 4, while today's 1.5 are rounded down to 1.
  wait(12);
  await drive(1.5);
  expect(await tokens()).toEqual({ ok: true, balance: 4, todayEarned: 1, lifetimeEarned: 4 });
  // Where it is still the day before.
  expect(await ask(`/tokens/balance?deviceId=${driver}`, undefined, 'GET', { 'X-Midnight': `${Date.now() - 20 * 3_600_000}` })).toMatchObject({ todayEarned: 4 });
});

test('whoever signs in on another phone finds the record there', async () => {
  const account = { email: 'ada@example.com', password: 'secret words' };
  const other = 'ktd-abcdefgh-87654321';
  await ask('/driver-profile', { deviceId: driver, email: 'ada@example.com', signedUp: true });
  await drive(2);
  await signInWithCode((body) => ask('/driver-profile/signin', body), account.email, account.password, driver);
  expect((await ask(`/stats?deviceId=${other}`)).stats.milesDriven).toBe(0);
  await ask('/driver-profile/signin', { ...account, deviceId: other });
  expect((await ask(`/stats?deviceId=${other}`)).stats.milesDriven).toBe(2);
});

test('reports count for whoever made them, and their rating and tokens are what others say of them', async () => {
  const voters = ['ktd-the-first-voter', 'ktd-the-second-voter', 'ktd-the-third-voter'] as const;
  for (const voter of voters) {
    cookie = `kt_driver=${voter}`;
    await drive(1);
  }
  cookie = '';
  // By now each voter's trip is older than the 12 hours that drivenOnEarlierDay asks of those who
  // speak against a hazard.
  wait(24);
  const report = { ...home, source: 'korvel_eye', deviceId: driver };
  const { hazardId } = await ask('/community-hazards', { ...report, type: 'pothole' });
  // Neither this dismissed report nor the other phone's below counts for the driver. The one that
  // remains gives a rating of 5 * 1 / 1 = 5 and 100 XP.
  await ask('/community-hazards', { ...report, type: 'ice', status: 'dismissed_by_driver' });
  await ask('/community-hazards', { ...report, type: 'debris', deviceId: 'ktd-abcdefgh-87654321' });
  expect(await stats()).toMatchObject({ hazardReports: 1, driverRating: 5, xpCurrent: 100 });
  const roadTokens = async () => (await ask(`/road-tokens/balance?deviceId=${driver}`)).balance;
  const vote = async (voter: string, how: string) => {
    cookie = `kt_driver=${voter}`;
    await ask(`/community-hazards/${hazardId}/${how}`, { deviceId: voter });
  };
  expect(await roadTokens()).toBe(0);
  // One dismissal halves the rating: 5 * 1 / (1 + 1) = 2.5. Tokens need more confirmations than
  // dismissals, so 0 against 0 earned none, and 2 against 1 will earn 10.
  await vote(voters[0], 'dismiss');
  expect(await stats()).toMatchObject({ driverRating: 2.5 });
  for (const voter of voters.slice(1)) await vote(voter, 'confirm');
  expect(await roadTokens()).toBe(10);
});

// Without trips or reports, a mile gives 10 XP and level n takes n * 1000. So 4510 miles are
// 45,100 XP, of which levels 1 to 9 use up 45,000, leaving 100 at level 10.
test.each([
  [0, { driverLevel: 1, xpCurrent: 0, xpTarget: 1000, tierName: 'Bronze' }],
  [99, { driverLevel: 1, xpCurrent: 990, xpTarget: 1000, tierName: 'Bronze' }],
  [100, { driverLevel: 2, xpCurrent: 0, xpTarget: 2000, tierName: 'Bronze' }],
  [1000, { driverLevel: 5, xpCurrent: 0, xpTarget: 5000, tierName: 'Silver' }],
  [4510, { driverLevel: 10, xpCurrent: 100, xpTarget: 10_000, tierName: 'Gold' }],
])('%i miles make the level', (miles, level) => {
  const driven = { metres: miles * METRES_PER_MILE, ms: 0, trips: 0 };
  expect(driverStats(driven, { reports: 0, confirmations: 0, dismissals: 0 })).toMatchObject(level);
});

test('a device keeps one place of each kind', async () => {
  const list = async (deviceId = driver) => (await ask(`/saved-places/list?deviceId=${deviceId}`)).places;
  const save = (type: string, address: unknown) => ask('/saved-places/save', { deviceId: driver, place: { type, label: 'Mine', address } });
  await save('home', '1 Willow Court');
  await save('work', 'x');
  // A second home replaces the first, and an empty address is accepted.
  await save('home', '');
  expect(await save('gym', 7)).toEqual({ ok: false, error: 'invalid_place' });
  expect(await list()).toEqual([
    { type: 'home', label: 'Mine', address: '' },
    { type: 'work', label: 'Mine', address: 'x' },
  ]);
  expect(await list('ktd-abcdefgh-87654321')).toEqual([]);
  await ask(`/saved-places/home?deviceId=${driver}`, undefined, 'DELETE');
  expect(await list()).toEqual([{ type: 'work', label: 'Mine', address: 'x' }]);
});
