/*
 * Checks how waiting changes are re-timed after a send and dropped once they have arrived.
 */
import { expect, test } from 'vitest';
import { afterSent, type Change, withoutArrived } from './outbox.ts';

const change = (at: number, of = 'home'): Change => ({ kind: 'profile place', of, at });

test('a correction counts as later than what took its time on the way, and has arrived though it was on its way itself', () => {
  const correction = change(20);
  const moved = afterSent([correction, change(5, 'gym')], [change(10), change(10, 'gym')], 100);
  expect(moved.map(({ at }) => at)).toEqual([112, 5]);
  // The home change, now at 112, is still matched by its earlier self at 20.
  expect(withoutArrived(moved, [correction])).toEqual([change(5, 'gym')]);
});
