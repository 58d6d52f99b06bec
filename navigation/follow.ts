import { distanceText } from '../lib/distance-text.ts';
import type { NavRecord } from '../lib/followed-route.ts';
import { distanceBetween, type LatLng } from '../lib/geo.ts';
import type { GpsFix } from '../lib/gps-fix.ts';
import { announcedInstruction } from '../lib/maneuver-wording.ts';
import type { RouteLine } from '../lib/route-line.ts';
import { maneuverType, type RouteStep } from '../lib/route-step.ts';
import { nearestManeuver, type Place, placeOn } from './route-place.ts';

export interface FollowedRoute {
  steps: RouteStep[];
  line: RouteLine;
  /** Metres along the line to each step's maneuver; null for a step without a place. */
  maneuversAlong: Array<number | null>;
  destination: LatLng | null;
  startedAt: number;
}

/** How far the driver has come, under the names of the published record. */
export type Progress = Required<
  Pick<
    NavRecord,
    | 'stepIndex'
    | 'lastSpokenStep'
    | 'lastTick'
    | '_turnCompletedAt'
    | '_secsSinceTurn'
    | '_arrivalFired'
    | '_lastRecoveryCheck'
    | '_lastRouteProgressM'
    | '_lastProjTickAt'
    | '_beyondManeuverFromM'
  >
>;

/** A route always starts in order, never at the maneuver that happens to be nearest. */
export const atStart = (): Omit<Progress, 'lastTick'> => ({
  stepIndex: 0,
  lastSpokenStep: -1,
  _turnCompletedAt: null,
  _secsSinceTurn: Number.POSITIVE_INFINITY,
  _arrivalFired: false,
  _lastRecoveryCheck: null,
  _lastRouteProgressM: null,
  _lastProjTickAt: null,
  _beyondManeuverFromM: null,
});

export interface Followed {
  progress: Progress;
  /** Announces the maneuver of step `lastSpokenStep`; empty when there is nothing to announce. */
  prompt: string;
  /** The step was found again instead of reached in turn. */
  snapped: boolean;
  arrived: boolean;
}

type Position = Pick<GpsFix, 'lat' | 'lng' | 'speed'>;

const TICK_MS = 1000;
const ARRIVED_M = 40;
const SET_BACK_M = 400;

/** What a fix means for the route: how far the driver is, and what to announce. Null when it comes too soon after the last. */
export function follow(route: FollowedRoute, before: Progress, fix: Position, now: number): Followed | null {
  const { steps, destination } = route;
  if (!steps.length || now - before.lastTick < TICK_MS) return null;
  const { progress, snapped, next } = findStep(route, { ...before, lastTick: now }, fix, now);
  const turnedAt = progress._turnCompletedAt;
  progress._secsSinceTurn = turnedAt === null ? Number.POSITIVE_INFINITY : (now - turnedAt) / 1000;

  const unspoken = next && next.step > before.lastSpokenStep ? next : null;
  const prompt = unspoken ? promptFor(steps[unspoken.step], unspoken.metres) : '';
  if (unspoken && prompt) progress.lastSpokenStep = unspoken.step;
  const arrived =
    destination !== null &&
    !before._arrivalFired &&
    progress.stepIndex >= steps.length - 1 &&
    metresToGo(route.line, destination, fix) < ARRIVED_M;
  if (arrived) progress._arrivalFired = true;
  return { progress, prompt, snapped, arrived };
}

/** A place that lies back from the road is reached where the road to it ends. */
function metresToGo({ points }: RouteLine, destination: LatLng, { lat, lng }: Position): number {
  const toDestination = distanceBetween(lat, lng, destination.lat, destination.lng);
  const end = points.at(-1);
  const isOnWay = end && distanceBetween(end[1], end[0], destination.lat, destination.lng) < SET_BACK_M;
  return isOnWay ? Math.min(toDestination, distanceBetween(lat, lng, end[1], end[0])) : toDestination;
}

/** Up to here the car stands. */
export const MOVING_MPH = 2.5;
/** The next maneuver is looked for among so many steps. */
const WINDOW = 4;
const LEFT_START_M = 12;
const NEAR_MANEUVER_M = 55;
const AT_MANEUVER_M = 15;
const MISSED_M = 60;
const WIDE_SEARCH_MS = 5000;

