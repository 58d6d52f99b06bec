/** Below this many metres a maneuver is announced as the next intersection. */
const AT_INTERSECTION_M = 90;

/** Nearer than this it is "now". */
export const NOW_M = 50;

/** An instruction as it reads in a phase of guidance: more pressing the nearer the maneuver is. */
export function phaseInstruction(instruction: string, phase: string, metres: number): string {
  const openWith = (words: string) => instruction.replace(/^(turn|bear|keep) /i, (verb) => `${words} ${verb.toLowerCase()}`);
  if (phase === 'action' && metres < NOW_M) return openWith('Now');
  if (phase === 'commit' && metres < AT_INTERSECTION_M) return openWith('At the intersection,');
  return instruction;
}
