/*
 * Checks through `tileOf` that drawing leaves the calling thread mostly idle, and that tiles still
 * come after a drawing thread has died.
 */
import { performance } from 'node:perf_hooks';
import { expect, test, vi } from 'vitest';
import type { Tile } from '../../streets.ts';
import { tileOf } from './threads.ts';

/**
 * Each `x` is another tile, so the cache of packed tiles can't answer for the hundred.
 */
const ask = (x: number, isWanted = true) =>
  tileOf({ zoom: 16, x: 19_800 + x, y: 24_241 }, { network: `home ${x}`, phone: '', isWanted: () => isWanted });

test('while tiles are drawn, this thread is free for everybody else; whoever left gets none', async () => {
  // Waits until the thread has started, which keeps that out of the measurement.
  await ask(0);
  const before = performance.eventLoopUtilization();
  const tiles = await Promise.all(Array.from({ length: 100 }, (_, i) => ask(i + 1)));
  expect(performance.eventLoopUtilization(before).utilization).toBeLessThan(0.5);
  expect(Math.min(...tiles.map((tile) => tile!.length))).toBeGreaterThan(200);
  expect(await ask(0, false)).toBeNull();
});

test('a thread that dies costs no more than the tiles that it had', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  // A bigint survives the message to the thread, but `boundsOf` divides it by a number, which
  // throws there.
  const deadly = { zoom: 16, x: 1n, y: 1 } as unknown as Tile;
  await expect(tileOf(deadly, { network: 'hostile', phone: '', isWanted: () => true })).rejects.toMatchObject({ status: 503 });
  expect((await ask(0))!.length).toBeGreaterThan(200);
  expect(log).toHaveBeenCalled();
});
