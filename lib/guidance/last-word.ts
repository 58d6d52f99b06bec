import { isRoundaboutExit, isStraightOn, maneuverType, type RouteStep } from '../route/route-step.ts';
import { NOW_M } from './phase-wording.ts';

/*
 * People who heard of a turn some time ago miss the corner, so there they get a last word. It says "now": much earlier it would
 * lead into the street before.
 */

/** A maneuver ahead, and how fast the driver comes to it. */
export interface Approach {
  metres: number;
  /** Metres per second. */
  mps: number;
}

/** What has last been said of it: when, and how far before it. */
export interface Heard {
  metres: number;
  seconds: number;
  at: number;
}

export const heardAt = ({ metres, mps }: Approach, at: number): Heard => ({ metres, seconds: metres / mps, at });

const JUST_HEARD_MS = 25_000;
/** What is said so soon afterwards says nothing new, unless the maneuver is due. */
export const isJustHeard = ({ at }: Heard, now: number): boolean => Math.abs(now - at) < JUST_HEARD_MS;

/** The road itself leads there, so it is enough to hear of it once. */
export const isPlain = (step: RouteStep): boolean => isRoundaboutExit(step) || isStraightOn(step) || maneuverType(step) === 'merge';

const LAST_WORD_S = 3.5;
const LAST_WORD_M = 30;
const TOO_LATE_S = 1.5;
const TOO_LATE_M = 12;
const HEARD_NEAR_S = 6.5;
/** A call takes so long to be heard out. */
const HEARD_OUT_MS = 4000;

/** Closer to the corner nobody can act on a word any more. */
export const isTooLate = ({ metres, mps }: Approach): boolean => metres < Math.max(TOO_LATE_M, TOO_LATE_S * mps);

/** Whoever has heard of the maneuver so shortly before it needs no last word. */
export const isHeardNear = ({ metres, seconds }: Heard): boolean => metres <= NOW_M || seconds <= HEARD_NEAR_S;

export function isTimeForLastWord(step: RouteStep, approach: Approach, heard: Heard, now: number): boolean {
  if (isPlain(step) || maneuverType(step) === 'arrive') return false;
  const isNear = approach.metres <= Math.max(LAST_WORD_M, LAST_WORD_S * approach.mps);
  return isNear && !isTooLate(approach) && !isHeardNear(heard) && Math.abs(now - heard.at) >= HEARD_OUT_MS;
}

/** Words without the road that they lead onto. */
export const withoutRoad = (words: string): string => words.split(/ (?:onto|towards?|to stay on) /)[0]!;

/** Names keep their capitals: "us 101" would be read as a word. */
export const uncapped = (words: string): string => words.charAt(0).toLowerCase() + words.slice(1);

export const lastWord = (words: string): string => `Now, ${uncapped(withoutRoad(words))}.`;