/** The step that the driver is on now, and the maneuver to announce, if one lies ahead. */
function findStep(route: FollowedRoute, before: Progress, fix: Position, now: number) {
  const { steps, maneuversAlong } = route;
  const progress = { ...before };
  const last = steps.length - 1;
  const moving = fix.speed > MOVING_MPH;

  const place = placeOn(route.line, fix, before._lastRouteProgressM ?? 0);
  const along = place?.along ?? Number.NaN;
  if (place) {
    progress._lastRouteProgressM = along;
    progress._lastProjTickAt = now;
  }
  if (before._lastRecoveryCheck === null || now - before._lastRecoveryCheck > WIDE_SEARCH_MS) {
    progress._lastRecoveryCheck = now;
    progress.stepIndex = recoveredStep(route, before.stepIndex, along, fix, now);
  }

  const step = progress.stepIndex;
  const nearest = nearestManeuver(steps, step, Math.min(step + WINDOW - 1, last), fix);
  // Not a number, so neither ahead nor behind, on the last step and for a maneuver without a place.
  const remaining = step < last ? (maneuversAlong[step] ?? Number.NaN) - along : Number.NaN;
  const isBeyond = moving && remaining <= 0 && isTrusted(place, before, now);
  // Who is already past the next maneuver didn't just set out, but comes back to a route begun before.
  const isSettingOut = along > LEFT_START_M && along < (maneuversAlong[1] ?? Infinity) + NEAR_MANEUVER_M;
  const isNear = step === 0 ? isSettingOut : nearest.metres < NEAR_MANEUVER_M;
  const isAt = moving && step < last && nearest.step === step && nearest.metres < AT_MANEUVER_M;
  const reached = (isBeyond && isNear) || isAt;

  progress._beyondManeuverFromM = null;
  if (reached) {
    progress.stepIndex = step + 1;
    progress._turnCompletedAt = now;
  } else if (isBeyond) {
    // Nobody saw the driver reach the maneuver, as after a reload or a tunnel. Who drives on along the route has passed it.
    const from = before._beyondManeuverFromM ?? along;
    if (along - from < MISSED_M) progress._beyondManeuverFromM = from;
    else progress.stepIndex = stepAhead(route, step, along);
  }

  // Where the road winds, a later maneuver can be the nearest; it isn't announced before its turn.
  const inTurn = progress.stepIndex !== step || remaining > 0;
  const next = inTurn ? nearestManeuver(steps, progress.stepIndex, progress.stepIndex, fix) : nearest;
  const isBehind = (maneuversAlong[next.step] ?? Number.NaN) < along - NEAR_MANEUVER_M;
  return {
    progress,
    snapped: !reached && progress.stepIndex !== before.stepIndex,
    next: isBehind ? null : next,
  };
}

const TRUSTED_M = 60;
const JITTER_M = 30;
/** Faster than any car. */
const LEAP_M_PER_S = 45;

/** Who is past the first turn comes back to a route, as after a reload. */
export function isUnderWay({ line, maneuversAlong }: Pick<FollowedRoute, 'line' | 'maneuversAlong'>, at: LatLng): boolean {
  const place = placeOn(line, at, 0);
  if (!place || place.offLine >= TRUSTED_M) return false;
  return place.along > (maneuversAlong[1] ?? Number.POSITIVE_INFINITY) + NEAR_MANEUVER_M;
}

/** The driver is close to the line and hasn't leapt ahead on it. */
function isTrusted(place: Place | null, { _lastRouteProgressM, _lastProjTickAt }: Progress, now: number): boolean {
  if (!place || place.offLine >= TRUSTED_M) return false;
  const gained = place.along - (_lastRouteProgressM ?? place.along);
  const seconds = _lastProjTickAt === null ? 1 : (now - _lastProjTickAt) / 1000;
  return gained <= Math.max(JITTER_M, LEAP_M_PER_S * seconds);
}

const SNAP_AFTER_MS = 45_000;
const SNAP_M = 120;
const SAME_STRETCH_M = 300;

/** The step of a driver who has come by another way and is close to a much later maneuver; else the step as it was. */
function recoveredStep(route: FollowedRoute, step: number, along: number, fix: Position, now: number): number {
  const { steps, startedAt, maneuversAlong } = route;
  if (step < 2 || now - startedAt <= SNAP_AFTER_MS) return step;
  const nearest = nearestManeuver(steps, step, steps.length - 1, fix);
  // A route may come by here again later on.
  const isLaterPass = Math.abs((maneuversAlong[nearest.step] ?? Number.NaN) - along) > SAME_STRETCH_M;
  return nearest.step > step + 2 && nearest.metres < SNAP_M && !isLaterPass ? nearest.step : step;
}

function stepAhead({ steps, maneuversAlong }: FollowedRoute, step: number, along: number): number {
  const ahead = maneuversAlong.findIndex((maneuver, i) => i > step && maneuver !== null && maneuver > along);
  return ahead < 0 ? steps.length - 1 : ahead;
}

const PROMPT_M = 250;
const NOW_M = 60;
/** In a roundabout, "now" must not fall before an exit that isn't the driver's. */
const EXIT_NOW_M = 25;

function promptFor(step: RouteStep | undefined, metres: number): string {
  if (!step || metres >= (/^exit (roundabout|rotary)$/.test(maneuverType(step)) ? EXIT_NOW_M : PROMPT_M)) return '';
  const instruction = announcedInstruction(step).replace(/\s+/g, ' ');
  if (!instruction) return '';
  return metres < NOW_M ? `Now, ${instruction}` : `In ${followerDistance(metres)}, ${instruction}`;
}

/** Miles keep one decimal at every size. */
const followerDistance = (metres: number) => distanceText(metres, { wholeMilesFrom: Number.POSITIVE_INFINITY });
