import { expect, test, vi } from 'vitest';
import { findDriver } from './driver-position.ts';

test('searches begin where the drive page saw the driver, until another page sees them elsewhere', async () => {
  const stored: Record<string, string> = {};
  const [old, now] = [{ lat: 42, lng: -71 }, { lat: 40, lng: -74 }];
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored[key] ?? null });
  vi.stubGlobal('window', { _ktSearchGPS: now });
  stored['kt_runtime_state_v1'] = JSON.stringify({ userLocation: { ...old, ts: 2 } });
  stored['kt_last_gps'] = JSON.stringify({ ...now, ts: 1 });
  expect(await findDriver()).toEqual(old);
  stored['kt_last_gps'] = JSON.stringify({ ...now, ts: 3 });
  expect(await findDriver()).toEqual(now);
});
