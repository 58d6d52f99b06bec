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

const BY_CATEGORY = /historic|landmark|monument|museum|park|university|stadium/;
const BY_NAME = /river|lake|falls|bridge|mill|historic|memorial|museum|park|plaza/;
/** A place to leave a car is no sight. */
const PARKING = /parking/g;

/** Null for a place that nobody points out. */
export function landmarkOf({ id, text, place_name, center, properties }: PlaceFeature): GuideLandmark | null {
  const name = text || place_name || '';
  const cats = properties?.category ?? '';
  const isSignificant = BY_CATEGORY.test(cats.toLowerCase().replace(PARKING, '')) || BY_NAME.test(name.toLowerCase().replace(PARKING, ''));
  if (!isSignificant || !center) return null;
  return { id: id || center.join(), name: name || 'Landmark', lat: center[1], lng: center[0], cats };
}

export function announcementFor({ name, lat, lng }: GuideLandmark, driver: LatLng & { heading?: number }): string {
  const side = (bearingBetween(driver.lat, driver.lng, lat, lng) - (driver.heading || 0) + 360) % 360;
  if (side < 30 || side > 330) return `${name} is coming up ahead.`;
  return `${name} is on your ${side < 180 ? 'right' : 'left'}.`;
}
