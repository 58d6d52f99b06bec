/*
 * Pins how typed text becomes a category and query words: case, spaces and punctuation are evened
 * out, and a category is set just when the whole query is one of its aliases.
 */
import { expect, test } from 'vitest';
import { readQuery } from './read-query.ts';

test.each([
  [' PIZZA ', 'food', 'restaurants'],
  ['Gas  Station', 'fuel', 'gas stations'],
  ['urgentcare', 'hospital', 'hospitals'],
  ['ER', 'hospital', 'hospitals'],
  ['gasstation', null, 'gasstation'],
  ['Pizza Hut', null, 'pizza hut'],
  ['Trader Joe’s', null, "trader joe's"],
  ['12 Main St., Apt #4', null, '12 main st. apt #4'],
  ['Café Zoë', null, 'café zoë'],
  ['!!!', null, '!!!'],
  ['', null, ''],
])('"%s" asks for the category %s with "%s"', (typed, category, words) => {
  expect(readQuery(typed)).toEqual({ category, words });
});
