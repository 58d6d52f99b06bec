/*
 * Checks which emergency number a position gives, with cities on both sides of the rule.
 */
import { expect, test } from 'vitest';
import { emergencyNumberAt } from './emergency-number.ts';

// Nuuk lies in the Americas' box too, but Greenland's overrules it; Iqaluit is west of that one.
test.for([
  ['New York', 40.71, -74.01, '911'],
  ['Honolulu', 21.31, -157.86, '911'],
  ['Buenos Aires', -34.6, -58.38, '911'],
  ['Manila', 14.6, 120.98, '911'],
  ['London', 51.51, -0.13, '112'],
  ['Sydney', -33.87, 151.21, '112'],
  ['Nuuk', 64.18, -51.72, '112'],
  ['Reykjavik', 64.15, -21.94, '112'],
  ['Iqaluit', 63.75, -68.52, '911'],
] as const)('%s calls for help with the number that works there', ([, lat, lng, number]) => {
  expect(emergencyNumberAt({ lat, lng })).toBe(number);
});

test('911 is dialled until the place is known', () => expect(emergencyNumberAt(null)).toBe('911'));
