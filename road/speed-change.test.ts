/*
 * Pins down the pure rules behind the spoken warning of a coming limit: where to look ahead, when
 * a turn silences it, how distances are worded, and which pairs may be announced. No clock or
 * network is involved, as times and lookups are passed in as plain values.
 */
import { expect, test } from 'vitest';
import { distancePhrase, findBeginning, isChange, isHighSpeed, isTurnNear, limitOfStretch, pairGuard, samplesFor } from './speed-change.ts';

// At 44 mph the name decides: "I-93" matches the highway words and gives the closer 402 and 250,
// while Main St falls under the rule for 35 mph and more.
test.each([
  [60, 'Main St', [805, 402]],
  [44, 'I-93 North', [402, 250]],
  [44, 'Main St', [800, 300]],
  [25, 'Main St', [300, 150]],
])('at %d mph on %s the limit is looked up at %j m', (mph, name, samples) => {
  const step = { name, maneuver: { modifier: 'slight right' } };
  expect(samplesFor(mph, isHighSpeed(mph, step))).toEqual(samples);
});

// Near means within 18 seconds: about 241 m at 30 mph. Standing still counts as 10 mph, so 30 m is
// near; an unknown distance counts as infinitely far.
test('nothing is said of limits while the last call for a turn is due', () => {
  expect([isTurnNear(200, 30), isTurnNear(300, 30), isTurnNear(30, 0), isTurnNear(undefined, 60)]).toEqual([true, false, true, false]);
});

test('distances are said as a driver would', () => {
  expect([805, 550, 402, 300, 250, 150, 60].map(distancePhrase)).toEqual([
    'in half a mile',
    'in 1800 feet',
    'in a quarter mile',
    'in 1000 feet',
    'in 800 feet',
    'in 500 feet',
    'ahead',
  ]);
});

// Before the first and after the last known place the gap is infinite, hence null. 1150 lies
// between 35 and 45, and 1400 in a gap of 410 m, wider than the 250 allowed.
test('a stretch between two places with the same limit is asked about once', () => {
  const known = [[1000, 35], [1100, 35], [1190, 45], [1600, 45]].map(([metres, mph]) => ({ metres: metres!, mph: mph!, at: 0 }));
  expect([900, 1000, 1050, 1150, 1400, 1700].map((metres) => limitOfStretch(known, metres))).toEqual([null, 35, 35, null, null, null]);
});

test.each([1, 90, 200, 299])('a limit that begins %d m ahead is found there with few questions', async (begins) => {
  const asked: number[] = [];
  // `push` returns the new length, so its comparison always holds and merely records the question.
  // Four halvings shrink 300 m to 18.75, and the middle of that is at most 9.4 m off.
  const found = await findBeginning(1000, 1300, (metres) => Promise.resolve(asked.push(metres) > 0 && metres >= 1000 + begins));
  expect(Math.abs(found - 1000 - begins)).toBeLessThan(15);
  expect(asked.length).toBeLessThan(6);
});

test('a pair of limits is announced once in three minutes, its reverse on its own', () => {
  const { take: may } = pairGuard();
  // Both time limits are exclusive: at exactly 180 seconds the pair is free again. A refused call
  // leaves the guard's state as it was.
  expect([may(45, 30, 0), may(45, 30, 179_999), may(30, 45, 1000), may(45, 30, 180_000)]).toEqual([true, false, true, true]);
  // On a ramp between two roads the limit ahead stays the same while the current one changes.
  expect([may(35, 30, 209_999), may(35, 30, 210_000)]).toEqual([false, true]);
  // On the highway before it the far end of the ramp comes into view.
  expect([may(65, 35, 300_000), may(65, 55, 314_000), may(35, 55, 330_000)]).toEqual([true, false, true]);
  expect([isChange(45, 41), isChange(45, 40)]).toEqual([false, true]);
});
