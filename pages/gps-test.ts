import { byId } from '../browser/dom.ts';

/** Shows whether the phone delivers positions; the box keeps its text when it doesn't. */
navigator.geolocation?.watchPosition(
  ({ coords }) => {
    const box = byId('hud');
    if (box) box.textContent = `LAT: ${coords.latitude.toFixed(6)}`;
  },
  () => {},
  { enableHighAccuracy: true },
);
