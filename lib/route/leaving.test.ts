/*
 * Checks how readings add up over time to a driver who is on, beside or off the route. The first
 * table feeds bare distances to classify and asks wantsReroute after each one. The second turns
 * places, courses and speeds into fixes for leavingBy and looks only at the state after the last
 * of them. Both hand each result to the next call, so the order of the rows matters and their
 * times must rise.
 */
import { expect, test } from 'vitest';
import { type LngLat, pointAt } from '../geo.ts';
import { classify, isOffRoute, leavingBy, onTheRoute, wantsReroute } from './leaving.ts';
import type { Deviation, DeviationClass } from './reroute-controller.ts';
import { lineOf } from './route-line.ts';

/** Seconds, metres from the line, the class that follows, and whether a new route is wanted. */
type Check = [number, number, DeviationClass, boolean];

/**
 * The times sit on both sides of the limits. In 'drifts out' the off-route time starts at 1 s: at
 * 1.4 s it has lasted 400 ms, short of the 450 needed, at 1.5 s 500 ms. A jump to 300 m starts
 * only the major time, so nothing is wanted until 6000 ms have passed, at 7 s.
 */
const drives: Array<[string, Check[]]> = [
  ['wobbles beside the road', [[0, 35, 'ON_ROUTE', false], [1, 36, 'MINOR_DEVIATION', false], [9, 75, 'MINOR_DEVIATION', false]]],
  ['drifts out', [[0, 50, 'MINOR_DEVIATION', false], [1, 76, 'OFF_ROUTE', false], [1.4, 90, 'OFF_ROUTE', false], [1.5, 95, 'OFF_ROUTE', true]]],
  ['comes back in time', [[0, 100, 'OFF_ROUTE', false], [1, 70, 'MINOR_DEVIATION', false], [2, 100, 'OFF_ROUTE', false]]],
  ['jumps far out, as a bad reading does', [[0, 20, 'ON_ROUTE', false], [1, 300, 'OFF_ROUTE', false], [6.9, 300, 'OFF_ROUTE', false], [7, 300, 'MAJOR_DEVIATION', true]]],
  ['drifts out and on', [[0, 100, 'OFF_ROUTE', false], [1, 240, 'OFF_ROUTE', true], [7, 900, 'MAJOR_DEVIATION', true]]],
  ['is far out, nearer, then far again: only closer than 140 m does the time start afresh',
    [[0, 300, 'OFF_ROUTE', false], [3, 141, 'OFF_ROUTE', false], [6, 300, 'MAJOR_DEVIATION', true], [7, 140, 'OFF_ROUTE', true], [8, 300, 'OFF_ROUTE', true]]],
  ['has a route without a line', [[0, 100, 'OFF_ROUTE', false], [1, Number.POSITIVE_INFINITY, 'ON_ROUTE', false]]],
];

test.each(drives)('a driver who %s', (_, checks) => {
  let deviation: Deviation = { status: 'ON_ROUTE', offRouteSince: null, majorSince: null };
  const seen = checks.map(([seconds, metres]) => {
    const now = 5000 + seconds * 1000;
    deviation = classify(deviation, metres, now);
    // Seconds and metres are copied into the result so that it compares with the whole row, and a
    // failure shows at which moment it went wrong.
    return [seconds, metres, deviation.status, wantsReroute(deviation, now)];
  });
  expect(seen).toEqual(checks);
});

const start = { lat: 42, lng: -71 };
const end = pointAt(start.lat, start.lng, 0, 3000);
const side = pointAt(start.lat, start.lng, 90, 500);
/**
 * The route comes 500 m from the east to the start, turns north there and runs on for 3000 m,
 * which gives it a corner that a driver who goes back can reach.
 */
const line = lineOf([side, start, end].map(({ lat, lng }): LngLat => [lng, lat]));
const next: LngLat = [-71, pointAt(start.lat, start.lng, 0, 500).lat];

/** Seconds, metres north of the start and east of the line, course and speed. */
type Moment = [number, north: number, east: number, heading: number, mph: number];

/** Some seconds on the way north beside the line. */
const beside = (metres: number, mph: number, seconds: number) =>
  Array.from({ length: seconds + 1 }, (_, i): Moment => [i + 1, 200 + (mph / 2.237) * i * 0.9, metres, 2, mph]);

// Courses along the route are 2, not 0, because leavingBy takes a course of 0 for none. Driving 65
// m beside the line adds a second per reading: the seven readings of beside(65, 30, 6) make 7000
// ms, short of the 8000 that count as another street, while ten are enough.
test.each<[string, Moment[], isOff: boolean, isPast: boolean, leavesFromMph?: number]>([
  ['drives along the route', [[1, 400, 0, 2, 30], [9, 490, 0, 2, 30]], false, false],
  ['goes back where they came from, and then stands at a light', [[1, 400, 0, 180, 30], [6, 300, 0, 180, 30], [30, 290, 0, 180, 0]], true, true],
  ['goes back as far as the corner of the route before that', [[1, 300, 0, 180, 30], [6, 200, 0, 180, 30], [15, 20, 0, 180, 30]], true, true],
  ['goes back and turns round again', [[1, 300, 0, 180, 30], [6, 200, 0, 180, 30], [15, 220, 0, 2, 30]], false, false],
  ['has only stopped before they had gone back for long', [[1, 400, 0, 180, 30], [3, 370, 0, 180, 0], [30, 370, 0, 180, 0]], false, false],
  ['stands at the turn while readings wander around them', [[1, 480, 0, 2, 20], [3, 510, 30, 2, 0]], false, false],
  ['leaves the road by another one', [[1, 520, 30, 50, 30], [4, 550, 62, 50, 30]], true, true],
  ['stands far beside the route', [[1, 400, 200, 0, 0], [3, 400, 200, 0, 0]], true, true],
  ['drives along a street beside it', beside(65, 30, 9), true, true],
  ['has only begun to', beside(65, 30, 6), false, true],
  ['drives so near that turns are still called', beside(50, 30, 20), false, false],
  ['has stopped for fuel there', beside(65, 0, 300), false, true],
  ['drives there to a light and waits', [...beside(65, 30, 9), [60, 500, 65, 0, 0]], true, true],
  ['comes back from there', [...beside(65, 30, 9), ...[10, 11, 12].map((at): Moment => [at, 420, 20, 2, 30])], false, false],
  ['stands far beside it in an app that waits until they drive', [[1, 400, 200, 0, 3], [3, 400, 200, 0, 3]], false, true, 4],
])('who %s', (_, moments, isOff, isPast, leavesFromMph) => {
  // The last check starts out at time 0 and a reading less than 500 ms after it is passed over, so
  // the moments begin at 1 s.
  let leaving = onTheRoute();
  for (const [seconds, north, east, heading, speed] of moments) {
    const { lat, lng } = pointAt(start.lat, start.lng, 0, north);
    const fix = { ...pointAt(lat, lng, 90, east), heading, speed, accuracy: 5 };
    // Where a row gives no leavesFromMph, undefined brings in the default of -1, and no speed is
    // too slow to leave. With 4, a driver at 3 mph and 200 m out counts as 75 m away, which is not
    // yet off the route.
    leaving = leavingBy(leaving, fix, { line, next, isElsewhere: false }, seconds * 1000, leavesFromMph);
  }
  expect([isOffRoute(leaving), leaving.isPast]).toEqual([isOff, isPast]);
});
