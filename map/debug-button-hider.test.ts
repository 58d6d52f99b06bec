/*
 * Checks the two ways of telling a debug button, by look and by marks, without a page.
 */
import { expect, test } from 'vitest';
import { isMarkedForDebugging, looksLikeDebugButton } from './debug-button-hider.ts';

const round = {
  position: 'fixed',
  width: 48,
  height: 48,
  cornerPx: 24,
  background: 'rgb(20, 20, 20)',
  color: 'rgb(255, 255, 255)',
};

// Each row changes the round button just enough to cross one limit: 111 px is over the 110
// allowed, a 19 px corner is under the 20 needed. The last green fails because its red part isn't
// 0.
test.each([
  ['a small round floating button', {}, true],
  ['one in the flow of the page', { position: 'static' }, false],
  ['a large panel', { width: 111 }, false],
  ['square and plain', { cornerPx: 19 }, false],
  ['square with a green ground', { cornerPx: 0, background: 'rgb(0, 255, 0)' }, true],
  ['square with green text', { cornerPx: 0, color: 'rgba(0, 255, 0, 0.8)' }, true],
  ['square with another green', { cornerPx: 0, color: 'rgb(10, 255, 0)' }, false],
])('by its look: %s', (_, look, expected) => {
  expect(looksLikeDebugButton({ ...round, ...look })).toBe(expected);
});

test('by its marks, in any letter case', () => {
  expect(['id=kt-Debug-1', 'class=devtools', 'data-x=diagnostic', 'class=side'].map(isMarkedForDebugging)).toEqual([
    true,
    true,
    true,
    false,
  ]);
});
