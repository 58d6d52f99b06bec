import Flatbush from 'flatbush';
import { distanceBetween, isPosition, type LngLat, METRES_PER_DEGREE, narrowingAt } from '../geo.ts';

/** A route line prepared once, so that the work for each fix doesn't grow with the length of the route. */
export interface RouteLine {
  readonly points: ReadonlyArray<LngLat>;
  /** Metres from the first point to each point along the line. */
  readonly along: Float64Array;
  /** Boxes of the segments; none for a line without any. */
  readonly index: Flatbush | null;
}

const FIRST_SEARCH_M = 250;
/** Half the way round the earth: every segment lies within it. */
const LAST_SEARCH_M = 20_100_000;

/** Segments with a missing end add nothing to the distance and can't be the nearest. */
export function prepareLine(points: ReadonlyArray<LngLat>): RouteLine {
  const along = new Float64Array(points.length);
  const segments = Math.max(0, points.length - 1);
  const index = segments ? new Flatbush(segments) : null;
  for (let i = 0; i < segments; i += 1) {
    const a = points[i];
    const b = points[i + 1];
    if (isPosition(a) && isPosition(b)) {
      along[i + 1] = along[i]! + distanceBetween(a[1], a[0], b[1], b[0]);
      index!.add(Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[0], b[0]), Math.max(a[1], b[1]));
    } else {
      along[i + 1] = along[i]!;
      // Out of reach of every search.
      index!.add(1e6, 1e6, 1e6, 1e6);
    }
  }
  index?.finish();
  return { points, along, index };
}

const prepared = new WeakMap<ReadonlyArray<LngLat>, RouteLine>();

/** The line of a route that several modules measure against, prepared by whoever needs it first. */
export function lineOf(points: ReadonlyArray<LngLat>): RouteLine {
  let line = prepared.get(points);
  if (!line) prepared.set(points, (line = prepareLine(points)));
  return line;
}

export interface Nearest<T extends { metres: number }> {
  segment: number;
  hit: T;
}

/**
 * The segment nearest to a position by the caller's own measure (of equals the first), or null for a line without
 * segments. Looks close by first and widens the search only until nothing nearer can be left out.
 */
export function nearestSegment<T extends { metres: number }>(
  line: RouteLine,
  lat: number,
  lng: number,
  measure: (a: LngLat, b: LngLat, segment: number) => T,
): Nearest<T> | null {
  for (let reach = FIRST_SEARCH_M; line.index; reach = Math.min(reach * 8, LAST_SEARCH_M)) {
    let best: Nearest<T> | null = null;
    for (const segment of segmentsWithin(line.index, lat, lng, reach)) {
      const hit = measure(line.points[segment]!, line.points[segment + 1]!, segment);
      if (!best || hit.metres < best.hit.metres) best = { segment, hit };
    }
    if ((best && best.hit.metres <= reach) || reach === LAST_SEARCH_M) return best;
  }
  return null;
}

function segmentsWithin(index: Flatbush, lat: number, lng: number, metres: number): number[] {
  const dLat = (metres * 1.01) / METRES_PER_DEGREE;
  // Beyond the antimeridian degrees begin anew.
  const dLng = metres === LAST_SEARCH_M ? 360 : dLat / Math.max(0.01, narrowingAt(lat));
  return index.search(lng - dLng, lat - dLat, lng + dLng, lat + dLat).sort((a, b) => a - b);
}
