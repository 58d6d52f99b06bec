/*
 * Pins how spoken words become a hazard type, and how names that aren't listed still get an entry.
 */
import { expect, test } from 'vitest';
import { classifyHazardText, hazardGetEntry, hazardMatchAlias } from './hazard-types.ts';

// Spoken patterns want whole words, the aliases tried after them also match inside words, and what
// neither knows becomes 'hazard'.
test.each([
  ['a cop is hiding behind the crash', 'police'],
  ['they are excavating the road', 'construction'],
  ['somebody with a flat tire', 'object'],
  ['a car on the shoulder', 'disabled'],
  ['pile-up in the right lane', 'accident'],
  ['there are flames', 'fire'],
  ['the whole thing', 'pothole'],
  ['standing water', 'flood'],
  ['no idea', 'hazard'],
  [undefined, 'hazard'],
])('%j is %s', (text, type) => {
  expect(classifyHazardText(text)).toBe(type);
});

test('a hazard has one entry under all its names, and one that nobody listed still a name and a sign', () => {
  // toBe compares identity, so both names must lead to one registry object.
  expect(hazardGetEntry('flood')).toBe(hazardGetEntry('flooding'));
  expect(hazardGetEntry('comet')).toMatchObject({ label: 'comet', aheadLabel: 'comet Ahead', emoji: '⚠️' });
  expect(hazardMatchAlias('xyz')).toBeNull();
});
