import { atStart, type FollowedRoute, type Progress } from './follow-route.ts';
import type { NavRecord, NavState, RouteBridgeRecord } from './followed-route.ts';
import { followerInstruction } from '../guidance/maneuver-wording.ts';
import { lineOf } from './route-line.ts';
import { maneuversAlong } from './route-place.ts';
import { lengthOf, secondsFrom } from './route-progress.ts';
import { arrowOf } from './route-step.ts';

/** The published record with everything that the follower itself keeps in it. */
export type FollowerNav = NavRecord & Progress;

export const emptyNav = (): FollowerNav => ({
  ...atStart(),
  active: false,
  steps: [],
  geometry: [],
  destination: null,
  lastSpokenStep: -1,
  lastTick: 0,
});

export const currentStep = ({ steps, stepIndex }: NavRecord) => steps[stepIndex] ?? null;
export const nextStep = ({ steps, stepIndex }: NavRecord) => steps[stepIndex + 1] ?? null;

/** The distance of each maneuver along the line, worked out once for each route. */
export function measureSteps(nav: NavRecord): Array<number | null> {
  if (!nav._stepCumDist || nav._stepCumDistForSteps !== nav.steps) {
    nav._stepCumDist = maneuversAlong(nav.steps, lineOf(nav.geometry));
    nav._stepCumDistForSteps = nav.steps;
  }
  return nav._stepCumDist;
}

export const wayOf = (nav: NavRecord): FollowedRoute => ({
  steps: nav.steps,
  destination: nav.destination,
  line: lineOf(nav.geometry),
  maneuversAlong: measureSteps(nav),
});

/** The route as the guidance engine is told of it. */
export function navStateOf(nav: NavRecord, isOffRoute = false): Required<NavState> {
  const { active, steps, stepIndex } = nav;
  return {
    active,
    steps,
    stepIndex,
    routeStartedAt: nav._routeStartedAt ?? 0,
    currentInstruction: nav._arrivalFired ? 'You have arrived' : followerInstruction(currentStep(nav), nextStep(nav)),
    thenInstruction: followerInstruction(nextStep(nav), steps[stepIndex + 2]),
    currentArrow: arrowOf(currentStep(nav)),
    thenArrow: arrowOf(nextStep(nav)),
    secsSinceTurn: nav._secsSinceTurn ?? Number.POSITIVE_INFINITY,
    distanceToManeuverM: nav.distanceToManeuverM,
    weakSignal: nav.weakSignal ?? null,
    isOffRoute,
  };
}

/** The route as everyone else reads it, each fact under both names in use. */
export function bridgeRecordOf(nav: NavRecord, now = Date.now()): RouteBridgeRecord {
  const { isOffRoute: _, weakSignal: __, ...navState } = navStateOf(nav);
  return {
    ...navState,
    ...leftOf(nav, now),
    source: 'KTNav-v25-bridge',
    routeActive: nav.active,
    routeSteps: nav.steps,
    currentStepIndex: nav.stepIndex,
    currentStep: currentStep(nav),
    nextStep: nextStep(nav),
    geometry: nav.geometry,
    routeGeometry: nav.geometry,
    // The destination stays known after the route: `active` tells whether anybody is on the way there.
    destination: nav.destination,
  };
}

/** What is left of the route, in metres and time. */
function leftOf(nav: NavRecord, now: number) {
  const length = nav.active ? lengthOf(lineOf(nav.geometry)) : 0;
  const remainingDistance = Math.max(0, length - (nav._lastRouteProgressM ?? 0));
  const remainingSeconds = length ? Math.round(secondsLeft(nav) ?? ((nav.routeSeconds ?? 0) * remainingDistance) / length) : 0;
  return {
    remainingDistance,
    remainingSeconds,
    remainingMinutes: Math.ceil(remainingSeconds / 60),
    eta: length ? new Date(now + remainingSeconds * 1000).toISOString() : null,
  };
}

/** Seconds to the destination by the steps, which know slow streets from fast ones; null when they tell no times. */
export const secondsLeft = (nav: NavRecord): number | null => secondsFrom(nav._lastRouteProgressM ?? 0, nav.steps, measureSteps(nav));
