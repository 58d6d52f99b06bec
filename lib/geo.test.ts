/*
 * Checks the spherical geometry by round trip: a point is set out, then its distance and bearing
 * are measured back.
 */
import { expect, test } from 'vitest';
import { angleBetween, bearingBetween, distanceBetween, pointAt } from './geo.ts';

test('a point set out on a bearing lies at that distance and bearing, anywhere on earth', () => {
  for (const [lat, lng, bearing, metres] of [
    [0, 0, 90, 1000],
    [52.5, 13.4, 200, 25_000],
    [-33.9, 179.999, 80, 5000],
    [71, -156.8, 350, 400],
  ] as const) {
    // The start at 179.999 degrees east crosses the date line, so the longitude has to wrap to
    // negative.
    const there = pointAt(lat, lng, bearing, metres);
    expect(distanceBetween(lat, lng, there.lat, there.lng)).toBeCloseTo(metres, 3);
    expect(bearingBetween(lat, lng, there.lat, there.lng)).toBeCloseTo(bearing, 3);
  }
});

test('headings are compared the short way round', () => {
  expect(angleBetween(359, 1)).toBe(2);
  expect(angleBetween(10, 350)).toBe(20);
  expect(angleBetween(0, 180)).toBe(180);
});
