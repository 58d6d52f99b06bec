/*
 * Checks how miles are read from a row's text and far places from a query; both patterns need
 * whole words, so "300 miles" and "floridas" don't count.
 */
import { expect, test } from 'vitest';
import { namesFarPlace, shownMiles } from './far-rows.ts';

test.each([
  ['Pizza 12 Main St  151 mi ›', 151],
  ['Pizza 1.5\n mi', 1.5],
  ['Pizza, 300 miles of cheese', null],
])('the row "%s" shows %s miles', (text, miles) => {
  expect(shownMiles(text)).toBe(miles);
});

test('a query that names a far place means it', () => {
  expect(['pizza Chicago', 'new york deli', 'pizza', 'floridas'].map(namesFarPlace)).toEqual([true, true, false, false]);
});
