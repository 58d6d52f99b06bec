/*
 * Joins two small made-up routes and checks that where they meet neither an arrival nor a
 * departure is left, while distance, time and line still add up.
 */
import { expect, test } from 'vitest';
import type { LngLat } from '../geo.ts';
import type { AdaptedRoute } from './directions.ts';
import { arrivalCourse, joinRoutes } from './joined-route.ts';

const route = (coordinates: LngLat[], ...types: string[]): AdaptedRoute => ({
  distance: 100 * (types.length - 1),
  duration: 10,
  geometry: { type: 'LineString', coordinates },
  legs: [{ distance: 100, duration: 10, steps: types.map((type) => ({ maneuver: { type }, distance: type === 'arrive' ? 0 : 100, duration: 5 })) }],
});

test('nobody arrives or departs where two legs meet, and the road before goes on', () => {
  const first = route([[0, 0], [0, 1], [0, 1]], 'depart', 'turn', 'arrive');
  // The end is there twice, so the course is taken from [0, 0], the last point that differs: due
  // north.
  expect(arrivalCourse(first)).toBe(0);
  const joined = joinRoutes([first, route([[0, 1], [1, 1]], 'depart', 'fork', 'arrive')]);
  const steps = joined.legs.flatMap(({ steps }) => steps);
  // The second route's departure of 100 m goes to the turn: 100 + 100 = 200.
  expect(steps.map(({ maneuver, distance }) => [maneuver!.type, distance])).toEqual([['depart', 100], ['turn', 200], ['fork', 100], ['arrive', 0]]);
  expect(joined).toMatchObject({ distance: 400, duration: 20, geometry: { coordinates: [[0, 0], [0, 1], [0, 1], [1, 1]] } });
});
