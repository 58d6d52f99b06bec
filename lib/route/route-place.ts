import {
  angleBetween,
  isPosition,
  type LatLng,
  type LngLat,
  METRES_PER_DEGREE,
  narrowingAt,
  nearestPart,
} from '../geo.ts';
import { nearestSegment, type RouteLine } from './route-line.ts';
import type { RouteStep } from './route-step.ts';

export interface Place {
  /** Metres from the position to the line. */
  offLine: number;
  /** Metres along the line to the point nearest to the position. */
  along: number;
  /** Degrees between the driver's course and the line there; 0 when the course isn't known. */
  astray: number;
}

/** Where on the line the driver is expected. */
export interface Expected {
  /** Metres along the line, from the nearest place in reach to the farthest. */
  from: number;
  to: number;
  /** The likeliest of them. */
  along: number;
}

/** A piece of the line that the driver can't have reached, or that leads the other way, counts as so much farther. */
const UNLIKELY_M = 40;
/** Settles it between two passes by the same place. */
const SAME_PLACE_M = 5;

/** Where on the line a position lies. A line may pass the same place several times, there and back or round a loop. */
export function placeOn(line: RouteLine, at: LatLng, course: number | null, expected: Expected | null): Place | null {
  const found = nearestSegment(line, at.lat, at.lng, (a, b, segment) => {
    const { offLine, part, bearing } = project(at, a, b);
    const start = line.along[segment]!;
    const along = start + part * (line.along[segment + 1]! - start);
    const astray = course === null ? 0 : angleBetween(course, bearing);
    const against = (UNLIKELY_M * (1 - Math.cos((astray * Math.PI) / 180))) / 2;
    return { metres: offLine + against + unlikeliness(along, expected), offLine, along, astray };
  });
  return found && { offLine: found.hit.offLine, along: found.hit.along, astray: found.hit.astray };
}

function unlikeliness(along: number, expected: Expected | null): number {
  if (!expected) return 0;
  const isOutOfReach = along < expected.from || along > expected.to;
  return (isOutOfReach ? UNLIKELY_M : 0) + Math.min(SAME_PLACE_M, Math.abs(along - expected.along) / 100);
}

/** The point of a segment nearest to a position, on a flat plane around the segment's start. */
function project({ lat, lng }: LatLng, a: LngLat, b: LngLat) {
  const metresPerLng = METRES_PER_DEGREE * narrowingAt(a[1]);
  const bx = (b[0] - a[0]) * metresPerLng;
  const by = (b[1] - a[1]) * METRES_PER_DEGREE;
  const px = (lng - a[0]) * metresPerLng;
  const py = (lat - a[1]) * METRES_PER_DEGREE;
  const part = nearestPart(bx, by, px, py);
  return { part, offLine: Math.hypot(px - part * bx, py - part * by), bearing: (Math.atan2(bx, by) * 180) / Math.PI };
}

/** A step's own length may be wrong, but not by so much that another place would fit better than the nearest. */
const MOST_UNEXPECTED_M = 100;

/**
 * Metres along the line to each step's maneuver; null for a step without a place. Of several passes by the place the one
 * that fits the length of the step before it counts.
 */
export function maneuversAlong(steps: RouteStep[], line: RouteLine): Array<number | null> {
  let previous = 0;
  let driven = 0;
  return steps.map((step) => {
    const at = step?.maneuver?.location;
    const expected = previous + driven;
    driven += step?.distance ?? 0;
    if (!isPosition(at)) return null;
    const found = nearestSegment(line, at[1], at[0], (a, b, segment) => {
      const { part, offLine } = project({ lat: at[1], lng: at[0] }, a, b);
      const start = line.along[segment]!;
      const along = start + part * (line.along[segment + 1]! - start);
      const unexpected = Math.min(MOST_UNEXPECTED_M, Math.abs(along - expected) / 20);
      return { metres: offLine + unexpected + (along < previous ? 1 : 0), along };
    });
    if (!found) return null;
    previous = Math.max(previous, found.hit.along);
    driven = step.distance ?? 0;
    return previous;
  });
}
