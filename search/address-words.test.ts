/*
 * Checks how typed queries are spelt out, how far around they are searched and which count as
 * exact addresses, in an invented region.
 */
import { expect, test, vi } from 'vitest';
import { isExactAddress, spellOut, typedRadius } from './address-words.ts';

// Vitest lifts this above the imports, so the word lists, which are built on loading, already hold
// these states and towns.
vi.mock('./home-region.ts', () => ({
  homeRegion: {
    states: [{ name: 'Northland', short: 'NL' }],
    neighbourStates: [{ name: 'Eastland', short: 'EL' }],
    towns: ['Hartwell'],
    brands: [],
    unwantedRecents: [],
  },
}));

test.each([
  ['12 main st', '12 main Street'],
  ['main st.', 'main Street.'],
  ['5 oak dr nl', '5 oak Drive Northland'],
  ['stone arch', 'stone arch'],
  ['köln', 'köln'],
  ['st. louis', 'st. louis'],
])('"%s" is spelt out as "%s"', (query, full) => {
  expect(spellOut(query)).toBe(full);
});

// "ab" is too short to pass for a name, which takes three characters, so only the business mode
// widens its search.
test.each([
  ['12 anything', 'all', 160_000],
  ['hartwell mall', 'all', 160_000],
  ['pizza hut', 'all', 120_000],
  ['köln', 'all', 120_000],
  ['ab', 'all', 50_000],
  ['ab', 'business', 120_000],
])('"%s" under %s looks %d m around', (query, mode, radius) => {
  expect(typedRadius(query, mode)).toBe(radius);
});

// Neither a street without a number nor a number without a street or state is enough.
test.each([
  ['12 Main St', true],
  ['12 Oak, EL', true],
  ['Main St', false],
  ['12 Oak', false],
])('"%s" is an exact address: %s', (query, isExact) => {
  expect(isExactAddress(query)).toBe(isExact);
});
