import { angleBetween, METRES_PER_DEGREE, narrowingAt } from '../geo.ts';
import type { PhoneReading } from '../gps-fix.ts';
import { MPH_PER_MPS } from '../units.ts';
import type { RouteLine } from './route-line.ts';
import { lengthOf, pointAlong } from './route-progress.ts';

/**
 * A driver whom no good reading shows, as a crowd of drivers, any of whom it may be. As time passes each drives on in their own
 * way (`driveOn`). A weak reading says little of the place, but those in the crowd whom it fits count more from then on (`see`),
 * and after some readings only they are left. In go the route's line, the time that has passed and the readings; out come
 * metres along the line that some share of the crowd has not come past (`reachedBy`).
 */
export interface Crowd {
  /** Metres along the route's line; less than 0 for who has yet to come to it. */
  along: Float64Array;
  mps: Float64Array;
  /** How much farther each comes than the phone's speed tells. */
  scale: Float64Array;
  /** How well the readings fit each; 1 in all. */
  weight: Float64Array;
  seed: number;
}

const SIZE = 300;
const SCALE = 0.02;

/** Random numbers that are the same for the same drive. */
function dice(seed: number) {
  let state = seed;
  const next = () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
  /** Mostly between -1 and 1. */
  const around = () => (next() + next() + next() - 1.5) * 2;
  return { next, around, seed: () => state };
}

export function crowdBetween(from: number, to: number, mps: number): Crowd {
  const { around, seed } = dice(1);
  const along = Float64Array.from({ length: SIZE }, (_, i) => from + ((i + 0.5) / SIZE) * (to - from));
  return {
    along,
    mps: along.map(() => Math.max(0, mps * (1 + 0.05 * around()))),
    scale: along.map(() => 1 + SCALE * around()),
    weight: along.map(() => 1 / SIZE),
    seed: seed(),
  };
}

const STANDING_MPS = 0.5;
/** Metres that a driver may come farther each second than their speed tells. */
const UNTOLD_M = 2.5;
/** On average, who stands drives on after so many seconds, and who drives stops once in so many. */
const STANDS_S = 30;
const DRIVES_S = 60;
const SPEEDS_UP_MPS = 1.5;
/** The share by which a driver's speed comes nearer to the usual one each second. */
const SETTLES = 0.08;

/** Some phones fall silent while they stand, so without readings a stop lasts longer. */
const STANDS_SILENTLY_S = 60;

export interface Told {
  /** Metres per second, null where the phone doesn't tell. */
  mps: number | null;
  isSilent: boolean;
}

/** Time passes. Where the phone tells no speed, each drives as others do there, stops, stands, and drives on. */
export function driveOn(crowd: Crowd, line: RouteLine, seconds: number, { mps: told, isSilent }: Told, usual: number): Crowd {
  const standsS = isSilent ? STANDS_SILENTLY_S : STANDS_S;
  const { next, around, seed } = dice(crowd.seed);
  const end = lengthOf(line);
  const speedOf = (mps: number, i: number) => {
    if (told !== null) return told < STANDING_MPS ? 0 : Math.max(0, told * crowd.scale[i]! + UNTOLD_M * around());
    if (mps < STANDING_MPS) return next() < seconds / standsS ? usual * (0.3 + 0.7 * next()) : 0;
    if (next() < seconds / DRIVES_S) return 0;
    return Math.max(STANDING_MPS, mps + SPEEDS_UP_MPS * Math.sqrt(seconds) * around() + (usual - mps) * Math.min(1, SETTLES * seconds));
  };
  const mps = crowd.mps.map(speedOf);
  return { ...crowd, mps, along: crowd.along.map((along, i) => Math.min(end, along + mps[i]! * seconds)), seed: seed() };
}

const CELL_M = 5;
/** Corners are cut, and the phone tells of them late. */
const CORNER_CELLS = 2;
const DRIVING_MPH = 3.4;
/** A phone that is wrong stays wrong for a while, so that each reading alone says little. */
const SAME_PLACE_S = 30;
const SAME_COURSE_S = 5;
const COURSE_DEG = 25;
/** So many deviations off, and so many of the course, a reading can't say more against a place. */
const MOST_OFF = 3;
const MOST_ASTRAY = 6;

