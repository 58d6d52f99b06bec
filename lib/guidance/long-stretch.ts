import { isNameChange, maneuverType, type RouteStep, text } from '../route/route-step.ts';
import type { Milestone } from './guidance-packet.ts';

const HIGHWAY_NAME = /\b(i-|us-|highway|freeway|interstate|motorway|expressway|turnpike)\b/i;
const HIGHWAY_MANEUVERS = ['merge', 'on ramp', 'off ramp'];

export function isHighwayStep(step: RouteStep | null): boolean {
  if (!step) return false;
  return HIGHWAY_NAME.test(text(step.name) || text(step.ref)) || HIGHWAY_MANEUVERS.includes(maneuverType(step));
}

/** The way to a maneuver from the one before, under however many names. */
function stretchTo(steps: readonly RouteStep[], maneuver: number): RouteStep[] {
  const before = steps.slice(0, maneuver);
  return before.slice(before.findLastIndex((step) => !isNameChange(step)));
}

const lengthOf = (steps: RouteStep[]) => steps.reduce((sum, { distance = 0 }) => sum + distance, 0);

const MILESTONE_WINDOW_M = 200;
const SHORTEST_HALVED_M = 3000;

/** The first milestone on a long way over a highway that is due so many metres before a maneuver and not yet given. */
export function milestoneTo(steps: readonly RouteStep[], maneuver: number, metres: number, given: readonly Milestone[]): Milestone | null {
  const stretch = stretchTo(steps, maneuver);
  if (!stretch.some(isHighwayStep)) return null;
  const length = lengthOf(stretch);
  const isDue = (kind: Milestone, at: number) => metres <= at && metres > at - MILESTONE_WINDOW_M && !given.includes(kind);
  if (length >= SHORTEST_HALVED_M && isDue('halfway', length / 2)) return 'halfway';
  if (isDue('5mi', 8047)) return '5mi';
  return isDue('2mi', 3219) ? '2mi' : null;
}
