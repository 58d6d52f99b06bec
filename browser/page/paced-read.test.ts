/*
 * Gives positions to a paced reader on a fake clock, with reads that end or fail only when told
 * to.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pacedRead } from './paced-read.ts';

const HERE = { lat: 42.36, lng: -71.06 };
/** About 22 m north. */
const ON = { lat: 42.3602, lng: -71.06 };

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('one read at a time, the next after its time or its distance, also after a failure', async () => {
  const reads: Array<{ end(): void; fail(): void }> = [];
  const read = pacedRead({ everyMs: 3000, orAfterM: 18 }, 'failed', () => new Promise((end, fail) => reads.push({ end, fail })));
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const first = read(HERE);
  await vi.advanceTimersByTimeAsync(5000);
  // Five seconds and 22 m would both make this one due; only the read still under way turns it
  // down.
  void read(ON);
  expect(reads).toHaveLength(1);

  reads[0]!.fail();
  await first;
  expect(warn).toHaveBeenCalledOnce();
  const second = read(HERE);
  await vi.advanceTimersByTimeAsync(0);
  expect(reads).toHaveLength(2);
  reads[1]!.end();
  await second;

  // The last look was at 5000 ms. After 2900 ms more, HERE is too soon and 0 m away, while ON is
  // past the 18 m and needn't wait for the 3000 ms.
  await vi.advanceTimersByTimeAsync(2900);
  void read(HERE);
  await vi.advanceTimersByTimeAsync(0);
  expect(reads).toHaveLength(2);
  void read(ON);
  await vi.advanceTimersByTimeAsync(0);
  expect(reads).toHaveLength(3);
});