/** How badly a reading fits the places of a stretch, one every few metres. */
function misfits(line: RouteLine, first: number, count: number, { lat, lng, accuracy, heading, speed }: PhoneReading, seconds: number): Float64Array {
  const places = Array.from({ length: count }, (_, i) => pointAlong(line, Math.max(0, (first + i) * CELL_M)));
  const metresPerLng = METRES_PER_DEGREE * narrowingAt(lat);
  // Two thirds of all readings are better than their accuracy.
  const deviation = accuracy / 1.5;
  const ofPlace = Math.min(1, seconds / SAME_PLACE_S);
  const ofCourse = heading !== null && (speed ?? 0) >= DRIVING_MPH ? Math.min(1, seconds / SAME_COURSE_S) : 0;
  const astray = places.map((place) => (ofCourse ? angleBetween(heading!, place.heading) : 0));
  return Float64Array.from(places, (place, i) => {
    const off = Math.hypot((place.lat - lat) * METRES_PER_DEGREE, (place.lng - lng) * metresPerLng) / deviation;
    const least = Math.min(...astray.slice(Math.max(0, i - CORNER_CELLS), i + CORNER_CELLS + 1));
    const misplaced = off < MOST_OFF ? off ** 2 / 2 : MOST_OFF * (off - MOST_OFF / 2);
    return ofPlace * misplaced + ofCourse * Math.min(MOST_ASTRAY, (least / COURSE_DEG) ** 2 / 2);
  });
}

/** Weighs the crowd by a reading. The better it fits them, the nearer `misfit` is to 0. */
export function see(crowd: Crowd, line: RouteLine, reading: PhoneReading, seconds: number): { crowd: Crowd; misfit: number } {
  const cells = crowd.along.map((along) => Math.round(along / CELL_M));
  const first = Math.min(...cells) - CORNER_CELLS;
  const misfit = misfits(line, first, Math.max(...cells) + CORNER_CELLS + 1 - first, reading, seconds);
  const least = Math.min(...misfit);
  const weight = crowd.weight.map((weight, i) => weight * Math.exp(least - misfit[cells[i]! - first]!));
  const sum = weight.reduce((sum, one) => sum + one, 0);
  const seen = { ...crowd, weight: weight.map((one) => one / sum) };
  const isThinnedOut = seen.weight.reduce((sum, one) => sum + one ** 2, 0) > 2 / SIZE;
  return { crowd: isThinnedOut ? renewed(seen) : seen, misfit: least - Math.log(sum) };
}

/** Draws the crowd anew: those whom the readings fit take the places of the others. */
function renewed({ along, mps, scale, weight, seed }: Crowd): Crowd {
  const { next, seed: nextSeed } = dice(seed);
  const start = next();
  let i = 0;
  let sum = weight[0]!;
  const chosen = weight.map((_, k) => {
    while (sum < (k + start) / SIZE && i < SIZE - 1) sum += weight[++i]!;
    return i;
  });
  return {
    along: chosen.map((i) => along[i]!),
    mps: chosen.map((i) => mps[i]!),
    scale: chosen.map((i) => scale[i]! + (SCALE / 10) * (next() - 0.5)),
    weight: chosen.map(() => 1 / SIZE),
    seed: nextSeed(),
  };
}

/** The metres along the line that such shares of the crowd have not come past, the smallest share first. */
export function reachedBy({ along, weight }: Crowd, shares: number[]): number[] {
  const order = [...along.keys()].sort((a, b) => along[a]! - along[b]!);
  let k = -1;
  let sum = 0;
  return shares.map((share) => {
    while (sum < share && k < SIZE - 1) sum += weight[order[++k]!]!;
    return along[order[k]!]!;
  });
}

export const mphOfCrowd = ({ mps, weight }: Crowd): number => mps.reduce((sum, one, i) => sum + one * weight[i]!, 0) * MPH_PER_MPS;
