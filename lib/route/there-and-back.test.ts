/*
 * Checks on invented roads, laid out in metres around one point, how a trip by several places
 * keeps from driving the same road twice. One leg leads into a dead end, and the ways onward from
 * there show where it should be cut short. The last test compares the costs of ways home.
 */
import { expect, test } from 'vitest';
import { type LngLat, pointAt } from '../geo.ts';
import type { AdaptedRoute } from './directions.ts';
import { cutRoute, endOf } from './joined-route.ts';
import { freshest, turnOff } from './there-and-back.ts';

/** By metres to the east and to the north. */
const line = (...points: Array<[east: number, north: number]>): LngLat[] =>
  points.map(([east, north]) => {
    const up = pointAt(50, 8, 0, north);
    const { lat, lng } = pointAt(up.lat, up.lng, 90, east);
    return [lng, lat];
  });
/**
 * Without steps the distance is 0; `turnOff` and `freshest` measure the geometry instead.
 */
const route = (coordinates: LngLat[], duration = 100, ...steps: Array<[distance: number, modifier: string]>): AdaptedRoute => ({
  distance: steps.reduce((sum, [distance]) => sum + distance, 0),
  duration,
  geometry: { type: 'LineString', coordinates },
  legs: [{ distance: 0, duration, steps: steps.map(([distance, modifier]) => ({ maneuver: { type: 'turn', modifier }, distance, duration: distance / 10 })) }],
});

// A main road to the north, and at its 2000th metre a road to the east that ends after 500.
const intoDeadEnd = route(line([0, 0], [0, 2000], [500, 2000]), 250, [2000, 'straight'], [500, 'right']);
const outAgain = route(line([500, 2000], [0, 2000], [0, 4000]), 250, [10, 'straight'], [490, 'uturn'], [2000, 'right']);
/**
 * It comes back onto the dead end after 850 m, within the 1500 m for which `turnOff` goes on
 * looking, so it is found without any U-turn step.
 */
const roundBlock = route(line([500, 2000], [700, 2000], [700, 2200], [450, 2200], [450, 2000], [0, 2000], [0, 4000]), 400);
const onward = route(line([500, 2000], [2000, 2000]), 150);

// The way back leaves the driven road at its 2000th metre, and 40 m are kept for the turn: 1960.
// Within 600 leaves 560 m to search, enough for the 500 m of dead end; within 400 leaves 360, so
// the search stops before it finds where the ways part.
test.each([
  ['by a U-turn', outAgain, 600, 1960],
  ['by a U-turn, from farther than the way may be cut', outAgain, 400, null],
  ['round a block', roundBlock, 600, 1960],
  ['from farther than the way may be cut', roundBlock, 400, null],
  ['not at all', onward, 600, null],
])('a way that comes back %s', (_, next, within, metres) => {
  const found = turnOff(intoDeadEnd, next, within);
  if (metres === null) expect(found).toBeNull();
  else expect(Math.abs(found! - metres)).toBeLessThan(25);
});

test('a route that ends earlier has only what lies before', () => {
  const cut = cutRoute(intoDeadEnd, 1500);
  // The second step begins at 2000 m, beyond the cut, so only the first one stays.
  expect(cut.legs[0]!.steps).toHaveLength(1);
  expect(cut.distance).toBeCloseTo(1500, -1);
  expect(cut.duration).toBeCloseTo(150, 0);
  const [[lng, lat]] = line([0, 1500]) as [LngLat];
  expect(endOf(cut).lat).toBeCloseTo(lat, 5);
  expect(endOf(cut).lng).toBeCloseTo(lng, 5);
});

test('who drives for pleasure comes home by another road, unless that takes far longer', () => {
  const out = route(line([0, 0], [0, 5000]));
  const sameRoad = route(line([5, 5000], [5, 0]), 100);
  const otherRoad = route(line([0, 5000], [2000, 5000], [2000, 0], [0, 0]), 180);
  const detour = route(line([0, 5000], [9000, 5000], [9000, 0], [0, 0]), 300);
  // The same road, driven again in full, costs 100 * 2 = 200. The other road shares none of it and
  // costs 180, the detour 300.
  expect(freshest([sameRoad, otherRoad], [out])).toBe(otherRoad);
  expect(freshest([sameRoad, detour], [out])).toBe(sameRoad);
});
