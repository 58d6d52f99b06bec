import { type GuidancePhase, PHASE } from '../lib/guidance-packet.ts';

/**
 * The route follower and spoken guidance announce the same maneuvers. Guidance notes when it said what; through its notes
 * whoever comes first speaks, and the other leaves it at that.
 */
const ANNOUNCED = [PHASE.RECOVERY, PHASE.PREPARE, PHASE.COMMIT, PHASE.ACTION];
const SAME_MANEUVER_MS = 15_000;

const note = (step: number, phase: GuidancePhase, cooldownMs: number) =>
  window.KTAudioGuidance?.canSpeak(`step_${step}_${phase}`, cooldownMs) ?? true;

/** False when the maneuver of a step has just been announced; else it counts as announced from now on. */
export const claimManeuver = (step: number) => ANNOUNCED.every((phase) => note(step, phase, SAME_MANEUVER_MS));

/** Lets guidance believe that it has just said this. */
export function countAsSaid(step: number, phases: GuidancePhase[] = ANNOUNCED): void {
  for (const phase of phases) note(step, phase, 0);
}
