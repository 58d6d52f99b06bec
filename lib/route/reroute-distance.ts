import { angleBetween, bearingBetween, distanceBetween, type LngLat, narrowingAt, nearestPart } from '../geo.ts';
import { SHARP_M } from '../gps-fix.ts';
import type { RerouteFix, RouteGeometry } from './reroute-controller.ts';
import { lineOf, nearestSegment } from './route-line.ts';

export function positionsOf(geometry: RouteGeometry): ReadonlyArray<LngLat> {
  const positions = geometry && 'coordinates' in geometry ? geometry.coordinates : geometry;
  return Array.isArray(positions) ? positions : [];
}

/** Metres to the nearest segment of a route, infinite without one. */
export function distanceToRouteMeters(lat: number, lng: number, geometry: RouteGeometry): number {
  const toSegment = (a: LngLat, b: LngLat) => ({ metres: distanceToSegment(lat, lng, a, b) });
  return nearestSegment(lineOf(positionsOf(geometry)), lat, lng, toSegment)?.hit.metres ?? Number.POSITIVE_INFINITY;
}

/** So near to each other two lines take the same roads. */
const SAME_ROAD_M = 25;

/** Whether a line keeps to another one, be it shorter, all the way. */
export const keepsTo = (line: RouteGeometry, other: RouteGeometry): boolean =>
  positionsOf(line).every(([lng, lat]) => distanceToRouteMeters(lat, lng, other) < SAME_ROAD_M);

/** Degrees between a course and the way that the line takes from its point nearest to a position. */
export function astrayFrom(lat: number, lng: number, course: number, geometry: RouteGeometry): number {
  const line = lineOf(positionsOf(geometry));
  const toSegment = (a: LngLat, b: LngLat) => ({ metres: distanceToSegment(lat, lng, a, b) });
  const nearest = nearestSegment(line, lat, lng, toSegment);
  const [a, b] = nearest ? [line.points[nearest.segment], line.points[nearest.segment + 1]] : [];
  return a && b ? angleBetween(course, bearingBetween(a[1], a[0], b[1], b[0])) : 0;
}

/** Below this speed a driver who faces against the line may still be turning, or going round a parking lot. */
export const AGAINST_MPH = 10;
const AGAINST_DEG = 120;
/** A route may lead back along its own road; the way out then lies this near. */
const OTHER_WAY_M = 60;

/** Whether a driver on the line goes the way that it comes from. */
export function isAgainst(lat: number, lng: number, course: number | null, geometry: RouteGeometry): boolean {
  if (course === null) return false;
  const nearest = nearestSegment(lineOf(positionsOf(geometry)), lat, lng, (a, b) => {
    const isOpposed = angleBetween(course, bearingBetween(a[1], a[0], b[1], b[0])) > AGAINST_DEG;
    return { metres: distanceToSegment(lat, lng, a, b) + (isOpposed ? OTHER_WAY_M : 0), isOpposed };
  });
  return nearest?.hit.isOpposed ?? false;
}

const WITH_DEG = 60;

/** Whether a driver goes the way of the line, or of one of its parts where it comes by more than once. */
export function isWith(lat: number, lng: number, course: number, geometry: RouteGeometry): boolean {
  const nearest = nearestSegment(lineOf(positionsOf(geometry)), lat, lng, (a, b) => {
    const goesAlong = angleBetween(course, bearingBetween(a[1], a[0], b[1], b[0])) < WITH_DEG;
    return { metres: distanceToSegment(lat, lng, a, b) + (goesAlong ? 0 : PAST_M), goesAlong };
  });
  return nearest?.hit.goesAlong ?? false;
}

/** Within so many metres of a turn a driver may still be taking it. */
export const PAST_M = 25;
/** So far from the line nobody is on the way to its next maneuver. */
const GONE_M = 60;
const BEHIND_DEG = 110;

/** So far aside a good reading may lie of who is on the line: `metres` leaves a weak one's doubt out already. */
const besideFrom = ({ accuracy }: RerouteFix) => (accuracy && accuracy <= SHARP_M ? Math.max(PAST_M, 2 * accuracy) : PAST_M);

/**
 * Whether somebody so many metres beside the line has driven past a maneuver; null where a phone without a course can't tell.
 * Some go beside it for long.
 */
export function isPastManeuver(fix: RerouteFix, metres: number, maneuver: LngLat, goesBeside = false): boolean | null {
  const { lat, lng, heading } = fix;
  const isGone = metres >= GONE_M && !goesBeside;
  if (metres < besideFrom(fix) || isGone) return isGone;
  return heading ? angleBetween(heading, bearingBetween(lat, lng, maneuver[1], maneuver[0])) > BEHIND_DEG : null;
}

/** The closest point is found on a flat plane around the fix, the way to it measured on the sphere. */
function distanceToSegment(lat: number, lng: number, a: LngLat, b: LngLat): number {
  const narrowing = narrowingAt(lat);
  const [ax, ay] = [a[0] * narrowing, a[1]];
  const [dx, dy] = [b[0] * narrowing - ax, b[1] - ay];
  const part = nearestPart(dx, dy, lng * narrowing - ax, lat - ay);
  return distanceBetween(lat, lng, ay + dy * part, (ax + dx * part) / narrowing);
}
