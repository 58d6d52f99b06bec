/*
 * Checks nextDelay and mayLook on the same state, so that each row shows both the wait and whether
 * the detector may look at all.
 */
import { expect, test } from 'vitest';
import { mayLook, nextDelay, type Watching } from './pace.ts';

/**
 * Rows name only what differs from this state, in which the detector may look every 12 seconds.
 */
const cruising: Watching = {
  isHidden: false,
  isWanted: true,
  showsBoxes: false,
  sparesBattery: false,
  isCameraAllowed: true,
  followsRoute: false,
};

test.each<[state: Partial<Watching>, seconds: number, looks: boolean]>([
  [{}, 12, true],
  [{ followsRoute: true }, 8, true],
  [{ showsBoxes: true, followsRoute: true }, 2.5, true],
  [{ isWanted: false, showsBoxes: true }, 2.5, false],
  [{ sparesBattery: true, followsRoute: true }, 15, false],
  [{ sparesBattery: true, showsBoxes: true, isCameraAllowed: false }, 2.5, true],
  [{ isCameraAllowed: false }, 12, false],
  [{ isHidden: true, showsBoxes: true }, 15, false],
])('%o: looks again after %d s: %s', (state, seconds, looks) => {
  const now = { ...cruising, ...state };
  expect([nextDelay(now) / 1000, mayLook(now)]).toEqual([seconds, looks]);
});
