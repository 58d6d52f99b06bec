import { bearingBetween, type LatLng, type LngLat } from '../../lib/geo.ts';

export interface PlaceFeature {
  id?: string;
  text?: string;
  place_name?: string;
  center?: LngLat;
  properties?: { category?: string };
}

export interface GuideLandmark extends LatLng {
  id: string;
  name: string;
  cats: string;
}

/* Whole words: a place to leave a car is no park, and a parkway neither. */
const BY_CATEGORY = /\b(?:historic(?:al)?|landmark|monument|museum|park|university|stadium)s?\b/i;
const BY_NAME = /\b(?:river|lake|falls|bridge|mill|historic|memorial|museum|park|plaza)\b/i;

export type OwnFeature = PlaceFeature & { _korvel?: { kind?: string } };

/** Our own search knows streets and towns by the same words, and those are no sights. */
export const sightsAmong = (found: OwnFeature[]): PlaceFeature[] =>
  found
    .filter(({ _korvel }) => !['address', 'town'].includes(_korvel?.kind ?? ''))
    .map((feature) => ({ ...feature, properties: { category: feature._korvel?.kind } }));

/** Null for a place that nobody points out. */
export function landmarkOf({ id, text, place_name, center, properties }: PlaceFeature): GuideLandmark | null {
  const name = text || place_name || '';
  const cats = properties?.category ?? '';
  if (!center || !(BY_CATEGORY.test(cats) || BY_NAME.test(name))) return null;
  return { id: id || center.join(), name: name || 'Landmark', lat: center[1], lng: center[0], cats };
}

export function announcementFor({ name, lat, lng }: GuideLandmark, driver: LatLng & { heading?: number }): string {
  const side = (bearingBetween(driver.lat, driver.lng, lat, lng) - (driver.heading || 0) + 360) % 360;
  if (side < 30 || side > 330) return `${name} is coming up ahead.`;
  return `${name} is on your ${side < 180 ? 'right' : 'left'}.`;
}
