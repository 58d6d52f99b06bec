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

/** An instruction as it reads in a phase of guidance: more pressing the nearer the maneuver is. */
export function phaseInstruction(instruction: string, phase: string, metres: number): string {
  const openWith = (words: string) => instruction.replace(/^(turn|bear|keep) /i, (verb) => `${words} ${verb.toLowerCase()}`);
  if (phase === 'action' && metres < NOW_M) return openWith('Now');
  if (phase === 'commit' && metres < AT_INTERSECTION_M) return openWith('At the intersection,');
  return instruction;
}

/** Where a line ends early, the number of a roundabout's exit has to come first. */
export const inOneLine = (instruction: string): string =>
  instruction.replace(
    /^(?:enter|at) the (roundabout|rotary),?(?: and)? take the /i,
    (_, place: string) => `${place[0]!.toUpperCase()}${place.slice(1)}, `,
  );
