/*
 * Checks the value and the rounded percentage of every achievement, one row for each id.
 */
import { expect, test } from 'vitest';
import { ACHIEVEMENTS, type DriverStats, progressOf } from './achievements.ts';

// 9.96 hours of 10 are 99.6%, rounded to 100, while the value stays 9.96.
test.each<[id: string, stats: DriverStats, value: number, percent: number]>([
  ['first_trip', {}, 0, 0],
  ['road_warrior', { milesDriven: 12.5 }, 12.5, 13],
  ['speed_demon', { totalTrips: 9 }, 9, 90],
  ['night_owl', { totalHours: 9.96 }, 9.96, 100],
  ['explorer', { hazardReports: 7 }, 7, 100],
  ['korvel_elite', { hazardReports: 7 }, 7, 70],
])('%s with %o', (id, stats, value, percent) => {
  expect(progressOf(ACHIEVEMENTS.find((one) => one.id === id)!, stats)).toEqual({ value, percent });
});
