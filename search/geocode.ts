import { fetchInTime } from '../browser/fetch-in-time.ts';
import { kt2 } from '../browser/kt2.ts';
import type { LngLat } from '../lib/geo.ts';

const ANSWER_WITHIN_MS = 10_000;

interface Place {
  name: string;
  lat: number;
  lng: number;
  address?: string;
  /** "town", for one. */
  kind?: string;
}

/** A place in the shape in which map services answer. */
export interface GeocodeFeature {
  text: string;
  place_name: string;
  center: LngLat;
  properties: { name: string };
  /** The place as our own service gave it. */
  _korvel: Place;
}

/** Finds places by name, near a position where one is given. Rejects when the service doesn't answer well. */
export async function ktSearchGeocode(query: string, lat?: number, lng?: number): Promise<{ features: GeocodeFeature[] }> {
  const base = kt2().apiBase || '/api/korvel-tambo';
  const near = lat && lng ? `&lat=${lat}&lng=${lng}` : '';
  const response = await fetchInTime(`${base}/search/suggest?q=${encodeURIComponent(query)}${near}`, { timeoutMs: ANSWER_WITHIN_MS });
  if (!response.ok) throw new Error(`Search ${response.status}`);
  const { results = [] } = (await response.json()) as { results?: Place[] };
  const toFeature = (place: Place): GeocodeFeature => ({
    text: place.name,
    place_name: place.name,
    center: [place.lng, place.lat],
    properties: { name: place.name },
    _korvel: place,
  });
  return { features: results.map(toFeature) };
}
