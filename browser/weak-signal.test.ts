/*
 * Runs the silence check on fake time, looking once a second as its callers must.
 */
import { expect, test, vi } from 'vitest';
import { madeUp } from '../test/kit/made-up-page.ts';
import { isSilent } from './weak-signal.ts';

test('a phone counts as silent in a tunnel at once, and out of a pocket only once it had time to tell its place', () => {
  vi.useFakeTimers({ now: 1e12 });
  vi.stubGlobal('window', { KT2: madeUp({ newestReading: { ts: 1e12 } }) });
  const afterEachSecond = (count: number) =>
    Array.from({ length: count }, () => {
      vi.advanceTimersByTime(1000);
      return isSilent();
    });
  expect(afterEachSecond(3)).toEqual([false, true, true]);
  // The gap of minutes counts as sleep: the first look starts ten seconds of grace, so only the
  // eleventh says silent.
  vi.setSystemTime(1e12 + 300_000);
  expect(afterEachSecond(12)).toEqual([...Array<boolean>(10).fill(false), true, true]);
});
