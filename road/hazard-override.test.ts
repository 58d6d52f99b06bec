import { expect, test } from 'vitest';
import { pointAt } from '../lib/geo.ts';
import { overrideFor } from './hazard-override.ts';

test.each([
  ['accident', 700, 56, true],
  ['accident', 700, 55, false],
  ['police', 260, 31, true],
  ['police', 260, 30, false],
  ['object in road', 100, 20, true],
  ['object_in_road', 100, 20, false],
  ['construction', 10, 60, false],
])('%s %d m away at %d mph takes over guidance: %s', (type, metres, mph, urgent) => {
  const at = pointAt(42, -71, 0, metres);
  const override = overrideFor({ type, ...at }, 42, -71, mph);
  expect(override?.label).toBe(urgent ? `Hazard ahead: ${type}` : undefined);
});
