/** Below this many metres a maneuver is announced as the next intersection. */
const AT_INTERSECTION_M = 90;

/** Nearer than this it is "now". */
export const NOW_M = 50;

const SOON_AFTER_M = 150;
/** On fast roads the next maneuver comes as soon after a longer way. */
const SOON_AFTER_S = 10;

/** Whether a maneuver comes so soon after another one that both belong into one line. */
export const followsAtOnce = (metres = Infinity, metresPerSecond: number): boolean =>
  metres < Math.max(SOON_AFTER_M, SOON_AFTER_S * metresPerSecond);

/** How near the words say that a maneuver is: not at all, "At the intersection," or "Now". */
export type Nearness = 0 | 1 | 2;

export function nearnessOf(phase: string, metres: number): Nearness {
  if (phase === 'action' && metres < NOW_M) return 2;
  return phase === 'commit' && metres < AT_INTERSECTION_M ? 1 : 0;
}

/** Positions wander and drivers slow down, but what was near stays near, unless the driver turns out to be so far from it. */
const NOT_NEAR_M = 150;
export const stillNear = (before: Nearness, now: Nearness, metres: number): Nearness =>
  before > now && metres < NOT_NEAR_M ? before : now;

/** An instruction as it reads in a phase of guidance: more pressing the nearer the maneuver is. */
export function phaseInstruction(instruction: string, nearness: Nearness): string {
  const opening = ['', 'At the intersection,', 'Now'][nearness];
  return opening ? instruction.replace(/^(turn|bear|keep) /i, (verb) => `${opening} ${verb.toLowerCase()}`) : instruction;
}

/** Where a line ends early, the number of a roundabout's exit has to come first. */
export const inOneLine = (instruction: string): string =>
  instruction.replace(
    /^(?:enter|at) the (roundabout|rotary),?(?: and)? take the /i,
    (_, place: string) => `${place[0]!.toUpperCase()}${place.slice(1)}, `,
  );
