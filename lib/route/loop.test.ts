/*
 * Checks which loop is chosen and how often a way is asked for, with made-up answers in place of a
 * directions service.
 */
import { expect, test } from 'vitest';
import type { AdaptedRoute } from './directions.ts';
import { findLoop } from './loop.ts';
import { routeThrough } from './route-through.ts';

const start = { lat: 42, lng: -71 };

/** A way along the meridian from one latitude to another; `turns` tells where on it one turns round. */
const way = (from: number, to: number, minutes: number, turns: Array<string | undefined> = []): AdaptedRoute => {
  const distance = Math.abs(to - from) * 111_195;
  // The leading undefined gives even a way without turns one step. Three turns make four steps,
  // each a quarter of the distance.
  const steps = [undefined, ...turns].map((modifier) => ({ distance: distance / (turns.length + 1), maneuver: { type: 'turn', modifier } }));
  return {
    distance,
    duration: minutes * 60,
    geometry: { type: 'LineString', coordinates: [[start.lng, from], [start.lng, to]] },
    legs: [{ distance, duration: minutes * 60, summary: '', steps }],
  };
};

test('a loop that takes a little longer is better than one that turns round in dead ends', async () => {
  // The 38 minutes are nearer to the 30 wished for than the 45, so only the two U-turns can count
  // against them.
  const answers = [way(42, 42.1, 45), way(42, 42.1, 38, ['uturn', 'left', 'uturn']), way(42, 42.1, 50)];
  // Each request uses up one answer; a fourth would get undefined.
  const route = await findLoop({ start, bearing: 0, spread: 90, minutes: 30 }, () => Promise.resolve(answers.shift()!));
  expect(route.duration).toBe(45 * 60);
});

test('a way that comes back however early it turns off is asked for once more, not again and again', async () => {
  const asked: number[] = [];
  await routeThrough(start, [{ lat: 42.05, lng: -71 }, start], { viaWithin: 5000 }, ({ lat }, to) => {
    // Told apart by identity: only the very start object gets the way that overshoots to 42.07 and
    // turns round.
    asked.push(lat);
    return Promise.resolve([to === start ? way(lat, 42.07, 10, ['uturn']) : way(lat, to.lat, 5)]);
  });
  // Two stops take two requests, which leaves one for the second try.
  expect(asked).toHaveLength(3);
});
