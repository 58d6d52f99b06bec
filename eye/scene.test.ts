/*
 * Checks the spoken scene answer against hand-made detector frames, whose age is set back from a
 * fixed clock.
 */
import { expect, test } from 'vitest';
import { sceneAnswer } from './scene.ts';

test('what stays in view is counted once', () => {
  const now = 1e12;
  const frame = (ago: number, ...names: string[]) => ({ ts: now - ago, predictions: names.map((name) => ({ class: name, score: 0.5 })) });
  const see = (...frames: object[]) => sceneAnswer(frames, now);
  // The fullest frame counts for each class: max(2, 3) cars and max(2, 0) buses, not their sums.
  expect(see(frame(3000, 'car', 'car', 'bus', 'bus'), frame(500, 'car', 'car', 'car', 'person'))).toBe(
    'I can see 3 cars, 2 buses, one person. There are both pedestrians and traffic in view.',
  );
  // At 13,000 ms the frame is past the 12,000 ms window, so none is left.
  expect(see(frame(13_000, 'car'))).toMatch(/^I'm looking/);
  expect(see({ ts: now, predictions: [{ class: 'car', score: 0.44 }] })).toMatch(/^I'm scanning/);
  // The model takes a bus for a train.
  expect(see({ ts: now, predictions: [{ class: 'bus', score: 0.5 }, { class: 'train', score: 0.62 }] })).toBe('I can see one bus. Vehicle traffic is visible.');
});
