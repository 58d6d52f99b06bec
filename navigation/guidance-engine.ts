/*
 * Turns each GPS fix into a guidance phase and a tick that tells listeners what to show or speak.
 * guide works out speed, distance and time to the maneuver, has phaseOf choose the phase, and
 * returns a new state with its tick, leaving the state it was given untouched. tickOf copies its
 * texts from the packet that packetOf builds, so the two agree. installGuidanceEngine holds the
 * one lasting state, feeds it to guide with every fix and writes the result back before it
 * announces the tick. A hazard set from outside takes part in the next pass through guide.
 */
import { announce } from '../browser/events.ts';
import { guidanceDistance } from '../lib/distance-text.ts';
import { distanceBetween, isPosition } from '../lib/geo.ts';
import type { GpsFix } from '../lib/gps-fix.ts';
import type { NavState, WeakSignal } from '../lib/route/followed-route.ts';
import {
  type GuidancePacket,
  type GuidancePhase,
  type GuidanceTick,
  type HazardOverride,
  type Milestone,
  PHASE,
} from '../lib/guidance/guidance-packet.ts';
import { PRIORITY } from '../lib/guidance/guidance-priority.ts';
import { isHighwayStep, milestoneTo } from '../lib/guidance/long-stretch.ts';
import { CALLED_S, paceTo } from '../lib/guidance/maneuver-timing.ts';
import { engineInstruction } from '../lib/guidance/maneuver-wording.ts';
import { type Nearness, nearnessOf, phaseInstruction, stillNear } from '../lib/guidance/phase-wording.ts';
import { arrowOf, roadLabel, type RouteStep } from '../lib/route/route-step.ts';
import { MPH_PER_MPS } from '../lib/units.ts';

/**
 * Phase, steps, step index, nearness, hazard and given milestones are read back at the next fix;
 * the other fields are worked out anew while a route is active and serve the tick.
 */
export interface GuidanceState {
  phase: GuidancePhase;
  lastPhase: GuidancePhase | null;
  phaseChangedAt: number;
  stepIndex: number;
  /**
   * Compared by identity: another array counts as another route, even with equal steps in it, and
   * starts nearness and milestones afresh.
   */
  steps?: RouteStep[];
  currentStep: RouteStep | null;
  nextStep: RouteStep | null;
  speedMph: number;
  speedMps: number;
  distanceToManeuverM: number;
  /** As the maneuver has been worded. */
  nearness: Nearness;
  weakSignal?: WeakSignal | null;
  secondsToManeuver: number;
  secondsSinceManeuver: number;
  isHighway: boolean;
  /** Parked at the start of the route. */
  routeStartPreview: boolean;
  hazardOverride: HazardOverride | null;
  /** The milestones already given, by step index. */
  longStretchAnnounced: Record<number, Milestone[]>;
  navInstruction?: string;
  navThenInstruction?: string;
  navArrow?: string;
  navThenArrow?: string;
}

/**
 * Unknown distances and times are Infinity, not 0, so that no limit in phaseOf is met by mistake.
 * Each call makes a new object, so no two states share a record of milestones.
 */
export const idleGuidance = (): GuidanceState => ({
  phase: PHASE.SILENT,
  lastPhase: null,
  phaseChangedAt: 0,
  stepIndex: 0,
  currentStep: null,
  nextStep: null,
  speedMph: 0,
  speedMps: 0,
  distanceToManeuverM: Infinity,
  nearness: 0,
  secondsToManeuver: Infinity,
  secondsSinceManeuver: Infinity,
  isHighway: false,
  routeStartPreview: false,
  hazardOverride: null,
  longStretchAnnounced: {},
});

/** Slower than this the time to the maneuver says nothing. */
const MOVING_MPS = 0.5;
/**
 * In mph. Up to and including this the start preview may show; below it the car counts as standing
 * when nearness is judged.
 */
const PARKED_MPH = 2.5;
const START_PREVIEW_MS = 180_000;

type Place = Pick<GpsFix, 'lat' | 'lng' | 'speed'>;

