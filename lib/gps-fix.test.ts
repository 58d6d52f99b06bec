import { expect, test } from 'vitest';
import { isAccurateEnough, toGpsFix } from './gps-fix.ts';

const at = { latitude: 42, longitude: -71 };

test.each([
  ['no speed', { speed: null }, { speed: 0 }],
  ['2.5 m/s', { speed: 2.5 }, { speed: 6 }],
  ['a null heading counts as north', { heading: null }, { heading: 0 }],
  ['no heading at all', {}, { heading: Number.NaN }],
  ['no accuracy', { accuracy: 0 }, { accuracy: 999 }],
])('a reading with %s', (_, reading, expected) => {
  expect(toGpsFix({ ...at, ...reading }, 7)).toMatchObject({ lat: 42, lng: -71, ts: 7, ...expected });
});

test.each([
  [30, 2.2, true],
  [31, 2.2, false],
  [50, 2.5, true],
  [51, 2.5, false],
])('once a position is known, %d m at %d m/s is accepted: %s', (accuracy, speed, accepted) => {
  const fix = toGpsFix({ ...at, accuracy, speed }, 0);
  expect(isAccurateEnough(fix, true)).toBe(accepted);
  expect(isAccurateEnough(fix, false)).toBe(true);
});
