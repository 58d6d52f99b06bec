import { bearingBetween, type LatLng, METRES_PER_DEGREE, narrowingAt, nearestPart } from '../geo.ts';
import { nearestSegment, type RouteLine } from './route-line.ts';
import type { RouteStep } from './route-step.ts';

/** A point brought onto a route line, by the shortest way. */
export interface Projection {
  /** Metres from the line. */
  distanceM: number;
  /** Metres along the route from its start to the nearest point of the line. */
  progressM: number;
  segmentIndex: number;
  totalM: number;
}

/** As it is at the equator, where it is shortest. */
const METRES_PER_DEGREE_LAT = 110_540;

export const lengthOf = (line: RouteLine): number => line.along.at(-1) ?? 0;

/** Seconds that the steps still take from a place on the route; null when they tell no times. */
export function secondsFrom(along: number, steps: readonly RouteStep[], maneuversAlong: ReadonlyArray<number | null>): number | null {
  if (!steps.some(({ duration }) => duration)) return null;
  let end = 0;
  return steps.reduce((seconds, { distance = 0, duration = 0 }, i) => {
    end = (maneuversAlong[i] ?? end) + distance;
    return seconds + duration * Math.min(1, Math.max(0, end - along) / (distance || 1));
  }, 0);
}

/** Projects a point onto the line in a flat frame around it; null for a line without a segment. */
export function progressOn(line: RouteLine, lat: number, lng: number): Projection | null {
  const lngScale = METRES_PER_DEGREE * narrowingAt(lat);
  const nearest = nearestSegment(line, lat, lng, (a, b) => {
    const ax = (a[0] - lng) * lngScale;
    const ay = (a[1] - lat) * METRES_PER_DEGREE_LAT;
    const dx = (b[0] - a[0]) * lngScale;
    const dy = (b[1] - a[1]) * METRES_PER_DEGREE_LAT;
    const t = nearestPart(dx, dy, -ax, -ay);
    return { metres: Math.hypot(ax + t * dx, ay + t * dy), t };
  });
  if (!nearest) return null;
  const { segment, hit } = nearest;
  const start = line.along[segment]!;
  return {
    distanceM: hit.metres,
    progressM: start + hit.t * (line.along[segment + 1]! - start),
    segmentIndex: segment,
    totalM: lengthOf(line),
  };
}

/** The point that many metres along the line, with the direction of the road there. */
export function pointAlong(line: RouteLine, metres: number): LatLng & { heading: number } {
  const { along, points } = line;
  let low = 0;
  let high = along.length - 1;
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (along[middle]! < metres) low = middle;
    else high = middle;
  }
  const [a, b] = [points[low]!, points[high]!];
  const length = along[high]! - along[low]!;
  const t = length > 0 ? Math.min(1, Math.max(0, (metres - along[low]!) / length)) : 0;
  return {
    lat: a[1] + (b[1] - a[1]) * t,
    lng: a[0] + (b[0] - a[0]) * t,
    heading: bearingBetween(a[1], a[0], b[1], b[0]),
  };
}
