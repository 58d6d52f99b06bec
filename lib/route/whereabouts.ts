import type { PhoneReading } from '../gps-fix.ts';
import { MPH_PER_MPS } from '../units.ts';
import { type Crowd, crowdBetween, driveOn, mphOfCrowd, reachedBy, see } from './crowd.ts';
import type { RouteLine } from './route-line.ts';
import { placeOn } from './route-place.ts';

/** Where on a route's line a driver is while the signal is weak, in metres along it. */
export interface Whereabouts {
  from: number;
  /** Nine times out of ten the driver has come so far. */
  reached: number;
  likeliest: number;
  to: number;
  mph: number;
  /** The readings fit no place that the driver can have come to. */
  isAstray: boolean;
  at: number;
  /** When the last reading came. */
  seenAt: number;
  /** Metres along the line at which a reading last showed the driver; beyond that everything is guessed. */
  seenAlong: number;
  crowd: Crowd;
  /** How badly the last readings fitted. */
  misfit: number;
}

/** `from` and `to` leave out one in twenty, on either side. */
const SHARES = [0.05, 0.1, 0.5, 0.95];

export function around(along: number, metres: number, mph: number, at: number): Whereabouts {
  const crowd = crowdBetween(along - metres, along + metres, mph / MPH_PER_MPS);
  const [from, to] = [along - metres, along + metres];
  return { from, reached: from, likeliest: along, to, mph, isAstray: false, at, seenAt: at, seenAlong: along, crowd, misfit: 0 };
}

/** A reading that fits no worse than this says nothing against the driver's being on the route. */
const USUAL = 0.25;
/** So much misfit in all, and the driver has left it. */
const ASTRAY = 5;
/** Misfit adds up to no more, so that who comes back to the route is soon believed. */
const MOST_MISFIT = 7;

const STEP_S = 2;
const MOST_STEPS = 60;

/** Where the driver is after some time, and after another reading if there is one. `usualMps` is the speed at which people drive there. */
export function whereaboutsAfter(line: RouteLine, before: Whereabouts, reading: PhoneReading | null, usualMps: number, now: number): Whereabouts {
  const seconds = (now - before.at) / 1000;
  const steps = Math.min(MOST_STEPS, Math.ceil(seconds / STEP_S));
  const told = { mps: reading?.speed == null ? null : reading.speed / MPH_PER_MPS, isSilent: !reading };
  let { crowd, misfit } = before;
  for (let i = 0; i < steps; i += 1) crowd = driveOn(crowd, line, seconds / steps, told, usualMps);
  if (reading) {
    const seen = see(crowd, line, reading, Math.max(1, seconds));
    crowd = seen.crowd;
    misfit = Math.min(MOST_MISFIT, Math.max(0, misfit + seen.misfit - USUAL));
  }
  const [from, reached, likeliest, to] = reachedBy(crowd, SHARES) as [number, number, number, number];
  const isAstray = misfit > ASTRAY;
  const elsewhere = isAstray && reading && placeElsewhere(line, reading, from, to);
  if (elsewhere) return around(elsewhere, 2 * reading.accuracy, reading.speed ?? usualMps * MPH_PER_MPS, now);
  const seen = reading ? { seenAt: now, seenAlong: misfit ? before.seenAlong : likeliest } : { seenAt: before.seenAt, seenAlong: before.seenAlong };
  return { from, reached, likeliest, to, mph: reading?.speed ?? mphOfCrowd(crowd), isAstray, at: now, ...seen, crowd, misfit };
}

/** Another part of the line, to which the driver has found a shorter way. */
function placeElsewhere(line: RouteLine, reading: PhoneReading, from: number, to: number): number | null {
  const place = placeOn(line, reading, reading.heading, null);
  const isNear = !place || (place.along > from - reading.accuracy && place.along < to + reading.accuracy);
  return isNear || place.offLine > reading.accuracy || place.astray > SAME_WAY_DEG ? null : place.along;
}

const SAME_WAY_DEG = 45;
