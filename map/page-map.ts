import { byId } from '../browser/dom.ts';
import { createMap, loadMapLibrary, type MapLibrary } from '../browser/map/map-library.ts';
import type { LngLat } from '../lib/geo.ts';
import { showNoMap, tellLostStreets } from '../ui/map-notice.ts';
import { keepInPlace, PITCH, showWorld } from './follow-camera.ts';
import { addMarker } from './marker.ts';
import { pageState } from './state.ts';

const waiting: Array<() => void> = [];

/** Does work that needs the map as soon as there is one; never on a phone that can't draw it. */
export function whenMapExists(work: () => void): void {
  if (pageState().map) work();
  else waiting.push(work);
}

const LOAD_AGAIN_MS = 10_000;

/** Creates the page's map as soon as its library has loaded; until then, and on a phone that can't draw it, a notice says so. */
export async function initMap(center: LngLat | null): Promise<void> {
  const notice = byId('ktMapNotice');
  const library = await loadMapLibrary().catch((error: unknown) => showNoMap(notice, error, true));
  if (!library) {
    // A lost request mustn't cost the map for the whole drive.
    setTimeout(() => void initMap(center), LOAD_AGAIN_MS);
    return;
  }
  notice?.setAttribute('hidden', '');
  try {
    create(library, center);
  } catch (error) {
    showNoMap(notice, error);
  }
}

/** Without a centre it shows the world. */
function create(library: MapLibrary, center: LngLat | null): void {
  const state = pageState();
  // The first reading may have come while the library loaded.
  const start = state.userPos ?? center;
  const map = createMap(library, {
    container: 'ktMap',
    center: start ?? [0, 20],
    zoom: start ? 17 : 2,
    pitch: PITCH,
    bearing: state._lastEaseBearing ?? 0,
    canvasContextAttributes: { antialias: true },
    tellLost: tellLostStreets,
  });
  state.map = map;
  if (!start) showWorld();
  // The driver shows as soon as there is ground to stand on; its tiles may take their time.
  map.once('style.load', () =>
    addMarker((element) => new library.Marker({ element, pitchAlignment: 'map', rotationAlignment: 'map' })),
  );
  map.on('dragstart', () => {
    state.followUser = false;
  });
  map.on('resize', keepInPlace);
  for (const work of waiting.splice(0)) work();
}
