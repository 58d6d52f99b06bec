import type { LatLng } from '../geo.ts';

/** Where a place of any service may carry its position. */
export interface Positioned {
  lat?: unknown;
  lng?: unknown;
  lon?: unknown;
  /** Longitude first, as is `geometry`. */
  center?: unknown;
  geometry?: unknown;
}

/** Close to 0,0 means that somebody had no position and wrote zeros. */
const NOWHERE = 0.0001;

const toNumber = (value: unknown): number | null => {
  if (value === null || value === undefined || value === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
};

function isPlausible(lat: number, lng: number): boolean {
  if (Math.abs(lat) > 90 || Math.abs(lng) > 180) return false;
  return Math.abs(lat) >= NOWHERE || Math.abs(lng) >= NOWHERE;
}

/** The position of a place, or null when it carries none that can be right. */
export function placePosition(place: Positioned | null | undefined): LatLng | null {
  if (!place) return null;
  const coordinates = (place.geometry as { coordinates?: unknown } | null | undefined)?.coordinates;
  const pairs = [[place.lng ?? place.lon, place.lat], place.center, coordinates];
  for (const pair of pairs) {
    if (!Array.isArray(pair)) continue;
    const lng = toNumber(pair[0]);
    const lat = toNumber(pair[1]);
    if (lat === null || lng === null) continue;
    return isPlausible(lat, lng) ? { lat, lng } : null;
  }
  return null;
}
