import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';
import { startPositions } from '../browser/gps-owner.ts';
import { guessedPlace } from '../browser/weak-signal.ts';
import { showSpeed } from '../ui/speed.ts';
import { AROUND_DRIVER, faceWay, onGpsTick, showDriver } from './follow-camera.ts';
import { updateMarker } from './marker.ts';
import { pageState } from './state.ts';

const WORLD_VIEW_ZOOM = 10;
const NO_PERMISSION = "Korvel can't see where you are. Allow location for this app, then tap Recenter.";

/** Speed display, marker and camera come last, so the others find the new fix in `KT2` and the old one in `KTState`. */
export function startGPS(): void {
  kt2().faceWay = faceWay;
  startPositions({
    isPositionKnown: () => pageState().userPos !== null,
    onFirstReading: bringMapTo,
    onFix: (fix) => onGpsTick(fix.lat, fix.lng, fix.speed, fix.heading),
    onWeakSpeed: (mph) => showSpeed(byId('ktSpeedVal'), mph),
    onForbidden: () => window.ktBubble?.(NO_PERMISSION),
    onAllowed: () => window.ktBubbleClear?.(),
  });
  window.addEventListener('kt:gps:weak', ({ detail: { lat, lng, speed, heading } }) => {
    if (!guessedPlace()) showDriver(lat, lng, speed ?? 0, heading ?? Number.NaN);
  });
  window.addEventListener('kt:guessed-place', ({ detail: { lat, lng, mph, heading, isSure } }) => {
    // Warnings of what lies ahead begin there. Whoever has stopped after all is back where they stood, sure or not.
    if (isSure || mph === 0) Object.assign(pageState(), { userPos: [lng, lat], speedMph: mph });
    showDriver(lat, lng, mph, heading);
  });
}

function bringMapTo(lat: number, lng: number): void {
  const state = pageState();
  state.userPos = state._lastEasePos = [lng, lat];
  const fromWorldView = (state.map?.getZoom() ?? 0) < WORLD_VIEW_ZOOM;
  const view = { center: state.userPos, zoom: 17, ...AROUND_DRIVER, bearing: state._lastEaseBearing ?? state.map?.getBearing() };
  if (fromWorldView) state.map?.flyTo({ ...view, duration: 1500 });
  else state.map?.easeTo({ ...view, duration: 800 });
  updateMarker(lng, lat, state._lastMarkerBearing ?? state.heading);
}