/** What a fix means for guidance: the state after it, and what everyone who shows or speaks guidance is told. */
export function guide(
  state: GuidanceState,
  navState: NavState | null,
  fix: Place,
  now: number,
): { state: GuidanceState; tick: GuidanceTick } {
  // Without a route only the phase and the preview are reset. The last steps and distances stay in
  // the state, and the tick reports no phase change.
  if (!navState?.active || !navState.steps?.length) {
    const idle = { ...state, phase: PHASE.SILENT, routeStartPreview: false };
    return { state: idle, tick: tickOf(idle, false, null) };
  }

  const { steps, stepIndex } = navState;
  const currentStep = steps[stepIndex] ?? null;
  const speedMph = fix.speed || 0;
  // The speed of a fix is in mph, the distances are in metres: 22.37 mph is about 10 m/s, so 200 m
  // take about 20 seconds.
  const speedMps = speedMph / MPH_PER_MPS;
  const distanceToManeuverM = navState.distanceToManeuverM ?? straightTo(currentStep, fix);
  const secondsToManeuver = speedMps > MOVING_MPS ? distanceToManeuverM / speedMps : Infinity;
  const secondsSinceManeuver = navState.secsSinceTurn ?? Infinity;
  const isHighway = isHighwayStep(currentStep);

  // A missing or zero start time counts as now, which leaves the route zero ms old and within the
  // preview time.
  const sinceStart = now - (navState.routeStartedAt || now);
  const routeStartPreview = speedMph <= PARKED_MPH && stepIndex === 0 && sinceStart < START_PREVIEW_MS;
  // The phase goes by paceTo and, on a weak signal, by the least distance known, so its seconds
  // can differ from secondsToManeuver. A lower priority number is more urgent; with no hazard,
  // Infinity can't override anything.
  const phase = phaseOf({
    isOffRoute: navState.isOffRoute === true,
    routeStartPreview,
    secondsTo: (navState.weakSignal?.atLeastM ?? distanceToManeuverM) / paceTo(speedMph),
    secondsSince: secondsSinceManeuver,
    isOverridden: (state.hazardOverride?.priority ?? Infinity) < PRIORITY.MANEUVER,
  });

  // Another route has other stretches under the same step numbers.
  const announced = steps === state.steps ? state.longStretchAnnounced : {};
  const given = announced[stepIndex] ?? [];
  // Milestones are for quiet stretches only. Those already given for this step are handed over so
  // that they can be left out.
  const milestone = phase === PHASE.SILENT ? milestoneTo(steps, stepIndex, distanceToManeuverM, given) : null;

  const isSameManeuver = steps === state.steps && stepIndex === state.stepIndex;
  const wasNear = isSameManeuver ? state.nearness : 0;
  // Who stands comes no nearer, however the readings wander.
  const isNearer = speedMph >= PARKED_MPH || !isSameManeuver;
  const seen = nearnessOf(phase, distanceToManeuverM);
  // While the car stands on the same maneuver, the lower of the old and the new nearness is passed
  // on: it may fall, but it can't rise.
  const nearness = stillNear(wasNear, isNearer || seen < wasNear ? seen : wasNear, distanceToManeuverM);

  const phaseChanged = phase !== state.phase;
  // When the phase stays, spreading false adds nothing, so lastPhase and phaseChangedAt keep their
  // values. The hazard is carried over by the first spread. A milestone is added to a copy: { 3:
  // ['2mi'] } becomes { 3: ['2mi', 'halfway'] }.
  const next: GuidanceState = {
    ...state,
    ...(phaseChanged && { phase, lastPhase: state.phase, phaseChangedAt: now }),
    longStretchAnnounced: milestone ? { ...announced, [stepIndex]: [...given, milestone] } : announced,
    steps,
    stepIndex,
    currentStep,
    nextStep: steps[stepIndex + 1] ?? null,
    speedMph,
    speedMps,
    distanceToManeuverM,
    nearness,
    weakSignal: navState.weakSignal,
    secondsToManeuver,
    secondsSinceManeuver,
    isHighway,
    routeStartPreview,
    navInstruction: navState.currentInstruction || '',
    navThenInstruction: navState.thenInstruction || '',
    navArrow: navState.currentArrow || '',
    navThenArrow: navState.thenArrow || '',
  };
  return { state: next, tick: tickOf(next, phaseChanged, milestone) };
}

/** For a caller who doesn't know the way by road. */
function straightTo(step: RouteStep | null, { lat, lng }: Pick<GpsFix, 'lat' | 'lng'>): number {
  const at = step?.maneuver?.location;
  // The step's location holds longitude first, distanceBetween takes latitude first, hence the
  // swapped indexes. Without a valid position the distance is unknown, not zero.
  return isPosition(at) ? distanceBetween(lat, lng, at[1], at[0]) : Infinity;
}

interface Urgency {
  isOffRoute: boolean;
  routeStartPreview: boolean;
  secondsTo: number;
  secondsSince: number;
  isOverridden: boolean;
}

