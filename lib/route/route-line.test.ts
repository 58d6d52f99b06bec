/*
 * Compares the indexed nearestSegment with a plain scan over every segment, using the same measure
 * for both so that results can be equal to the last digit. A second test covers lines with a
 * missing point and lines without points.
 */
import { expect, test } from 'vitest';
import { distanceBetween, type LngLat, pointAt } from '../geo.ts';
import { nearestSegment, prepareLine } from './route-line.ts';

/** A line that wanders over the map and crosses itself. */
function wanderingLine(points: number): LngLat[] {
  let at = { lat: 48, lng: 11 };
  return Array.from({ length: points }, (_, i) => {
    // Bearings and lengths (20 to 560 m) follow from the index alone, so each run gets the same
    // line.
    at = pointAt(at.lat, at.lng, (i * 37 + (i % 11) * 20) % 360, 20 + (i % 7) * 90);
    return [at.lng, at.lat];
  });
}

/**
 * A midpoint lies inside its segment's box, so this measure is never shorter than the way to the
 * box, which the widening search relies on.
 */
const toMidpoint = (lat: number, lng: number) => (a: LngLat, b: LngLat) => ({
  metres: distanceBetween(lat, lng, (a[1] + b[1]) / 2, (a[0] + b[0]) / 2),
});

test('finds what a search of every segment finds, near the line and far from it', () => {
  const points = wanderingLine(400);
  const line = prepareLine(points);
  for (const [lat, lng] of [[48, 11], [48.004, 11.01], [47.9, 10.8], [-30, 100], [0, -175]] as const) {
    const measure = toMidpoint(lat, lng);
    const distances = points.slice(1).map((b, i) => measure(points[i]!, b).metres);
    const found = nearestSegment(line, lat, lng, measure);
    expect(found?.hit.metres).toBe(Math.min(...distances));
    // indexOf gives the first of equal distances, the one nearestSegment must also choose.
    expect(found?.segment).toBe(distances.indexOf(Math.min(...distances)));
  }
});

test('a missing point adds nothing and is never the nearest', () => {
  const broken = [[11, 48], null, [11.01, 48], [11.02, 48]] as LngLat[];
  const line = prepareLine(broken);
  expect([...line.along.slice(0, 3)]).toEqual([0, 0, 0]);
  // The null spoils segments 0 and 1, which leaves only segment 2. Its box begins beyond the first
  // search of 250 m, so the search has to widen.
  expect(nearestSegment(line, 48, 11, toMidpoint(48, 11))?.segment).toBe(2);
  expect(nearestSegment(prepareLine([]), 48, 11, toMidpoint(48, 11))).toBeNull();
});
