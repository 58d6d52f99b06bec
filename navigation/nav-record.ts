import type { NavRecord, NavState, RouteBridgeRecord } from '../lib/followed-route.ts';
import { followerInstruction } from '../lib/maneuver-wording.ts';
import { arrowOf } from '../lib/route-step.ts';
import { atStart, type Progress } from './follow.ts';

/** The published record with everything that the follower itself keeps in it. */
export type FollowerNav = NavRecord & Progress;

export const emptyNav = (): FollowerNav => ({
  ...atStart(),
  active: false,
  steps: [],
  geometry: [],
  destination: null,
  lastTick: 0,
});

export const currentStep = ({ steps, stepIndex }: NavRecord) => steps[stepIndex] ?? null;
export const nextStep = ({ steps, stepIndex }: NavRecord) => steps[stepIndex + 1] ?? null;

/** The route as the guidance engine is told of it. */
export function navStateOf(nav: NavRecord): NavState {
  return {
    active: nav.active,
    steps: nav.steps,
    stepIndex: nav.stepIndex,
    routeStartedAt: nav._routeStartedAt ?? 0,
    currentInstruction: followerInstruction(currentStep(nav)),
    thenInstruction: followerInstruction(nextStep(nav)),
    currentArrow: arrowOf(currentStep(nav)),
    thenArrow: arrowOf(nextStep(nav)),
    secsSinceTurn: nav._secsSinceTurn ?? Number.POSITIVE_INFINITY,
  };
}

/** The route as everyone else reads it, each fact under both names in use. */
export function bridgeRecordOf(nav: NavRecord): RouteBridgeRecord {
  return {
    ...navStateOf(nav),
    source: 'KTNav-v25-bridge',
    routeActive: nav.active,
    routeSteps: nav.steps,
    currentStepIndex: nav.stepIndex,
    currentStep: currentStep(nav),
    nextStep: nextStep(nav),
    geometry: nav.geometry,
    routeGeometry: nav.geometry,
    destination: nav.destination,
  };
}
