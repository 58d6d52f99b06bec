/*
 * Follows device readings through the making of a fix: conversion, the accuracy limit, speed and
 * course derived from earlier places, and the choice between a good old place and a weak new one.
 */
import { expect, test } from 'vitest';
import { pointAt } from './geo.ts';
import { type GpsFix, isAccurateEnough, surestPlace, toGpsFix, withMotion } from './gps-fix.ts';

const at = { latitude: 42, longitude: -71 };

// `Number(null)` is 0 but `Number(undefined)` is not-a-number, so a null heading and a missing one
// differ.
test.each([
  ['no speed', { speed: null }, { speed: 0 }],
  ['2.5 m/s', { speed: 2.5 }, { speed: 6 }],
  ['a null heading counts as north', { heading: null }, { heading: 0 }],
  ['no heading at all', {}, { heading: Number.NaN }],
  ['no accuracy', { accuracy: 0 }, { accuracy: 999 }],
])('a reading with %s', (_, reading, expected) => {
  expect(toGpsFix({ ...at, ...reading }, 7)).toMatchObject({ lat: 42, lng: -71, ts: 7, ...expected });
});

// The limit depends on the rounded speed: 2.2 m/s becomes 5 mph, which isn't above 5, so 30 m
// applies; 2.5 m/s becomes 6 and allows 50 m.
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

/** Readings 0.97 s apart, so many metres from one to the next. */
function drive(steps: number[], told: { speed?: number | null; heading?: number | null }): GpsFix {
  const fixes: GpsFix[] = [];
  let metres = 0;
  steps.forEach((step, i) => {
    metres += step;
    const { lat, lng } = pointAt(42, -71, 90, metres);
    const reading = { latitude: lat, longitude: lng, accuracy: 5, ...told };
    // Earlier fixes go in oldest first, and the first one within 3.5 s is the base. At 0.97 s
    // apart that is at most three readings back.
    fixes.push(withMotion(toGpsFix(reading, i * 970), reading, fixes.slice(-5)));
  });
  return fixes.at(-1)!;
}

// With steady steps of 13 m the base is 39 m and 2.91 s away: 13.4 m/s, or 30 mph. Jitter stays
// under 3 m and counts as standing, while 900 m in 0.97 s is beyond 70 m/s and tells nothing.
test.each<[string, steps: number[], told: Parameters<typeof drive>[1], speed: number, heading: number]>([
  ['nothing told, 13 m a second', [0, 13, 13, 13, 13], { speed: null, heading: null }, 30, 90],
  ['the second reading', [0, 13], { speed: null, heading: null }, 30, 90],
  ['standing with jitter', [0, 1, -1, 1, -1], { speed: null, heading: null }, 0, 0],
  ['stopped just now', [0, 13, 13, 13, 0, 0, 0, 0, 0], { speed: null, heading: null }, 0, 0],
  ['a leap to a better position', [0, 900], { speed: null, heading: null }, 0, 0],
  ['only the course is missing', [0, 13, 13], { speed: 10, heading: null }, 22, 90],
  ['all told', [0, 13, 13], { speed: 10, heading: 200 }, 22, 200],
])('speed and course from the last places: %s', (_, steps, told, speed, heading) => {
  const fix = drive(steps, told);
  expect(fix.speed).toBe(speed);
  expect(Math.round(fix.heading)).toBe(heading);
});

test('the driver counts as being at the last good place until a weak reading shows that they have left it', () => {
  const fix = { lat: 42, lng: -71 };
  const reading = (metres: number) => ({ ...pointAt(42, -71, 90, metres), accuracy: 60 });
  // 50 m is within the reading's own 60 m of doubt, so the old place stands; 5000 m is not.
  expect(surestPlace(fix, reading(50))).toBe(fix);
  const far = reading(5000);
  expect(surestPlace(fix, far)).toBe(far);
  expect(surestPlace(undefined, far)).toBe(far);
  expect(surestPlace(fix, undefined)).toBe(fix);
});
