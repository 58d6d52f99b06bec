import type { GpsFix } from '../gps-fix.ts';
import { MPH_PER_MPS } from '../units.ts';
import { isAtDestination, isNextDoor, type RouteEnd } from './arrival.ts';
import type { NavRecord } from './followed-route.ts';
import { type Expected, type Place, placeOn } from './route-place.ts';
import { isNameChange, maneuverType, type RouteStep } from './route-step.ts';

export interface FollowedRoute extends RouteEnd {
  steps: RouteStep[];
  /** Metres along the line to each step's maneuver; null for a step without a place. */
  maneuversAlong: Array<number | null>;
}

/** How far the driver has come, under the names of the published record. */
export type Progress = Required<
  Pick<
    NavRecord,
    | 'stepIndex'
    | 'lastTick'
    | 'distanceToManeuverM'
    | '_turnCompletedAt'
    | '_secsSinceTurn'
    | '_arrivalFired'
    | '_lastRouteProgressM'
    | '_lastProjTickAt'
  >
>;

export const atStart = (): Omit<Progress, 'lastTick'> => ({
  stepIndex: 0,
  distanceToManeuverM: Number.POSITIVE_INFINITY,
  _turnCompletedAt: null,
  _secsSinceTurn: Number.POSITIVE_INFINITY,
  _arrivalFired: false,
  _lastRouteProgressM: null,
  _lastProjTickAt: null,
});

type Position = Pick<GpsFix, 'lat' | 'lng' | 'speed'> & Partial<Pick<GpsFix, 'heading' | 'accuracy'>>;

/** Farther from the line the driver is somewhere else, and stays where they were last seen on it. */
export const ON_LINE_M = 60;

/** How far a fix brings the driver, and whether it is the first at the destination. */
export function follow(route: FollowedRoute, before: Progress, fix: Position, now: number): { progress: Progress; arrived: boolean } {
  const expected = expectedPlace(before, fix, now);
  const place = placeOn(route.line, fix, courseOf(fix), expected);
  const isOnLine = place !== null && place.offLine < ON_LINE_M;
  const along = isOnLine ? place.along : (before._lastRouteProgressM ?? 0);
  const progress: Progress = { ...before, lastTick: now };
  if (isOnLine) {
    progress._lastRouteProgressM = along;
    progress._lastProjTickAt = now;
    const next = nextManeuver(route, before.stepIndex, along, behindFrom(fix));
    progress.stepIndex = beyondNames(route, isUnderWay(place, fix) ? beyondStart(route, next) : next);
    if (progress.stepIndex > before.stepIndex && before._lastRouteProgressM !== null) progress._turnCompletedAt = now;
  }
  progress.distanceToManeuverM = metresToManeuver(route, progress.stepIndex, along, place);
  const turnedAt = progress._turnCompletedAt;
  progress._secsSinceTurn = turnedAt === null ? Number.POSITIVE_INFINITY : (now - turnedAt) / 1000;

  const isLastStep = progress.stepIndex >= route.steps.length - 1 || isNextDoor(route);
  // One reading that jumps there ends no drive: the next one tells, which may not come from a phone that stands.
  const isJump = before._lastRouteProgressM !== null && fix.speed >= MOVING_MPH && along > (expected?.to ?? Infinity);
  const arrived = !before._arrivalFired && !isJump && (isLastStep || mayBeRoundTheCorner(fix)) && isAtDestination(route, along, fix);
  if (arrived) progress._arrivalFired = true;
  return { progress, arrived };
}

const MOVING_MPH = 3;
const WEAK_M = 20;

/** A weak signal may leave somebody who stands at the door in the street before it. */
const mayBeRoundTheCorner = ({ speed, accuracy = 0 }: Position) => speed < MOVING_MPH && accuracy >= WEAK_M;

/** Phones that are late don't take so long. */
const NO_FIX_S = 1.5;
/** Some phones say nothing more once they stand. */
const DRIVING_MPH = 10;

