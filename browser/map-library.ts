import type { Map as MapInstance, MapOptions } from 'maplibre-gl';
import { outside } from './addresses.ts';

let loading: ReturnType<typeof load> | undefined;

/** The map library is most of a page's weight, so pages start without waiting for it. */
export function loadMapLibrary(): ReturnType<typeof load> {
  loading ??= load().catch((error: unknown) => {
    // The next one to ask may have a better connection.
    loading = undefined;
    throw error;
  });
  return loading;
}

async function load() {
  const [library, worker] = await Promise.all([
    import('maplibre-gl'),
    import('maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url'),
    import('maplibre-gl/dist/maplibre-gl.css'),
  ]);
  library.setWorkerUrl(worker.default);
  return library;
}

export type MapLibrary = Awaited<ReturnType<typeof loadMapLibrary>>;

/** A map on the free base map. */
export function createMap(library: MapLibrary, options: Omit<MapOptions, 'style'>): MapInstance {
  return new library.Map({
    style: outside.mapStyle,
    attributionControl: false,
    // Styles may name their tiles by path alone, which the library's worker can't resolve.
    transformRequest: (url) => ({ url: new URL(url, location.href).href }),
    ...options,
  });
}
