/*
 * Checks names for types from the registry, from the spoken list and from neither of them.
 */
import { expect, test } from 'vitest';
import { hazardName } from './hazard-registry.ts';

test.each([
  ['object', 'Object in Road'],
  ['general_hazard', 'Hazard'],
  ['ice', 'Ice'],
  ['fire_smoke', 'Fire or smoke'],
  ['lane_closure', 'Lane closure'],
])('drivers hear of %s as "%s"', (type, name) => {
  expect(hazardName(type)).toBe(name);
});
