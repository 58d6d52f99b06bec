/*
 * Turns a maneuver's type and modifier into a number, and a number back into a modifier, both by
 * position in one list.
 */
import type { RouteStep } from './route-step.ts';

/** The AR drive page's route service numbers its maneuvers, from left to right. */
const TURNS = ['uturn', 'sharp left', 'left', 'slight left', 'straight', 'slight right', 'right', 'sharp right'];
const STRAIGHT = 4;
const ROUNDABOUT = 8;
const RAMP = 9;

type Maneuver = Pick<NonNullable<RouteStep['maneuver']>, 'type' | 'modifier'>;

export function maneuverNumber({ type = '', modifier = '' }: Maneuver): number {
  if (type === 'depart' || type === 'arrive') return STRAIGHT;
  if (type === 'roundabout' || type === 'rotary') return ROUNDABOUT;
  // A ramp to the left goes on to the list: "on ramp" with "slight left" gives 3.
  if (type.endsWith(' ramp') && !modifier.includes('left')) return RAMP;
  const turn = TURNS.indexOf(modifier);
  return turn < 0 ? STRAIGHT : turn;
}

export const modifierOf = (number = STRAIGHT): string => TURNS[number] ?? '';
