import { readStep, type RouteStep, type Turn, TURNS } from '../route/route-step.ts';

/** The AR drive page's route service numbers its maneuvers: the turns from left to right, then these. */
export const ROUNDABOUT = 8;
/** To the right. Of those that leave to the left, it gives the turn. */
export const RAMP = 9;

export function maneuverNumber(step: RouteStep): number {
  const { kind, turn, side } = readStep(step);
  if (kind === 'roundabout') return ROUNDABOUT;
  if (kind.endsWith(' ramp') && side !== 'left') return RAMP;
  return TURNS.indexOf(kind === 'depart' ? 'straight' : (turn ?? 'straight'));
}

export const turnOf = (number = -1): Turn | undefined => TURNS[number];
