/*
 * Drives countDistance along a line due north, handing each returned state to the next call, and
 * checks the running total of metres and the moving time.
 */
import { expect, test } from 'vitest';
import { pointAt } from '../lib/geo.ts';
import { countDistance, type Counting } from './distance-counter.ts';

const here = { lat: 42, lng: -71 };

test('distance counts while driving, not for jumps, stops or jitter', () => {
  let counting: Counting = { anchor: null, lastMovingAt: null };
  let metres = 0;
  let movingMs = 0;
  const move = (north: number, speedMph: number, ts: number) => {
    const counted = countDistance(counting, { ...pointAt(here.lat, here.lng, 0, north), speedMph, ts });
    counting = counted.next;
    metres += counted.metres;
    movingMs += counted.movingMs;
    return Math.round(metres);
  };
  expect(move(0, 30, 0)).toBe(0);
  expect(move(2, 30, 1500)).toBe(0);
  // Measured from 0, where the 2 m step had left the anchor: 20 m in 3 s is about 15 mph.
  expect(move(20, 30, 3000)).toBe(20);
  // A jump of 150 m in 1.5 s isn't counted and leaves the anchor; one of 500 m moves it.
  expect(move(170, 30, 4500)).toBe(20);
  expect(move(520, 30, 6000)).toBe(20);
  // Counted from 520 m, where the long jump had put the anchor.
  expect(move(540, 30, 7500)).toBe(40);
  expect(move(550, 0, 9000)).toBe(40);
  expect(movingMs).toBe(7500);
});
