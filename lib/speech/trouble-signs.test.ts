/*
 * Shows that rows looks up each braced kind while a row is built, before anything is heard.
 */
import { expect, test } from 'vitest';
import { rows, signsIn } from './trouble-signs.ts';

test('a misspelt kind is refused, and not taken for a word that nobody says', () => {
  expect(signsIn('he has a gun').has(rows('{attacker} {weapon}'))).toBe(true);
  expect(() => rows('{atacker} {weapon}')).toThrow('{atacker}');
});
