/*
 * Checks how typed words become a kind of place and a test for names.
 */
import { expect, test } from 'vitest';
import { quickest } from '../../test/kit/quickest.ts';
import { kindDescribed, kindMeant } from './place-kinds.ts';

test('a word that every object has is no kind of place', () => {
  expect(kindMeant('constructor')).toBeNull();
});

test('other words beside a kind are looked for one behind the other, at once', () => {
  const isFound = (words: string, name: string) => kindDescribed(words)?.fits?.test(name);
  expect([isFound('thai garden restaurant', 'Old Thai Tea Garden'), isFound('garden thai restaurant', 'Old Thai Tea Garden')]).toEqual([true, false]);
  // The second "ban" is sought from index 3 of "banana", where only "ana" is left.
  expect([isFound('ban ban restaurant', 'Banana'), isFound('la la restaurant', 'Lava')]).toEqual([false, false]);
  // Nine finds and one miss end it; a backtracking pattern would try countless splits.
  expect(quickest(() => isFound(`${'e '.repeat(9)}zq restaurant`, 'e'.repeat(60)), 500)).toBeLessThan(500);
});
