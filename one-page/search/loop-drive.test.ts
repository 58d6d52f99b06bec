/*
 * Drives a made-up 10 km loop using only weak GPS events and checks when arrival is allowed. Home
 * is both start and finish, so being near it can't be enough.
 */
import { expect, test, vi } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { madeUp } from '../../test/kit/made-up-page.ts';
import { installLoopDrive } from './loop-drive.ts';
import type { LoopRoute } from './loops.ts';

test('a loop ends at home also for a driver whose signal is weak all the way', () => {
  const home = { lat: 42, lng: -71 };
  const away = pointAt(home.lat, home.lng, 0, 3000);
  // The page's route getter hands out this same object, so changing it in place moves the drive
  // along.
  const route = { distance: 10_000, remainingDistance: 10_000, traveledDistance: 0 };
  const KT2 = madeUp({ routeGet: () => route, routeSetRoute: () => true });
  vi.stubGlobal('window', Object.assign(new EventTarget(), { KT2 }));
  vi.stubGlobal('fetch', () => Promise.resolve());
  vi.spyOn(console, 'log').mockImplementation(() => {});
  installLoopDrive();
  const { odSelect } = window.KT2!;
  void odSelect!({ category: { name: 'Scenic Drive' }, startLat: home.lat, startLng: home.lng, wp1: away, wp2: away } as LoopRoute);
  const read = (place: typeof home, share: number) => {
    Object.assign(route, { remainingDistance: 10_000 * (1 - share), traveledDistance: 10_000 * share });
    window.dispatchEvent(new CustomEvent('kt:gps:weak', { detail: { ...place, speed: 30, heading: null, accuracy: 60, ts: share * 1e6 } }));
    return window.KT2!.odIsArrivalAllowed!(place.lat, place.lng, share);
  };
  // The reads run in order on one drive: refused at the start, refused at the far point with 5000
  // m left, allowed at home with 100 m left.
  expect([read(home, 0), read(away, 0.5), read(home, 0.99)]).toEqual([false, false, true]);
});