/** Urgency is measured in seconds, so the same phases come earlier on fast roads. A turn that is near goes before all else. */
function phaseOf({ isOffRoute, routeStartPreview, secondsTo, secondsSince, isOverridden }: Urgency): GuidancePhase {
  if (isOffRoute) return PHASE.REROUTE;
  if (routeStartPreview) return PHASE.COMMIT;
  if (secondsTo <= CALLED_S.due) return PHASE.ACTION;
  if (secondsTo <= CALLED_S.near) return PHASE.COMMIT;
  if (isOverridden) return 'hazard_override';
  if (secondsSince < 8) return PHASE.RECOVERY;
  if (secondsSince < 12) return PHASE.CLEAR;
  return secondsTo <= CALLED_S.far ? PHASE.PREPARE : PHASE.SILENT;
}

/**
 * The navigator's own texts and arrows win; an empty string counts as none and brings in the
 * engine's wording. Nearness shapes only the main instruction, not the one after it.
 */
function packetOf(state: GuidanceState): GuidancePacket {
  const { phase, currentStep, nextStep, distanceToManeuverM } = state;
  return {
    version: 'guidance_packet_v1',
    phase,
    stepIndex: state.stepIndex,
    instruction: phaseInstruction(state.navInstruction || engineInstruction(currentStep, nextStep), state.nearness),
    thenInstruction: state.navThenInstruction || engineInstruction(nextStep),
    arrow: state.navArrow || arrowOf(currentStep),
    thenArrow: state.navThenArrow || arrowOf(nextStep),
    distanceM: distanceToManeuverM,
    distanceText: guidanceDistance(distanceToManeuverM),
    roadName: currentStep ? roadLabel(currentStep) : '',
    nextRoadName: nextStep ? roadLabel(nextStep) : '',
    speedMph: state.speedMph,
    secondsToManeuver: state.secondsToManeuver,
    secondsSinceManeuver: state.secondsSinceManeuver,
    routeStartPreview: state.routeStartPreview,
  };
}

function tickOf(state: GuidanceState, phaseChanged: boolean, longStretchMilestone: Milestone | null): GuidanceTick {
  const guidancePacket = packetOf(state);
  const { instruction, thenInstruction, arrow, thenArrow, distanceText, roadName, nextRoadName } = guidancePacket;
  const { phase, lastPhase, secondsToManeuver, secondsSinceManeuver, distanceToManeuverM, weakSignal } = state;
  const { currentStep, nextStep, stepIndex, speedMph, isHighway, hazardOverride, routeStartPreview } = state;
  return {
    phase,
    phaseChanged,
    guidancePacket,
    instruction,
    thenInstruction,
    arrow,
    thenArrow,
    distanceText,
    roadName,
    nextRoadName,
    routeStartPreview,
    lastPhase,
    secondsToManeuver,
    secondsSinceManeuver,
    distanceToManeuverM,
    weakSignal,
    currentStep,
    nextStep,
    stepIndex,
    speedMph,
    isHighway,
    hazardOverride,
    longStretchMilestone,
  };
}

/** Fixes come every second. */
const FRESH_MS = 1500;

export function installGuidanceEngine(): void {
  const state = idleGuidance();
  let latest: { fix: Place; navState: NavState | null; at: number } | undefined;
  const tick = (fix: Place, navState: NavState | null) => {
    const now = Date.now();
    latest = { fix, navState, at: now };
    const guided = guide(state, navState, fix, now);
    // Written into the same object rather than replacing it, so whoever has kept the result of
    // getState sees the new values.
    Object.assign(state, guided.state);
    announce('kt:guidance:tick', guided.tick);
  };
  window.KTGuidanceEngine = {
    PHASE,
    PRIORITY,
    tick,
    getState: () => state,
    setHazardOverride(override) {
      // Must be read before the next line overwrites the hazard. Only going from none to one
      // repeats the last fix at once, say 400 ms after it; a changed hazard, or one set 2 seconds
      // after the fix, waits for the next.
      const isNews = !state.hazardOverride;
      state.hazardOverride = override;
      // By the next fix the car may be beside the animal that the camera sees, and the Eye has begun to ask about it.
      if (isNews && latest && Math.abs(Date.now() - latest.at) < FRESH_MS) tick(latest.fix, latest.navState);
    },
    // Announces nothing itself; listeners learn of it with the next tick.
    clearHazardOverride: () => void (state.hazardOverride = null),
  };
}
