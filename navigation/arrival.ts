import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';
import { forgetPick } from '../browser/records/destination-pick.ts';
import { forgetRoute } from '../browser/records/route-store.ts';
import { isSilent } from '../browser/weak-signal.ts';
import { distanceBetween, type LngLat } from '../lib/geo.ts';
import { placeReached } from '../lib/open-drive.ts';
import type { FollowerNav } from '../lib/route/nav-record.ts';
import { drawPin, erasePin } from '../ui/route-drawing.ts';

const END_AFTER_MS = 2500;
/** Who has stood for so many seconds has parked, and needs no banner any more. */
const PARKED_S = 10;
const STANDING_MPH = 2.5;
/** Nobody looks for a parking lot so far away: they have only dropped somebody off, or driven past. */
const GONE_M = 800;

let watching: ReturnType<typeof setInterval> | undefined;

/**
 * Tells the driver, and ends the route when that has been said. The place stays on the screen for those who still look for
 * a parking lot. Whether they have arrived is decided in `lib/route/arrival.ts`.
 */
export function arrive(nav: FollowerNav, endRoute: () => void): void {
  const { steps, destination, geometry } = nav;
  // The phone may be put away before that.
  forgetRoute();
  forgetPick();
  window.ktSpeakOnce?.('You have arrived.', { isUrgent: true });
  window.KTManeuverHUD?.stopCountdown();
  const words = destination?.name ? `You have arrived at ${placeReached(destination)}` : 'You have arrived';
  const showPlace = () => window.KTManeuverHUD?.show('⚑', words, '', '', 'commit');
  kt2().hasArrived = true;
  showPlace();
  setTimeout(() => {
    // Another route may have been loaded meanwhile.
    if (nav.steps !== steps) return;
    endRoute();
    const map = window.KTState?.map;
    if (map) drawPin(map, geometry);
    showPlace();
    watchDriver(geometry.at(-1));
  }, END_AFTER_MS);
}

function watchDriver(place?: LngLat): void {
  let stood = 0;
  clearInterval(watching);
  watching = setInterval(() => {
    const { currentSpeedMph = 0, gpsPosition, newestReading } = kt2();
    // In a garage the last speed told may be that of the way in.
    const isUntold = newestReading?.speed === null && newestReading.ts !== gpsPosition?.ts;
    const isStanding = isSilent() || isUntold || currentSpeedMph < STANDING_MPH;
    stood = isStanding ? stood + 1 : 0;
    const isGone = place && newestReading && distanceBetween(newestReading.lat, newestReading.lng, place[1], place[0]) > GONE_M;
    if (stood >= PARKED_S || isGone) leavePlace();
  }, 1000);
  byId('ktManeuverBanner')?.addEventListener('click', leavePlace);
}

/** Takes the place that the driver has come to off the screen. */
export function leavePlace(): void {
  if (!kt2().hasArrived) return;
  kt2().hasArrived = false;
  clearInterval(watching);
  window.KTManeuverHUD?.hide();
  if (!kt2().ktRouteActive) erasePin(window.KTState?.map);
}
