import { readStep, type RouteStep, type StepKind, type Turn } from '../../lib/route/route-step.ts';

const RIGHT_ANGLE = Math.PI / 2;
const SLIGHT = Math.PI / 4;
const SHARP = 2.35;

/** Radians, to the right. */
const ANGLES: Record<Turn, number> = {
  uturn: Math.PI,
  'sharp left': -SHARP,
  left: -RIGHT_ANGLE,
  'slight left': -SLIGHT,
  straight: 0,
  'slight right': SLIGHT,
  right: RIGHT_ANGLE,
  'sharp right': SHARP,
};

const FLAT: StepKind[] = ['off ramp', 'on ramp', 'merge', 'roundabout', 'exit roundabout'];

/** Ramps are entered fast, and so shown from farther away. */
export const isRamp = (step: RouteStep): boolean => FLAT.includes(readStep(step).kind);

/** By how much the road turns at a maneuver: radians, left less than 0. */
export function turnAngle(step: RouteStep): number {
  const { kind, turn, traffic } = readStep(step);
  if (kind === 'roundabout') return traffic === 'left' ? -SLIGHT : SLIGHT;
  const angle = turn ? ANGLES[turn] : isRamp(step) ? SLIGHT : 0;
  // A ramp leaves the road at a flat angle, whatever its turn says.
  return isRamp(step) && Math.abs(angle) === RIGHT_ANGLE ? Math.sign(angle) * SLIGHT : angle;
}

/** Metres before a maneuver from which the arrow turns, and at which it has turned. */
const MARKS = { ramp: { far: 260, near: 70 }, road: { far: 160, near: 25 } };

/** How near a maneuver is: 0 while it is far, 1 at its place. */
export function approachTo(step: RouteStep, metres: number): number {
  const { far, near } = isRamp(step) ? MARKS.ramp : MARKS.road;
  return Math.min(1, Math.max(0, (far - metres) / (far - near)));
}

/** Moves a heading a part of the way to another, the shorter way round. */
export function blendHeadings(from: number, to: number, part: number): number {
  const turn = ((((to - from) % 360) + 540) % 360) - 180;
  return (from + turn * part + 360) % 360;
}
