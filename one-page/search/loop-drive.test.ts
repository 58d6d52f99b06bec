import { expect, test, vi } from 'vitest';
import { kt2 } from '../../browser/kt2.ts';
import type { AdaptedRoute } from '../../lib/route/directions.ts';
import { installRouteState } from '../navigation/route-state.ts';
import { installLoopDrive } from './loop-drive.ts';
import { CATEGORIES, DURATIONS } from './loops.ts';

vi.spyOn(console, 'log').mockImplementation(() => {});
vi.stubGlobal('window', new EventTarget());
vi.stubGlobal('document', { body: { classList: { add() {}, remove() {} } } });
vi.stubGlobal('fetch', async () => Response.json({ ok: true }));
installRouteState();
installLoopDrive();

const home = { lat: 50, lng: 8 };
const far = { lat: 50.1, lng: 8 };
const farther = { lat: 50.1, lng: 8.1 };
const nearFar = { lat: 50.1, lng: 8.005 };
const elsewhere = { lat: 50.05, lng: 8.05 };

/** Through `far` after 10 km and `farther` after 20. */
const loopOf = (...legs: number[]): AdaptedRoute => ({
  distance: 10_000 * legs.length,
  duration: 1800,
  geometry: { type: 'LineString', coordinates: [] },
  legs: legs.map((distance) => ({ distance, duration: 600, steps: [] })),
});

interface Moment {
  seconds: number;
  metres: number;
  at?: { lat: number; lng: number };
}

test.each<[string, Moment[], left: object[], reroutes: number]>([
  ['on the way to the first place', [{ seconds: 1, metres: 40 }, { seconds: 2, metres: 80 }], [far, farther], 0],
  ['past the first place', [{ seconds: 700, metres: 9990 }, { seconds: 701, metres: 10_010 }], [farther], 0],
  ['near the first place, on another road', [{ seconds: 1, metres: 40, at: nearFar }], [farther], 0],
  ['suddenly on the last leg, which begins beside the first', [{ seconds: 1, metres: 40 }, { seconds: 2, metres: 29_000 }], [far, farther], 1],
  ['on the last leg after a long silence', [{ seconds: 1, metres: 40 }, { seconds: 1500, metres: 29_000 }, { seconds: 1501, metres: 29_020 }], [], 0],
])('a driver who is %s', (_, moments, left, reroutes) => {
  vi.useFakeTimers();
  const shared = kt2();
  const silentRerouteFromGps = vi.fn();
  shared.rerouteController = { silentRerouteFromGps } as unknown as NonNullable<typeof shared.rerouteController>;
  const [category, duration] = [CATEGORIES[0], DURATIONS[0]];
  const route = loopOf(10_000, 10_000, 10_000);
  void shared.odSelect!({ route, category, duration, distanceMi: '', durationMins: 30, startLat: home.lat, startLng: home.lng, wp1: far, wp2: farther, variant: 1 });
  const begun = Date.now();
  for (const { seconds, metres, at = elsewhere } of moments) {
    shared.routeUpdateProgress!(metres);
    const detail = { ...at, speed: 30, heading: 0, accuracy: 5, ts: begun + seconds * 1000 };
    window.dispatchEvent(new CustomEvent('kt:gps', { detail }));
  }
  expect(shared.odPlacesLeft!()).toEqual(left);
  expect(silentRerouteFromGps).toHaveBeenCalledTimes(reroutes);
  shared.routeStop!();
  vi.useRealTimers();
});
