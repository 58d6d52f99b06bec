import type { Map as MapInstance, MapOptions, Tile } from 'maplibre-gl';
import { freeMapStyle, keepInLight } from './map-light.ts';

/** What the library tells of a tile that didn't come; it has no type for it. */
interface LostTile {
  error: { message: string; status?: number };
  sourceId?: string;
  tile?: Tile;
}

const ASK_AGAIN_MS = 5000;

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
  const map = new library.Map({
    style: freeMapStyle(),
    attributionControl: false,
    // Styles may name their tiles by path alone, which the library's worker can't resolve.
    transformRequest: (url) => ({ url: new URL(url, location.href).href }),
    ...options,
  });
  keepInLight(map);
  map.on('error', (event) => {
    console.warn('[KT map]', event.error.message);
    if (map.getStyle()) askAgain(map, event);
    else askForStyle(map);
  });
  return map;
}

const asking = new WeakSet<MapInstance>();

/** One lost request would leave the driver in the dark for the whole drive. */
function askForStyle(map: MapInstance): void {
  if (asking.has(map)) return;
  asking.add(map);
  setTimeout(() => {
    asking.delete(map);
    if (!map.getStyle()) map.setStyle(freeMapStyle(), { diff: false });
  }, ASK_AGAIN_MS);
}

/** The library never asks again for a tile that a dead spot has cost, and the driver would be left without streets. */
function askAgain(map: MapInstance, { sourceId, tile, error }: LostTile): void {
  const isRefused = String(error.status).startsWith('4');
  if (!sourceId || !tile || isRefused) return;
  setTimeout(() => {
    if (map.getSource(sourceId)) map.refreshTiles(sourceId, [tile.tileID.canonical]);
  }, ASK_AGAIN_MS);
}
