/*
 * Feeds readings one after another into a single made-up page, so what driverHeading is expected
 * to say rests on the course that the earlier steps left there.
 */
import { expect, test, vi } from 'vitest';
import type { GpsFix, PhoneReading } from '../lib/gps-fix.ts';
import { madeUp } from '../test/kit/made-up-page.ts';
import { driverHeading, keepCourse } from './driver-heading.ts';

const reading = (speed: number | null, heading: number | null, more: Partial<PhoneReading> = {}): PhoneReading => ({
  lat: 42,
  lng: -71,
  speed,
  heading,
  accuracy: 5,
  ts: 1000,
  ...more,
});

test('who stands at a light goes on as they came, however the phone lies', () => {
  const page = madeUp({ phoneBearing: 10 });
  vi.stubGlobal('window', { KT2: page });
  expect(driverHeading()).toBe(10);
  keepCourse(reading(30, 90), []);
  // None of the three replaces the 90: the first has no heading, and 0 and 1 mph are not above
  // MOVING_MPH, which is 3.
  for (const [speed, heading] of [[0, null], [0, 0], [1, 200]] as const) keepCourse(reading(speed, heading), []);
  expect(driverHeading()).toBe(90);
  // With a weak signal the phone still knows its course, but places are too far off to measure one.
  keepCourse(reading(20, 180, { accuracy: 60 }), []);
  // One second earlier and 0.0004 degrees farther east, some 33 m at this latitude, so the way
  // measured from here to -71 runs west: 270.
  const before = [reading(20, null, { lng: -70.9996, ts: 0 }) as GpsFix];
  keepCourse(reading(null, null, { accuracy: 60 }), before);
  expect(driverHeading()).toBe(180);
  keepCourse(reading(null, null), before);
  expect(driverHeading()).toBeCloseTo(270, 0);
  Object.assign(page, madeUp({ guessedPlace: { heading: 45 } }));
  expect(driverHeading()).toBe(45);
  Object.assign(page, madeUp({ journey: { leaving: { isPast: true } } }));
  expect(driverHeading()).toBeCloseTo(270, 0);
});
