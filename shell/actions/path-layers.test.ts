/*
 * Checks that cars lose cycle and foot paths, bikes lose motorways but not their labels and links,
 * walkers lose nothing, and an unknown way to travel gives null.
 */
import { expect, test } from 'vitest';
import { isPathHidden } from './path-layers.ts';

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
