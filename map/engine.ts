import { outside } from '../browser/addresses.ts';
import { byId } from '../browser/dom.ts';
import type { LngLat } from '../lib/geo.ts';
import { addMarker } from './marker.ts';
import { pageState } from './state.ts';

/** The map library is most of the page's weight, so everything else starts without waiting for it. */
async function loadMapLibrary() {
  const [library, worker] = await Promise.all([
    import('maplibre-gl'),
    import('maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url'),
    import('maplibre-gl/dist/maplibre-gl.css'),
  ]);
  library.setWorkerUrl(worker.default);
  return library;
}

/** Creates the page's map; without a centre it shows the world. A phone that can't draw it gets a notice. */
export async function initMap(center: LngLat | null): Promise<void> {
  const state = pageState();
  try {
    const { Map, Marker } = await loadMapLibrary();
    // The first reading may have come while the library loaded.
    const start = state.userPos ?? center;
    const map = new Map({
      container: 'ktMap',
      style: outside.mapStyle,
      center: start ?? [0, 20],
      zoom: start ? 17 : 2,
      pitch: 60,
      bearing: 0,
      canvasContextAttributes: { antialias: true },
      attributionControl: false,
      // Styles may name their tiles by path alone, which the library's worker can't resolve.
      transformRequest: (url) => ({ url: new URL(url, location.href).href }),
    });
    state.map = map;
    map.once('load', () =>
      addMarker((element) => new Marker({ element, pitchAlignment: 'map', rotationAlignment: 'map' })),
    );
    map.on('dragstart', () => {
      state.followUser = false;
    });
  } catch (error) {
    console.error('[KT10 MAP] no map', error);
    byId('ktMapNotice')?.removeAttribute('hidden');
  }
}
