import { byId } from '../browser/dom.ts';
import { watchPosition } from '../browser/position.ts';

/** Shows whether the phone delivers positions; the box keeps its text when it doesn't. */
watchPosition({
  onReading: ({ latitude }) => {
    const box = byId('hud');
    if (box) box.textContent = `LAT: ${latitude.toFixed(6)}`;
  },
});
