/*
 * Checks which reading `bestFix` picks for one moment, told apart by latitude.
 */
import { expect, test } from 'vitest';
import { bestFix, placeOf } from './seen-place.ts';

/**
 * Negative seconds mean a reading after the moment. In the first case 45 mph is about 20 m/s: 5 +
 * 30 × 20 = 605 m is beyond 150, 45 + 20 = 65 m is not.
 */
const at = (lat: number, accuracy: number | null, secondsBefore: number, speed = 0) => ({ lat, lng: -71, accuracy, speed, ts: 100_000 - secondsBefore * 1000 });

test.each([
  ['a fresh weak reading beats a sharp one from a mile ago', [at(1, 5, 30, 45), at(2, 45, 1, 45)], 2],
  ['who stands still is where they were', [at(1, 5, 300), at(2, 45, 1)], 1],
  ['the next reading tells more than the last before a tunnel', [at(1, 10, 9, 60), at(2, 10, -2, 60)], 2],
  ['who stops at a light has driven there', [at(1, 45, 0, 30), at(2, 5, -20, 0)], 1],
  ['a phone that tells no accuracy still has a place', [at(1, 999, 0)], 1],
  ['nothing near enough is no place', [at(1, 900, 0), at(2, 5, 60, 60), null], null],
])('%s', (_, fixes, lat) => {
  expect(placeOf(bestFix(fixes, 100_000)).lat).toBe(lat);
});
