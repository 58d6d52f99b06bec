import { expect, test } from 'vitest';
import { fairQueue } from './turns.ts';

test('who waits for many things lets those go first who wait for few, and nobody is forgotten', () => {
  const queue = fairQueue<{ phone: string; what: number }>();
  for (const [what, phone] of ['greedy', 'greedy', 'greedy', 'a', 'b', 'b'].entries()) queue.push({ phone, what });
  expect(Array.from({ length: 7 }, () => queue.take()?.what)).toEqual([3, 4, 5, 0, 1, 2, undefined]);
});
