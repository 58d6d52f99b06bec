/*
 * Plays short drives through classify, handing each result to the next call, and asks wantsReroute
 * at each step. The start times travel inside the deviation, so the order of the checks in a drive
 * matters.
 */
import { expect, test } from 'vitest';
import type { Deviation, DeviationClass } from '../lib/route/reroute-controller.ts';
import { classify, wantsReroute } from './reroute-classes.ts';

/** Seconds, metres from the line, the class that follows, and whether a new route is wanted. */
type Check = [number, number, DeviationClass, boolean];

/**
 * The times sit on both sides of the limits. Drifting out begins at 1 s: at 1.4 s only 400 ms of
 * the needed 450 have passed, at 1.5 s 500 have. The far jump needs 6000 ms, so 6.9 s is too soon
 * and 7 s is enough.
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
    return [seconds, metres, deviation.status, wantsReroute(deviation, now)];
  });
  // Seconds and metres are carried along unchanged, so a failure shows at which reading it
  // happened.
  expect(seen).toEqual(checks);
});
