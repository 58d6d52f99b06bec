/*
 * Checks that bringing a point onto a route and going a distance along it agree, on a line with
 * one right angle and lengths known beforehand.
 */
import { expect, test } from 'vitest';
import { distanceBetween, type LngLat, pointAt } from '../geo.ts';
import { prepareLine } from './route-line.ts';
import { pointAlong, progressOn } from './route-progress.ts';

// 1 km east, then 1 km north.
const corner = pointAt(50, 8, 90, 1000);
const end = pointAt(corner.lat, corner.lng, 0, 1000);
const line = prepareLine([[8, 50], [corner.lng, corner.lat], [end.lng, end.lat]] as LngLat[]);

test('a point beside the route stands at its distance along it', () => {
  const beside = pointAt(corner.lat, corner.lng, 0, 400);
  const off = pointAt(beside.lat, beside.lng, 90, 30);
  const progress = progressOn(line, off.lat, off.lng)!;
  // The 1000 m to the corner and 400 m beyond it make 1400; the 30 m sideways count only in
  // `distanceM`.
  expect(Math.abs(progress.progressM - 1400)).toBeLessThan(5);
  expect(Math.abs(progress.distanceM - 30)).toBeLessThan(1);
  expect(progressOn(prepareLine([]), 50, 8)).toBeNull();
});

test('a point at a distance along the route lies on it and looks down the road', () => {
  const at = pointAlong(line, 1400);
  expect(distanceBetween(corner.lat, corner.lng, at.lat, at.lng)).toBeCloseTo(400, 0);
  // North may come out just below 360 degrees as well as just above 0.
  expect(Math.min(at.heading, 360 - at.heading)).toBeLessThan(0.1);
  // Past the line's 2000 m the fraction is clamped to 1, which gives its end.
  const last = pointAlong(line, 9999);
  expect(distanceBetween(end.lat, end.lng, last.lat, last.lng)).toBeLessThan(0.1);
});