/** In a tunnel the driver goes on all the same: how far the maneuver is by now, or null while the phone tells. */
export function metresWithoutFix({ active, lastTick, distanceToManeuverM }: NavRecord, mph: number, now: number): number | null {
  const seconds = (now - lastTick) / 1000;
  if (!active || mph < DRIVING_MPH || seconds < NO_FIX_S || !Number.isFinite(distanceToManeuverM)) return null;
  return Math.max(0, distanceToManeuverM - (mph / MPH_PER_MPS) * seconds);
}

/** Phones without a course report north, and the course of a standing phone is anything. */
export const courseOf = ({ speed, heading }: Pick<Position, 'speed' | 'heading'>) => (heading && Number.isFinite(heading) && speed >= MOVING_MPH ? heading : null);

/** Faster than any car. */
const FASTEST_MPS = 45;
const BACK_M = 50;
const JITTER_M = 30;
/** After a longer silence the driver may be anywhere. */
const FORGOTTEN_S = 120;

function expectedPlace({ _lastRouteProgressM, _lastProjTickAt }: Progress, { speed }: Position, now: number): Expected | null {
  const last = _lastRouteProgressM ?? 0;
  const seconds = _lastProjTickAt === null ? 1 : (now - _lastProjTickAt) / 1000;
  if (seconds > FORGOTTEN_S) return null;
  return { from: last - BACK_M, to: last + JITTER_M + FASTEST_MPS * seconds, along: last + (speed / MPH_PER_MPS) * seconds };
}

/** Farther aside the driver may still be looking for the way out of a parking lot. */
const ON_ROAD_M = 20;
const SAME_WAY_DEG = 45;

const isUnderWay = ({ offLine, astray }: Place, fix: Position) => courseOf(fix) !== null && offLine < ON_ROAD_M && astray < SAME_WAY_DEG;

/** Whoever is driving already has to hear of the first turn, not of setting out. */
const beyondStart = ({ steps }: FollowedRoute, next: number) =>
  next < steps.length - 1 && maneuverType(steps[next]!) === 'depart' ? next + 1 : next;

/** So many metres behind the driver a maneuver is over: more when the fix is weak. */
const behindFrom = ({ accuracy = 0 }: Position) => Math.min(20, Math.max(8, accuracy));

/** The first maneuver that doesn't lie behind the driver. */
function nextManeuver({ steps, maneuversAlong }: FollowedRoute, before: number, along: number, behindM: number): number {
  const last = Math.max(0, steps.length - 1);
  const isAhead = (margin: number) => (maneuver: number | null, i: number) => {
    if (maneuver === null) return false;
    // Where the next one follows at once, it mustn't be there before this one is over.
    const next = maneuversAlong[i + 1] ?? Number.POSITIVE_INFINITY;
    return maneuver + Math.min(margin, (next - maneuver) / 2) >= along;
  };
  const ahead = maneuversAlong.findIndex(isAhead(behindM));
  const next = ahead < 0 ? last : ahead;
  if (next >= before) return next;
  // A reading that lies a little back brings no maneuver back; a driver who was taken for farther on gets it again.
  const surely = maneuversAlong.findIndex(isAhead(-BACK_M));
  return surely < 0 ? before : Math.min(before, surely);
}

/** A turn so soon after a new name is what the driver has to know of. */
const SOON_AFTER_NAME_M = 800;

function beyondNames({ steps, maneuversAlong }: FollowedRoute, next: number): number {
  const turn = steps.findIndex((step, i) => i >= next && !isNameChange(step));
  const metres = (maneuversAlong[turn] ?? Infinity) - (maneuversAlong[next] ?? 0);
  return metres < SOON_AFTER_NAME_M ? turn : next;
}

function metresToManeuver({ maneuversAlong }: FollowedRoute, step: number, along: number, place: Place | null): number {
  const maneuver = maneuversAlong[step] ?? null;
  if (maneuver === null) return Number.POSITIVE_INFINITY;
  const toLine = place && place.offLine >= ON_LINE_M ? place.offLine : 0;
  return toLine + Math.max(0, maneuver - along);
}
