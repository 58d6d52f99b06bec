import { type GpsFix, type PhoneReading, SHARP_M, withOwnMotion } from '../lib/gps-fix.ts';
import { isNextPast } from './journey.ts';
import { kt2 } from './kt2.ts';
import { guessedPlace } from './weak-signal.ts';

declare module './kt2.ts' {
  interface KT2 {
    /** Where the driver was heading when they last moved. */
    course?: number;
  }
}

/** Slower, a phone's course turns about. */
const MOVING_MPH = 3;

/** Phones tell no course of who stands, and some none at all: weak places are too far off to measure it by. */
export function keepCourse(reading: PhoneReading, before: readonly GpsFix[]): void {
  const { speed, heading } = reading.accuracy <= SHARP_M ? withOwnMotion(reading, before) : reading;
  if (heading !== null && (speed ?? Infinity) > MOVING_MPH) kt2().course = heading;
}

/**
 * Which way the driver goes, or will when the light turns green. The phone's compass only tells how the phone lies in the
 * car, so it counts for who hasn't moved yet. With a weak signal the route knows best, as long as they are on it.
 */
export function driverHeading(): number | undefined {
  const guess = guessedPlace();
  const { course, phoneBearing } = kt2();
  return guess && !isNextPast() ? guess.heading : (course ?? phoneBearing);
}
