import type { Map as MapInstance, MapOptions, Tile, VectorTileSource } from 'maplibre-gl';
import { fetchFiles } from '../files.ts';
import { whenHeardAgain } from '../silent-servers.ts';
import { showCredit } from './map-credit.ts';
import { freeMapStyle, keepInLight } from './map-light.ts';

/** What the library tells of a tile that didn't come, or of a source's own description; it has no type for it. */
interface Lost {
  error: { message: string; status?: number };
  sourceId?: string;
  tile?: Tile;
}

const ASK_AGAIN_MS = 5000;
const LONGEST_WAIT_MS = 30_000;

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
  const [library, worker] = await Promise.all([import('./maplibre-gl.ts'), loadWorker()]);
  library.setWorkerUrl(worker);
  return library;
}

/** Without it a map would stay empty, and never tell. */
async function loadWorker(): Promise<string> {
  const { default: address } = await import('./map-worker.ts?worker&url');
  await fetchFiles([address]);
  return address;
}

export type MapLibrary = Awaited<ReturnType<typeof loadMapLibrary>>;

interface OwnOptions extends Omit<MapOptions, 'style'> {
  /** Called once whenever a lost connection leaves the driver without any street in view. */
  tellLost?: () => void;
}

/** A map on the free base map. */
export function createMap(library: MapLibrary, { tellLost, ...options }: OwnOptions): MapInstance {
  const map = new library.Map({
    style: freeMapStyle(),
    attributionControl: false,
    // Styles may name their tiles by path alone, which the library's worker can't resolve.
    transformRequest: (url) => ({ url: new URL(url, location.href).href }),
    ...options,
  });
  keepInLight(map);
  showCredit(map);
  map.on('error', ({ error }) => console.warn('[KT map]', error.message));
  askAgain(map, tellLost);
  return map;
}

/**
 * The library never asks again for what a dead spot has cost, and the driver would be left without streets for the whole
 * drive. So this does, less and less often until the network is back.
 */
function askAgain(map: MapInstance, tellLost?: () => void): void {
  const lost = new Map<string, Array<Tile['tileID']['canonical']>>();
  let wait = ASK_AGAIN_MS;
  let asking: ReturnType<typeof setTimeout> | undefined;
  let isTold = false;

  const tellOnce = () => {
    if (isTold || (map.getStyle() && map.queryRenderedFeatures().some(({ source }) => lost.has(source)))) return;
    isTold = true;
    tellLost?.();
  };
  const ask = () => {
    clearTimeout(asking);
    asking = undefined;
    tellOnce();
    if (!map.getStyle()) map.setStyle(freeMapStyle(), { diff: false });
    for (const [name, tiles] of lost) {
      const source = map.getSource<VectorTileSource>(name);
      if (!source) continue;
      if (tiles.length) map.refreshTiles(name, tiles);
      else source.setUrl(source.url);
    }
    lost.clear();
  };
  map.on('error', ({ sourceId, tile, error }: Lost) => {
    if (map.getStyle()) {
      const isRefused = String(error.status).startsWith('4');
      const isDescribed = Boolean(sourceId && map.getSource<VectorTileSource>(sourceId)?.url);
      if (!sourceId || isRefused || !(tile || isDescribed)) return;
      lost.set(sourceId, [...(lost.get(sourceId) ?? []), ...(tile ? [tile.tileID.canonical] : [])]);
    }
    if (asking !== undefined) return;
    asking = setTimeout(ask, wait);
    wait = Math.min(2 * wait, LONGEST_WAIT_MS);
  });

  const isBack = () => {
    wait = ASK_AGAIN_MS;
    if (asking !== undefined) ask();
  };
  window.addEventListener('online', isBack);
  const forget = whenHeardAgain(isBack);
  map.once('remove', () => {
    forget();
    clearTimeout(asking);
    window.removeEventListener('online', isBack);
  });
  // Phones that only had no signal don't tell.
  map.on('sourcedata', ({ tile, source }) => {
    if (wait === ASK_AGAIN_MS || !tile || source.type === 'geojson') return;
    isTold = false;
    isBack();
  });
}
