/*
 * Sends route searches of chosen lengths, many at once, and checks who is answered first, who gets
 * null and who is turned away. The straight distance to the destination decides which queue and
 * thread a search gets, so the lengths are picked to fall within 60, 800 or 6,000 km. Callers
 * compete for room when they share a `network`, and are told apart there by `phone`.
 */
import { expect, test } from 'vitest';
import { type LatLng, pointAt } from '../../../lib/geo.ts';
import type { RouteRequest } from '../../routing/route-option.ts';
import { searchRoutes } from './threads.ts';

/** The route picker gives up then. */
const PAGE_WAITS_MS = 20_000;

const here = { lat: 42.36, lng: -71.06 };
const request = (metres: number): RouteRequest => ({
  origin: here,
  destination: pointAt(here.lat, here.lng, 90, metres),
  heading: null,
  hastyTurnSeconds: 0,
  preferences: { avoidHighways: false, avoidTolls: false },
  types: [{ type: 'fastest' }],
  withInstructions: false,
});

test('whoever asks for many routes waits for those who ask for one, and who left keeps nobody waiting', async () => {
  const answered: string[] = [];
  const ask = async (phone: string, isWanted = true) => {
    if (await searchRoutes(request(3000), { network: 'all', phone, isWanted: () => isWanted })) answered.push(phone);
  };
  const greedy = Array.from({ length: 15 }, () => ask('greedy'));
  await Promise.all([ask('gone', false), ask('modest'), ...greedy]);
  expect(answered.indexOf('modest')).toBeLessThan(3);
  // 15 greedy answers and the modest one. Whoever left gets null, so that name isn't added.
  expect(answered).toHaveLength(16);
  // Past the last reach of 6,000 km, so null comes back without a search.
  expect(await searchRoutes(request(6_100_000), { network: 'all', phone: 'modest', isWanted: () => true })).toBeNull();
});

test("a day's drive doesn't wait for ways across a continent", async () => {
  let isWanted = true;
  const answered: string[] = [];
  // A null adds the name too, so the order has to be checked before the long searches are awaited.
  const ask = (name: string, metres: number) =>
    searchRoutes(request(metres), { network: name, phone: '', isWanted: () => isWanted }).then(() => void answered.push(name));
  const continents = [ask('first', 4_000_000), ask('second', 4_000_000)];
  await ask('day', 100_000);
  // A search that hasn't begun by now ends with null at its turn.
  isWanted = false;
  expect(answered).toEqual(['day']);
  await Promise.all(continents);
}, 60_000);

test('a way across an ocean is found while the page still waits for it, whatever another phone has asked for', async () => {
  let isWanted = true;
  const far = { ...request(0), types: [{ type: 'fastest' }, { type: 'scenic' }, { type: 'eco' }] } satisfies RouteRequest;
  const ask = (phone: string, destination: LatLng, isKnown = false) =>
    searchRoutes({ ...far, destination }, { network: 'all', phone, isKnown, isWanted: () => isWanted });
  // A refusal becomes its status, since one rejection would end `Promise.all`. At 5,000 km all
  // share the reach that admits 8 of a network: 20 - 8 = 12 are refused.
  const greedy = Array.from({ length: 20 }, (_, i) => ask('greedy', pointAt(here.lat, here.lng, 18 * i, 5_000_000)).catch(({ status }) => status));
  const begun = performance.now();
  expect(await ask('modest', { lat: 48.86, lng: 2.35 }, true)).toContain('"routeType":"eco"');
  expect(performance.now() - begun).toBeLessThan(PAGE_WAITS_MS);
  isWanted = false;
  // Few of them wait, and hold a connection of their network's.
  expect((await Promise.all(greedy)).filter((answer) => answer === 503)).toHaveLength(12);
}, 200_000);
