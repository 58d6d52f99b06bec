import { type GuidancePhase, PHASE } from '../lib/guidance-packet.ts';

/**
 * When what was said last. The route follower and spoken guidance announce the same maneuvers: whoever comes first
 * speaks and notes it here, and the other leaves it at that.
 */
const saidAt = new Map<string, number>();

export const wasSaid = (key: string, withinMs: number) => Date.now() - (saidAt.get(key) ?? -Infinity) < withinMs;

export function noteSaid(...keys: string[]): void {
  for (const key of keys) saidAt.set(key, Date.now());
}

/** The key of what is said of a step's maneuver in a phase. */
export const maneuverKey = (step: number, phase: GuidancePhase) => `step_${step}_${phase}`;

/** All keys under which a step's maneuver is announced. */
export const maneuverKeys = (step: number) =>
  [PHASE.RECOVERY, PHASE.PREPARE, PHASE.COMMIT, PHASE.ACTION].map((phase) => maneuverKey(step, phase));
