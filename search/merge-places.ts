import type { LatLng } from '../lib/geo.ts';
import { placePosition } from '../lib/places/place-position.ts';
import { type Place, toPlace } from './place.ts';
import { measureDistance, nearestFirst } from './place-distance.ts';

const MOST_PLACES = 40;

/** Words without the marks and spaces in which services differ. */
export const plainText = (text: unknown) =>
  String(text ?? '')
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\d]+/gu, ' ')
    .trim();

/** Two places with the same key are one, however their services spell them. */
export function placeKey(place: Place): string {
  const at = placePosition(place);
  const name = plainText(place.name || place.title || place.label);
  return [name, plainText(place.address).slice(0, 44), at?.lat.toFixed(4) ?? '', at?.lng.toFixed(4) ?? ''].join('|');
}

/** One list out of several, nearest first, each place once. An earlier list's copy of a place stays. */
export function mergePlaces(category: string, from: LatLng | null, lists: Place[][]): Place[] {
  const merged = new Map<string, Place>();
  for (const item of lists.flat()) {
    const place = toPlace(item, category);
    const key = placeKey(place);
    if (!merged.has(key)) merged.set(key, { ...place, ...(from && measureDistance(from, place)) });
  }
  return [...merged.values()].sort(nearestFirst).slice(0, MOST_PLACES);
}
