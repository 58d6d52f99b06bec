import {
  distanceBetween,
  isPosition,
  type LatLng,
  type LngLat,
  METRES_PER_DEGREE,
  narrowingAt,
  nearestPart,
} from '../lib/geo.ts';
import { nearestSegment, type RouteLine } from '../lib/route-line.ts';
import type { RouteStep } from '../lib/route-step.ts';

/**
 * A route may take the same road twice, there and back or round a loop. Distances that differ by less are the same
 * place, and the order of driving decides which pass is meant.
 */
const SAME_PLACE_M = 1;

export interface Place {
  /** Metres from the position to the line. */
  offLine: number;
  /** Metres along the line to the point nearest to the position. */
  along: number;
}

/** Where on the whole line a position lies; of several passes, the one nearest to where the driver was before. */
export function placeOn(line: RouteLine, { lat, lng }: LatLng, alongBefore: number): Place | null {
  const found = nearestSegment(line, lat, lng, (a, b, segment) => {
    const metresPerLng = METRES_PER_DEGREE * narrowingAt(a[1]);
    const bx = (b[0] - a[0]) * metresPerLng;
    const by = (b[1] - a[1]) * METRES_PER_DEGREE;
    const px = (lng - a[0]) * metresPerLng;
    const py = (lat - a[1]) * METRES_PER_DEGREE;
    const part = nearestPart(bx, by, px, py);
    const offLine = Math.hypot(px - part * bx, py - part * by);
    const start = line.along[segment]!;
    const along = start + part * (line.along[segment + 1]! - start);
    return { metres: offLine + Math.min(SAME_PLACE_M, Math.abs(along - alongBefore) / 10_000), offLine, along };
  });
  return found && { offLine: found.hit.offLine, along: found.hit.along };
}

/** Metres along the line to the point nearest to each step's maneuver; null for a step without a place. */
export function maneuversAlong(steps: RouteStep[], line: RouteLine): Array<number | null> {
  let previous = 0;
  return steps.map((step) => {
    const at = step?.maneuver?.location;
    if (!isPosition(at)) return null;
    const toPoint = (point: LngLat, along: number) => {
      const metres = distanceBetween(at[1], at[0], point[1], point[0]);
      return { metres: along < previous ? metres + SAME_PLACE_M : metres, along };
    };
    const found = nearestSegment(line, at[1], at[0], (a, b, segment) => {
      const [start, end] = [toPoint(a, line.along[segment]!), toPoint(b, line.along[segment + 1]!)];
      return end.metres < start.metres ? end : start;
    });
    if (!found) return null;
    previous = found.hit.along;
    return previous;
  });
}

export interface NearestManeuver {
  step: number;
  /** Infinite when no step of the range has a place. */
  metres: number;
}

/** A degree of latitude is never shorter. */
const LEAST_METRES_PER_DEGREE = 111_000;

/** The nearest maneuver among the steps from one to another, both included. */
export function nearestManeuver(steps: RouteStep[], from: number, to: number, { lat, lng }: LatLng): NearestManeuver {
  const nearest = { step: from, metres: Number.POSITIVE_INFINITY };
  for (let step = from; step <= to; step += 1) {
    const at = steps[step]?.maneuver?.location;
    if (!isPosition(at) || Math.abs(at[1] - lat) * LEAST_METRES_PER_DEGREE >= nearest.metres) continue;
    const metres = distanceBetween(lat, lng, at[1], at[0]);
    if (metres < nearest.metres) Object.assign(nearest, { step, metres });
  }
  return nearest;
}
