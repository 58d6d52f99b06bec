import { expect, test } from 'vitest';
import { namedSo } from './destination-search.ts';

const places = ['Harsdorfer Straße, Waldau', 'Harsdorf, Kulmbach', 'Café Allee, Harsdorf'].map((name) => ({ name }));

test.each([
  ['Harsdorf', ['Harsdorf, Kulmbach']],
  ['harsdorfer strasse', ['Harsdorfer Straße, Waldau']],
  ['allee cafe', ['Café Allee, Harsdorf']],
  ['gas station', places.map(({ name }) => name)],
])('"%s" means the places that are called so, or all where none is', (query, expected) => {
  expect(namedSo(places, query).map(({ name }) => name)).toEqual(expected);
});
