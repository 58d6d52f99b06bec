import { announce } from '../browser/events.ts';
import { kt2 } from '../browser/kt2.ts';
import { askAgainForPosition, readPosition, storePosition, watchPosition } from '../browser/position.ts';
import { type GpsFix, isAccurateEnough, toGpsFix, withMotion } from '../lib/gps-fix.ts';
import { onGpsTick, PITCH } from './follow-camera.ts';
import { updateMarker } from './marker.ts';
import { pageState } from './state.ts';

const FIRST_READING: PositionOptions = { maximumAge: 0, timeout: 6000 };
const WATCH: PositionOptions = { maximumAge: 0, timeout: 15_000 };
const MOST_REMEMBERED = 5;
const WORLD_VIEW_ZOOM = 10;
const NO_PERMISSION = "Korvel can't see where you are. Allow location for this app, then tap Recenter.";

/** The one place where position readings become fixes. Runs for the life of the page. */
export function startGPS(): void {
  void readPosition(FIRST_READING).then((at) => at && bringMapTo(at.lat, at.lng));
  let lately: GpsFix[] = [];
  let isRefused = false;
  watchPosition({
    ...WATCH,
    onReading: (coords) => {
      const fix = withMotion(toGpsFix(coords, Date.now()), coords, lately);
      if (!isAccurateEnough(fix, pageState().userPos !== null)) return;
      if (isRefused) window.ktBubbleClear?.();
      isRefused = false;
      lately = [...lately.slice(-MOST_REMEMBERED), fix];
      publish(fix);
    },
    onFailure: (error, isForbidden) => {
      console.warn('[KT10 GPS]', error.code, error.message);
      isRefused ||= isForbidden;
      if (isForbidden) window.ktBubble?.(NO_PERMISSION);
    },
  });
  // Back from the phone's settings.
  document.addEventListener('visibilitychange', () => document.hidden || askAgainForPosition());
}

/** The first reading only finds the driver on the map; it is no fix. */
function bringMapTo(lat: number, lng: number): void {
  const state = pageState();
  state.userPos = state._lastEasePos = [lng, lat];
  storePosition(lat, lng);
  const fromWorldView = (state.map?.getZoom() ?? 0) < WORLD_VIEW_ZOOM;
  const view = { center: state.userPos, zoom: 17, pitch: PITCH };
  if (fromWorldView) state.map?.flyTo({ ...view, duration: 1500 });
  else state.map?.easeTo({ ...view, duration: 800 });
  updateMarker(lng, lat, state.heading);
}

/**
 * Consumers rely on this order: the members of `KT2`, device storage, the subscribers, the listeners, and last
 * the page's own speed display, marker and camera. So they find the new fix in `KT2` and the old one in `KTState`.
 */
function publish(fix: GpsFix): void {
  const shared = kt2();
  shared.gpsPosition = shared.rawGpsPosition = shared.displayPosition = fix;
  shared.currentSpeedMph = fix.speed;
  if (Number.isFinite(fix.heading)) shared.activeHeading = shared.compassHeading = fix.heading;
  storePosition(fix.lat, fix.lng);
  // A subscriber added meanwhile gets its first call with the next fix.
  for (const subscriber of [...(shared._gpsSubscribers ?? [])]) {
    try {
      subscriber(fix);
    } catch (error) {
      console.warn('[KT10 GPS] a subscriber failed', error);
    }
  }
  announce('kt:gps', fix);
  onGpsTick(fix.lat, fix.lng, fix.speed, fix.heading);
}
