import { startPositions } from '../browser/gps-owner.ts';
import { onGpsTick, PITCH } from './follow-camera.ts';
import { updateMarker } from './marker.ts';
import { pageState } from './state.ts';

const WORLD_VIEW_ZOOM = 10;
const NO_PERMISSION = "Korvel can't see where you are. Allow location for this app, then tap Recenter.";

/** Speed display, marker and camera come last, so the others find the new fix in `KT2` and the old one in `KTState`. */
export function startGPS(): void {
  startPositions({
    isPositionKnown: () => pageState().userPos !== null,
    onFirstReading: bringMapTo,
    onFix: (fix) => onGpsTick(fix.lat, fix.lng, fix.speed, fix.heading),
    onForbidden: () => window.ktBubble?.(NO_PERMISSION),
    onAllowed: () => window.ktBubbleClear?.(),
  });
}

function bringMapTo(lat: number, lng: number): void {
  const state = pageState();
  state.userPos = state._lastEasePos = [lng, lat];
  const fromWorldView = (state.map?.getZoom() ?? 0) < WORLD_VIEW_ZOOM;
  const view = { center: state.userPos, zoom: 17, pitch: PITCH };
  if (fromWorldView) state.map?.flyTo({ ...view, duration: 1500 });
  else state.map?.easeTo({ ...view, duration: 800 });
  updateMarker(lng, lat, state.heading);
}
