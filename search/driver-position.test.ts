/*
 * Checks which known position `findDriver` prefers, with storage, window and navigator replaced by
 * stubs.
 */
import { expect, test, vi } from 'vitest';
import { findDriver } from './driver-position.ts';

test('searches begin where the drive page has just seen the driver, else where the phone is', async () => {
  const stored: Record<string, string> = {};
  const [seen, now] = [{ lat: 42, lng: -71 }, { lat: 40, lng: -74 }];
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored[key] ?? null });
  vi.stubGlobal('window', { _ktSearchGPS: now });
  vi.stubGlobal('navigator', {});
  const seeAgo = (ms: number) => (stored['kt_runtime_state_v1'] = JSON.stringify({ userLocation: { ...seen, ts: Date.now() - ms } }));
  // Five seconds old, the drive page's position wins over the one on `window`. An hour old, it
  // loses to it.
  seeAgo(5000);
  expect(await findDriver()).toEqual(seen);
  seeAgo(3_600_000);
  expect(await findDriver()).toEqual(now);
  // With no position on `window` and no geolocation in `navigator`, even the hour-old one serves.
  vi.stubGlobal('window', {});
  expect(await findDriver()).toEqual(seen);
  stored['kt_last_gps'] = JSON.stringify({ ...now, ts: Date.now() });
  expect(await findDriver()).toBeNull();
});
