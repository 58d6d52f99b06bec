import { distanceBetween, EARTH_RADIUS_MILES, type LatLng } from '../lib/geo.ts';
import { placePosition, type Positioned } from '../lib/places/place-position.ts';

/** The distance of a place from the driver, as stored lists keep it. */
interface MeasuredDistance {
  distanceMiles: number;
  distNum: number;
  dist: string;
}

/** Null when the place has no position. */
export function measureDistance(from: LatLng, place: Positioned): MeasuredDistance | null {
  const at = placePosition(place);
  if (!at) return null;
  const miles = distanceBetween(from.lat, from.lng, at.lat, at.lng, EARTH_RADIUS_MILES);
  return { distanceMiles: miles, distNum: miles, dist: miles < 10 ? miles.toFixed(1) : String(Math.round(miles)) };
}

type Measured = { distanceMiles?: unknown };

/** Places without a distance come last. */
export function nearestFirst(a: Measured, b: Measured): number {
  const miles = ({ distanceMiles }: Measured) => (typeof distanceMiles === 'number' ? distanceMiles : 999_999);
  return miles(a) - miles(b);
}
