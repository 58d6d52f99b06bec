const RIGHT_ANGLE = Math.PI / 2;
const SLIGHT = Math.PI / 4;
const SHARP = 2.35;

/** By the route service's kind of maneuver; radians, to the right. */
const BY_TYPE: Record<number, number | undefined> = {
  0: Math.PI,
  1: -SHARP,
  2: -RIGHT_ANGLE,
  3: -SLIGHT,
  5: SLIGHT,
  6: RIGHT_ANGLE,
  7: SHARP,
  8: SLIGHT,
  9: SLIGHT,
};

/** For a maneuver of no known kind. The first that fits counts. */
const BY_WORDS: ReadonlyArray<[words: RegExp, angle: number]> = [
  [/u-?turn/, Math.PI],
  [/sharp left/, -SHARP],
  [/sharp right/, SHARP],
  [/(?:slight|keep|bear) left/, -SLIGHT],
  [/(?:slight|keep|bear) right/, SLIGHT],
  [/turn left|left onto/, -RIGHT_ANGLE],
  [/turn right|right onto/, RIGHT_ANGLE],
  [/\bleft\b.*\b(?:ramp|exit)|\b(?:ramp|exit|merge)\b.*\bleft\b/, -SLIGHT],
  [/ramp|exit|merge|roundabout|rotary/, SLIGHT],
];

interface Told {
  type?: number;
  instruction: string;
}

const isRampText = (text: string) => /ramp|exit|merge/i.test(text);
const ROUNDABOUTS = [8, 9];

/** Ramps are entered fast, and so shown from farther away. */
export const isRamp = ({ type, instruction }: Told): boolean => isRampText(instruction) || ROUNDABOUTS.includes(type ?? -1);

/** By how much the road turns at a maneuver: radians, left less than 0. */
export function turnAngle({ type, instruction }: Told): number {
  const known = BY_TYPE[type ?? -1];
  if (known === undefined) return BY_WORDS.find(([words]) => words.test(instruction.toLowerCase()))?.[1] ?? 0;
  // A ramp leaves the road at a flat angle, whatever its kind says.
  const isFlat = Math.abs(known) === RIGHT_ANGLE && isRampText(instruction);
  return isFlat ? Math.sign(known) * SLIGHT : known;
}

/** Metres before a maneuver from which the arrow turns, and at which it has turned. */
const MARKS = { ramp: { far: 260, near: 70 }, road: { far: 160, near: 25 } };

/** How near a maneuver is: 0 while it is far, 1 at its place. */
export function approachTo(told: Told, metres: number): number {
  const { far, near } = isRamp(told) ? MARKS.ramp : MARKS.road;
  return Math.min(1, Math.max(0, (far - metres) / (far - near)));
}

/** Moves a heading a part of the way to another, the shorter way round. */
export function blendHeadings(from: number, to: number, part: number): number {
  const turn = ((((to - from) % 360) + 540) % 360) - 180;
  return (from + turn * part + 360) % 360;
}
