/*
 * Checks which found places a typed name keeps, judged by the words before the first comma.
 */
import { expect, test } from 'vitest';
import { namedSo } from './destination-search.ts';

const places = [
  { name: 'Harsdorfer Straße, Waldau', type: 'street' },
  { name: 'TSV Harsdorf, Harsdorf', type: 'sports_centre' },
  { name: 'Harsdorf, Kulmbach', type: 'village' },
  { name: 'Café Allee, Harsdorf', type: 'cafe' },
];

// A bare "Harsdorf" also fits the sports club, but a town with no further words goes first. Word
// order, case and accents don't matter.
test.each([
  ['Harsdorf', ['Harsdorf, Kulmbach']],
  ['tsv harsdorf', ['TSV Harsdorf, Harsdorf']],
  ['harsdorfer strasse', ['Harsdorfer Straße, Waldau']],
  ['allee cafe', ['Café Allee, Harsdorf']],
  ['gas station', places.map(({ name }) => name)],
])('"%s" means the places that are called so, or all where none is', (query, expected) => {
  expect(namedSo(places, query).map(({ name }) => name)).toEqual(expected);
});
