import type { RouteStep } from '../lib/route/route-step.ts';
import { distanceWords } from '../lib/speech/spoken-distance.ts';
import { FEET_PER_METRE, METRES_PER_MILE, MPH_PER_MPS } from '../lib/units.ts';

const SMALLEST_CHANGE_MPH = 5;
const SAME_PAIR_AFTER_MS = 180_000;
const SAME_RAMP_MS = 30_000;
const HIGHWAY_WORDS = /highway|freeway|interstate|motorway|expressway|turnpike|ramp|merge|exit|i[-\s]?\d/;

/** Whether limits change far apart here, as on a highway or its ramps. */
export function isHighSpeed(mph: number, step: RouteStep | null | undefined): boolean {
  const { type, modifier, instruction } = step?.maneuver ?? {};
  return mph >= 45 || HIGHWAY_WORDS.test([step?.name, step?.ref, type, modifier, instruction].join(' ').toLowerCase());
}

/** How far ahead the limit is looked up, in metres, the farther point first. */
export function samplesFor(mph: number, highSpeed: boolean): number[] {
  if (highSpeed) return mph >= 55 ? [805, 402] : [402, 250];
  return mph >= 35 ? [800, 300] : [300, 150];
}

const LEAST_MPH = 10;
const isWithin = (seconds: number, metres: number, mph: number) => metres < (seconds * Math.max(mph, LEAST_MPH)) / MPH_PER_MPS;

/** The turn's last call comes some seconds later, and this warning takes as long to say. */
const TURN_NEAR_S = 18;
/** Whoever is about to turn hears of nothing else. */
export const isTurnNear = (metres = Infinity, mph: number): boolean => isWithin(TURN_NEAR_S, metres, mph);

const SAID_IN_S = 4;
/** Whether the new limit counts before the driver has heard of it. */
export const isTooLate = (metres: number, mph: number): boolean => isWithin(SAID_IN_S, metres, mph);

export const isChange = (current: number, upcoming: number): boolean => Math.abs(upcoming - current) >= SMALLEST_CHANGE_MPH;

/** As turns are announced, but a quarter mile by its name. */
export function distancePhrase(metres: number): string {
  const quarters = (4 * metres) / METRES_PER_MILE;
  if (metres * FEET_PER_METRE < 250) return 'ahead';
  return Math.abs(quarters - 1) < 1 / 8 ? 'in a quarter mile' : `in ${distanceWords(metres)}`;
}

export interface KnownLimit {
  /** Along the route. */
  metres: number;
  mph: number;
  /** When it was found. */
  at: number;
}

const SAME_STRETCH_M = 250;

/** The limit of a stretch that begins and ends with the same one: nobody needs to ask about the places between. */
export function limitOfStretch(known: KnownLimit[], metres: number): number | null {
  const from = Math.max(...known.filter((limit) => limit.metres <= metres).map((limit) => limit.metres));
  const to = Math.min(...known.filter((limit) => limit.metres >= metres).map((limit) => limit.metres));
  const limitAt = (place: number) => known.find((limit) => limit.metres === place)?.mph;
  return to - from <= SAME_STRETCH_M && limitAt(from) === limitAt(to) ? limitAt(from)! : null;
}

const CLOSE_ENOUGH_M = 20;

/** Where something begins that is there at `to`, by halves: the nearer, the closer. */
export async function findBeginning(from: number, to: number, isThere: (metres: number) => Promise<boolean>): Promise<number> {
  const start = from;
  while (to - from > Math.max(CLOSE_ENOUGH_M, (to - start) / 10)) {
    const middle = (from + to) / 2;
    if (await isThere(middle)) to = middle;
    else from = middle;
  }
  return (from + to) / 2;
}

/**
 * Lets each pair of limits through at most once in three minutes. Of a short ramp it doesn't say the same limit twice,
 * nor the limit that comes after it before the driver has reached the first.
 */
export function pairGuard() {
  const announced = new Map<string, number>();
  let last = { current: 0, upcoming: 0, at: 0 };
  const isDue = (current: number, upcoming: number, now: number): boolean => {
    if (now - (announced.get(`${current}>${upcoming}`) ?? Number.NEGATIVE_INFINITY) < SAME_PAIR_AFTER_MS) return false;
    const isSameRamp = upcoming === last.upcoming || current === last.current;
    return !isSameRamp || now - last.at >= SAME_RAMP_MS;
  };
  const take = (current: number, upcoming: number, now: number): boolean => {
    if (!isDue(current, upcoming, now)) return false;
    last = { current, upcoming, at: now };
    for (const [other, at] of announced) if (now - at > 3 * SAME_PAIR_AFTER_MS) announced.delete(other);
    announced.set(`${current}>${upcoming}`, now);
    return true;
  };
  return { isDue, take };
}
