import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { takingTurns } from './turns.ts';

test('hundreds of requests from one network hold up nobody else, and all of them get their turn', async () => {
  const inTurn = takingTurns();
  const done: string[] = [];
  for (let i = 0; i < 200; i++) inTurn('crowd', () => done.push('crowd'));
  for (const step of ['page', 'script']) inTurn('driver', () => done.push(step));
  await expect.poll(() => done.length).toBe(202);
  expect(done.slice(0, 4)).toEqual(['crowd', 'page', 'crowd', 'script']);
  // Also after everybody was through.
  inTurn('driver', () => inTurn('driver', () => done.push('later')));
  for (let i = 0; i < 4; i++) await setImmediate();
  expect(done.at(-1)).toBe('later');
});
