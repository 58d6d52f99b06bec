/*
 * Starts a fresh backend for the test and follows one reported crossing through the seed, persist
 * and read endpoints. Phones differ in name, in network and in when they drove, and `isSeen` asks
 * after each step who gets the crossing. The steps build on one another, since each report meets
 * what the earlier ones have stored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { type Answer, startTestBackend } from '../test-backend.ts';

const here = { lat: 42.36, lng: -71.06 };
const crossing = { type: 'level_crossing', ...pointAt(here.lat, here.lng, 10, 40) };

let backend: Awaited<ReturnType<typeof startTestBackend>>;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  backend = await startTestBackend();
});
afterEach(async () => {
  vi.useRealTimers();
  await backend.close();
});

test('a reported crossing is for the phone that reported it, until a driver elsewhere confirms it', async () => {
  const first = backend.phone('ktd-the-first-driver', 'a');
  const invented = backend.phone('ktd-an-invented-name', 'a');
  const parked = backend.phone('ktd-who-never-drove');
  const second = backend.phone('ktd-the-second-driver');
  const newcomer = backend.phone('ktd-at-another-address');
  for (const phone of [first, invented, second]) await phone.drive(here);
  // The three phones above now count as having driven on an earlier day. The newcomer drives only
  // after this, so that drive is of today.
  vi.advanceTimersByTime(24 * 3_600_000);
  await newcomer.drive(here);
  type Phone = Pick<typeof backend, 'ask'>;
  const seed = (phone: Phone = backend, controls: object[] = [crossing, { type: 'stop' }], at = here) =>
    phone.ask('/road/traffic-controls/seed', { ...at, controls });
  const isSeen = async (phone: Phone = backend) => {
    const { controls } = await phone.ask(`/road/traffic-controls?lat=${here.lat}&lng=${here.lng}&radius=500`);
    return controls.some(({ type, lat }: Answer) => type === 'railroad_crossing' && Math.abs(lat - crossing.lat) < 1e-4);
  };
  await seed();
  expect(await seed(first)).toEqual({ ok: true, stored: 1 });
  expect([await isSeen(first), await isSeen(second), await isSeen()]).toEqual([true, false, false]);
  // `invented` shares network `a` with the first reporter, and the other two have no drive on an
  // earlier day, so none of them confirms.
  for (const phone of [invented, parked, newcomer]) await seed(phone);
  expect(await isSeen()).toBe(false);
  // Seen from the other side of the street.
  await second.ask('/road/traffic-controls/persist', { ...crossing, ...pointAt(crossing.lat, crossing.lng, 90, 6) });
  expect(await isSeen()).toBe(true);

  // However many lie elsewhere at the same latitude, and whoever reports another one there.
  const elsewhere = Array.from({ length: 500 }, (_, i) => ({ ...crossing, lng: 20 + i / 5000 }));
  // Neighbours lie about 16 metres apart, beyond the 12 that make two controls one, and the ends
  // about 4.1 kilometres from 20.05, within the 5 allowed.
  expect(await seed(invented, elsewhere, { ...here, lng: 20.05 })).toEqual({ ok: true, stored: 500 });
  expect(await seed(invented, elsewhere)).toEqual({ ok: true, stored: 0 });
  expect(await isSeen()).toBe(true);
});
