/*
 * Pins the hours where automatic night begins and ends; a chosen mode ignores the clock.
 */
import { expect, test } from 'vitest';
import { isNight } from './night.ts';

test.each([
  ['auto', 18, false],
  ['auto', 19, true],
  ['auto', 5, true],
  ['auto', 6, false],
  ['day', 23, false],
  ['night', 12, true],
])('%s at %i:59 is night: %s', (mode, hour, expected) => {
  expect(isNight(mode, hour)).toBe(expected);
});
