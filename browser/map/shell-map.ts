import type { Map as MapInstance } from 'maplibre-gl';
import { kt2 } from '../kt2.ts';

declare module '../kt2.ts' {
  interface KT2 {
    map?: MapInstance;
  }
}

/** Under which names the one-page app's host page may have published its map. The main map page uses none of them. */
const PLACES = {
  'KT2.map': () => kt2().map,
  KT_V2_MAP: () => (window as { KT_V2_MAP?: unknown }).KT_V2_MAP,
  map: () => (window as { map?: unknown }).map,
};

/** The first that is there. An element with the id "map" answers to that name too, and is none. */
export function shellMap(places: Array<keyof typeof PLACES>): MapInstance | null {
  const found = places.map((place) => PLACES[place]()).find(Boolean);
  return found && typeof (found as MapInstance).setStyle === 'function' ? (found as MapInstance) : null;
}
