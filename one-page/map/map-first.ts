import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';

const CHECK_EVERY_MS = 500;
const CAMERA_LAYER = ['kt-ar-active', 'kt-ui-ar', 'kt-screen-ar', 'kt-ar-layer-active', 'kt-ar-view'];

function forceMapFirst(): void {
  document.body.classList.remove(...CAMERA_LAYER);
  Object.assign(byId('kt-map-container')?.style ?? {}, { display: 'block', visibility: 'visible', opacity: '1', pointerEvents: 'auto' });
  Object.assign(byId('kt-eye-camera-feed')?.style ?? {}, { display: 'none', visibility: 'hidden', opacity: '0' });
}

/** Keeps the map on screen, and the camera's picture off it, while the HUD is laid out. */
export function installMapFirst(): void {
  kt2().forceMapFirst = forceMapFirst;
  window.addEventListener('kt-screen-change', forceMapFirst);
  forceMapFirst();
  setInterval(forceMapFirst, CHECK_EVERY_MS);
}
