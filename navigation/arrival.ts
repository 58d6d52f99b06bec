import { forgetRoute } from '../browser/records/route-store.ts';
import type { FollowerNav } from '../lib/route/nav-record.ts';

const END_AFTER_MS = 2500;

/** Tells the driver, and ends the route when that has been said. Whether they have arrived is decided in `lib/route/arrival.ts`. */
export function arrive(nav: FollowerNav, endRoute: () => void): void {
  const { steps } = nav;
  // The phone may be put away before that.
  forgetRoute();
  window.ktSpeakOnce?.('You have arrived.', { isUrgent: true });
  setTimeout(() => {
    // Another route may have been loaded meanwhile.
    if (nav.steps === steps) endRoute();
  }, END_AFTER_MS);
}
