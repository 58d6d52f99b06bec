/*
 * Checks that missing stats show a dash, a known zero shows 0, and thousands get a comma.
 */
import { expect, test } from 'vitest';
import { shownStats } from './profile-figures.ts';

const NONE = { milesDriven: 0, trips: 0, hours: 0, rating: null };

test.each([
  ['without a connection', undefined, '—'],
  ['of a new driver', { milesDriven: 0 }, '0'],
  ['of an old hand', { milesDriven: 1234 }, '1,234'],
])('the miles %s', (_, given, miles) => {
  expect(shownStats(NONE, given)).toMatchObject({ miles });
});
