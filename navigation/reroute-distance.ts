import { distanceBetween, type LngLat } from '../lib/geo.ts';
import { isPosition, lineOf, nearestSegment } from '../lib/route-line.ts';

/** A route line as its owner keeps it: GeoJSON, or the bare positions. */
export type RouteGeometry = ReadonlyArray<LngLat> | { coordinates?: ReadonlyArray<LngLat> } | null | undefined;

const RAD = Math.PI / 180;
/** Squared length in degrees below which a segment is a point. */
const NO_LENGTH = 1e-18;

export function positionsOf(geometry: RouteGeometry): ReadonlyArray<LngLat> {
  const positions = geometry && 'coordinates' in geometry ? geometry.coordinates : geometry;
  return Array.isArray(positions) ? positions : [];
}

/** Metres to the nearest segment of a route, infinite without one. */
export function distanceToRouteMeters(lat: number, lng: number, geometry: RouteGeometry): number {
  const toSegment = (a: LngLat, b: LngLat) => ({ metres: distanceToSegment(lat, lng, a, b) });
  return nearestSegment(lineOf(positionsOf(geometry)), lat, lng, toSegment)?.hit.metres ?? Number.POSITIVE_INFINITY;
}

/** The closest point is found on a flat plane around the fix, the way to it measured on the sphere. */
function distanceToSegment(lat: number, lng: number, a: LngLat, b: LngLat): number {
  if (!isPosition(a) || !isPosition(b)) return Number.POSITIVE_INFINITY;
  const narrowing = Math.cos(lat * RAD);
  const [ax, ay] = [a[0] * narrowing, a[1]];
  const [dx, dy] = [b[0] * narrowing - ax, b[1] - ay];
  const squared = dx * dx + dy * dy;
  const along = squared < NO_LENGTH ? 0 : ((lng * narrowing - ax) * dx + (lat - ay) * dy) / squared;
  const part = Math.min(1, Math.max(0, along));
  return distanceBetween(lat, lng, ay + dy * part, (ax + dx * part) / narrowing);
}
