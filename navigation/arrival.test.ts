/*
 * Runs the watch that follows an arrival on a fake clock, one made-up reading a second, and checks
 * whether the place is still held at the end.
 */
import { expect, test, vi } from 'vitest';
import { pointAt } from '../lib/geo.ts';
import { emptyNav } from '../lib/route/nav-record.ts';
import { madeUp } from '../test/kit/made-up-page.ts';
import { arrive } from './arrival.ts';

test.each([
  ['goes once the phone tells no speed any more, as in a garage', null, 0, false],
  ['stays for who still looks for a parking lot', 8, 400, true],
  ['goes for who has only dropped somebody off', 8, 1000, false],
])('the place that the driver has come to %s', (_, speed, metres, stays) => {
  const now = 1e12;
  vi.useFakeTimers({ now });
  const KT2 = madeUp({ currentSpeedMph: 8, gpsPosition: { ts: now } });
  vi.stubGlobal('window', { KT2 });
  vi.stubGlobal('localStorage', { removeItem: () => {} });
  vi.stubGlobal('sessionStorage', { removeItem: () => {} });
  vi.stubGlobal('document', { getElementById: () => null });
  arrive({ ...emptyNav(), geometry: [[-71, 42]] }, () => {});
  for (let second = 1; second < 20; second += 1) {
    // Its `ts` differs from that of `gpsPosition`, so a null speed counts as untold and outweighs
    // the 8 mph still held; ten such ticks take the place away. 1000 m is beyond the limit of 800
    // m, 400 m isn't.
    KT2.newestReading = { ...pointAt(42, -71, 90, metres), speed, heading: null, accuracy: 5, ts: now + second * 1000 };
    vi.advanceTimersByTime(1000);
  }
  expect(KT2.hasArrived).toBe(stays);
});
