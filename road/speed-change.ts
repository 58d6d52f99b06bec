import type { RouteStep } from '../lib/route/route-step.ts';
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
/** The turn's last call comes some seconds later, and this warning takes as long to say. */
const TURN_NEAR_S = 18;

/** Whoever is about to turn hears of nothing else. */
export const isTurnNear = (metres = Infinity, mph: number): boolean => metres < (TURN_NEAR_S * Math.max(mph, LEAST_MPH)) / MPH_PER_MPS;

export const isChange = (current: number, upcoming: number): boolean => Math.abs(upcoming - current) >= SMALLEST_CHANGE_MPH;

export function distancePhrase(metres: number): string {
  const feet = metres * FEET_PER_METRE;
  if (!Number.isFinite(feet) || feet < 250) return 'ahead';
  if (feet < 900) return `in ${Math.round(feet / 50) * 50} feet`;
  if (metres < 650) return 'in a quarter mile';
  if (metres < 1100) return 'in half a mile';
  const miles = metres / METRES_PER_MILE;
  return `in ${miles.toFixed(miles < 1.5 ? 1 : 0)} miles`;
}

/**
 * Lets each pair of limits through at most once in three minutes. Of a short ramp it doesn't say the same limit twice,
 * nor the limit that comes after it before the driver has reached the first.
 */
export function pairGuard() {
  const announced = new Map<string, number>();
  let last = { current: 0, upcoming: 0, at: 0 };
  return (current: number, upcoming: number, now: number): boolean => {
    const pair = `${current}>${upcoming}`;
    if (now - (announced.get(pair) ?? Number.NEGATIVE_INFINITY) < SAME_PAIR_AFTER_MS) return false;
    const isSameRamp = upcoming === last.upcoming || current === last.current;
    if (isSameRamp && now - last.at < SAME_RAMP_MS) return false;
    last = { current, upcoming, at: now };
    for (const [other, at] of announced) if (now - at > 3 * SAME_PAIR_AFTER_MS) announced.delete(other);
    announced.set(pair, now);
    return true;
  };
}
