import type { LatLng } from '../lib/geo.ts';
import type { RouteRequest } from './routing/route-option.ts';
import type { Asker } from './turns.ts';

/**
 * All that the backend knows of streets, places and the map. Whether they are invented or real, endpoints ask here.
 * Null and empty lists mean that nothing is there; when nobody can tell now, a call fails.
 */
export interface Streets {
  /** The answer to a route request as JSON, or null when no way leads there or nobody wants it any more. */
  ways(request: RouteRequest, caller: Caller): Promise<string | Buffer | null>;
  /** Somebody sets out on one of those ways. Some pages tell only where to. */
  setOut(way: { routeId: string | null; destination: LatLng | null }): void;
  /** Places that a driver names, by name, address or kind; the likeliest first. Private words are told to nobody outside. */
  placesCalled(words: string, at: LatLng, wishes: { radiusM: number; isForChoice?: boolean; isPrivate?: boolean }): Promise<Place[]>;
  /** Places around a position, the nearest first. Of a kind, there are some of each sort. */
  placesAround(at: LatLng, radiusM: number, wanted: { kind?: string; words?: string }): Promise<Place[]>;
  addressAt(at: LatLng): Promise<Address | null>;
  /** The road that somebody is on, or nearest to. With a heading, a road in that direction wins over a nearer one across it. */
  roadAt(at: LatLng, heading: number | null): Promise<RoadUnder | null>;
  controlsAround(at: LatLng, metres: number): Promise<Control[]>;
  workZonesAround(at: LatLng, metres: number): Promise<WorkZone[]>;
  mapStyle(light: 'day' | 'night'): Promise<object>;
  /** A vector tile, packed with Brotli, where the map is drawn here; null when it has none of that zoom, or nobody wants it any more. */
  drawTile?(tile: Tile, caller: Caller): Promise<Uint8Array | null>;
}

/** Roads end where the map does. */
export const LAST_LATITUDE = 84;

/** Who asks, and whether they still wait for the answer. */
export interface Caller extends Asker {
  isWanted: () => boolean;
}

export interface Place extends LatLng {
  id: string;
  name: string;
  address: string;
  /** What the search page's categories call it, else its type. */
  kind: string;
  class: string;
  type: string;
  hours?: string;
  /** As the crow flies. */
  distanceMiles: number;
}

export interface Address {
  /** In one line. */
  text: string;
  street: string;
  town: string;
  /** Where one drives to get there. */
  at: LatLng;
  /** What stands right there. */
  place?: { class: string; name: string };
}

export interface RoadUnder {
  name: string;
  ref?: string;
  /** Its class as maps have it, such as "residential". */
  highway: string;
  town?: string;
  limitMph: number | null;
  /** Read from a sign; others follow from the kind of road. */
  isPosted: boolean;
  /** Nobody knows whether it holds there. */
  isGuess?: boolean;
  /** The nearest point of it. */
  at: LatLng;
  metresAway: number;
  /** Degrees, for someone who travels on it. */
  bearing: number;
}

export type ControlType = 'traffic_signals' | 'stop' | 'yield' | 'crossing' | 'railroad_crossing';

export interface Control extends LatLng {
  /** The same place always has the same number. */
  number: number;
  type: ControlType;
}

export interface WorkZone extends LatLng {
  number: number;
  road: string;
  /** Degrees, or null where the road is unknown. */
  bearing: number | null;
  isLaneClosed: boolean;
}

export interface Tile {
  zoom: number;
  x: number;
  y: number;
}
