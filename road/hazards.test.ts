/*
 * Checks at which distance and speed a hazard takes over guidance, and sets out lists from which
 * one hazard at a time is to be told.
 */
import { expect, test } from 'vitest';
import { pointAt } from '../lib/geo.ts';
import { overrideFor } from './hazard-override.ts';
import { nextHazard, percentOf } from './hazards-ahead.ts';

// At 31 mph the radius is 500 m and takes in 260 m; at 30 mph it is 250 m and doesn't.
// Construction isn't urgent, even at 10 m.
test.each([
  ['accident', 700, 56, true],
  ['accident', 700, 55, false],
  ['police', 260, 31, true],
  ['police', 260, 30, false],
  ['object in road', 100, 20, true],
  ['object_in_road', 100, 20, false],
  ['construction', 10, 60, false],
])('%s %d m away at %d mph takes over guidance: %s', (type, metres, mph, urgent) => {
  // Behind the driver or ahead, it makes no difference.
  const at = pointAt(42, -71, 180, metres);
  const override = overrideFor({ type, ...at }, 42, -71, mph);
  expect(override?.label).toBe(urgent ? `Hazard ahead: ${type}` : undefined);
});

const hazard = (hazardId: string, _distM: number, headingDeg?: number | null) => ({ hazardId, _distM, headingDeg });

test('one hazard at a time: unspoken, near, and reported on the way ahead', () => {
  // 901 m is one more than the reach of 900 m, and 81 and 80 degrees lie 71 and 70 from the
  // heading of 10.
  const list = [hazard('far', 901), hazard('oncoming', 100, 81), hazard('said', 50), hazard('next', 900, 80), hazard('later', 10, null)];
  expect(nextHazard(list, 10, new Set(['said']))?.hazardId).toBe('next');
  // From 350 to 20 degrees is a turn of 30, though plain subtraction gives 330.
  expect(nextHazard([hazard('across north', 10, 20)], 350, new Set())?.hazardId).toBe('across north');
  expect(nextHazard([{ _distM: 5 }], 0, new Set())).toBeUndefined();
});

test('confidence comes as a fraction or a percentage', () => {
  expect([0.9, 90, undefined, null].map(percentOf)).toEqual([90, 90, 70, 0]);
});
