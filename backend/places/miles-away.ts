/*
 * Gives the distance between two positions in miles, rounded to hundredths: 1.2345 becomes 1.23.
 */
import { distanceBetween, EARTH_RADIUS_MILES, type LatLng } from '../../lib/geo.ts';

/** As lists show it. */
export function milesAway(from: LatLng, to: LatLng): number {
  return Math.round(distanceBetween(from.lat, from.lng, to.lat, to.lng, EARTH_RADIUS_MILES) * 100) / 100;
}
