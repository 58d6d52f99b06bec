/*
 * Checks that the seconds left come from the progress along the line and the steps' times.
 */
import { expect, test } from 'vitest';
import type { LngLat } from '../geo.ts';
import { emptyNav, secondsLeft } from './nav-record.ts';

test('the time left counts from where the driver is, also while nobody can tell how far the next turn is', () => {
  // Each 0.01 degrees, 1112 m, takes a minute.
  const places = [0, 1, 2, 3].map((i): LngLat => [0, i / 100]);
  const steps = places.map((location, i) => ({ distance: i < 3 ? 1112 : 0, duration: i < 3 ? 60 : 0, maneuver: { type: 'turn', location } }));
  // Halfway through the second step, 30 of its 60 seconds are left, and 60 of the third: 90.
  const nav = { ...emptyNav(), active: true, geometry: places, steps, stepIndex: 2, _lastRouteProgressM: 1.5 * 1112 };
  for (const distanceToManeuverM of [556, Infinity]) expect(secondsLeft({ ...nav, distanceToManeuverM })).toBeCloseTo(90, 0);
});
