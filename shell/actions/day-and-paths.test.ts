/*
 * Checks at which hours night begins and ends, and which map layers are hidden for each way to
 * travel.
 */
import { expect, test } from 'vitest';
import { isNight } from './night-mode.ts';
import { isPathHidden } from './path-layers.ts';

test.each([
  ['auto', 18, false],
  ['auto', 19, true],
  ['auto', 5, true],
  ['auto', 6, false],
  ['day', 23, false],
  ['night', 12, true],
])('%s at %i:59 is night: %s', (mode, hour, expected) => {
  // Only the hour is passed; the 59 in the title shows that 18:59 is still day and 5:59 still
  // night.
  expect(isNight(mode, hour)).toBe(expected);
});

test.each([
  ['car', 'road-cycleway', '', true],
  ['car', 'road', 'pedestrian_area', true],
  ['car', 'road-motorway', '', false],
  ['bike', 'road-Motorway', '', true],
  ['bike', 'motorway-label', 'motorway', false],
  ['bike', 'motorway-link', '', false],
  ['walk', 'road-steps', '', false],
  ['boat', 'road-steps', '', null],
])('somebody by %s: %s of "%s" is hidden: %s', (mode, id, source, expected) => {
  expect(isPathHidden(mode, id, source)).toBe(expected);
});
