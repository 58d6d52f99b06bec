/*
 * Describes what guidance hands out: a phase, a packet that sums up the next maneuver, and a tick
 * that sets the packet among its surroundings. Several fields, such as `instruction` and
 * `distanceText`, stand both in the packet and beside it in the tick, so whoever builds a tick has
 * to fill both alike. The engine's `tick` takes a position and the navigation state but returns
 * nothing, so callers can't read the outcome from the call itself.
 */
import type { GpsFix } from '../gps-fix.ts';
import type { NavState, WeakSignal } from '../route/followed-route.ts';
import type { PRIORITY } from './guidance-priority.ts';
import type { RouteStep } from '../route/route-step.ts';

export const PHASE = {
  SILENT: 'silent',
  PREPARE: 'prepare',
  COMMIT: 'commit',
  ACTION: 'action',
  RECOVERY: 'recovery',
  CLEAR: 'clear',
  REROUTE: 'reroute',
} as const;

/**
 * `hazard_override` has no entry in `PHASE`, so going through the values of `PHASE` misses it.
 */
export type GuidancePhase = (typeof PHASE)[keyof typeof PHASE] | 'hazard_override';

/** An urgent hazard that outranks the next maneuver. */
export interface HazardOverride {
  /** Of the report, so that each is told once. */
  id?: string;
  type: string;
  label: string;
  /** 1 for an emergency to 7 for social matters; below 3 it outranks a maneuver. */
  priority: number;
  distM: number;
}

/**
 * `milestoneTo` gives '5mi' from 8047 m down to just above 7847 m, and tries 'halfway' first.
 */
export type Milestone = 'halfway' | '5mi' | '2mi';

export interface GuidancePacket {
  version: 'guidance_packet_v1';
  phase: GuidancePhase;
  stepIndex: number;
  instruction: string;
  thenInstruction: string;
  arrow: string;
  thenArrow: string;
  distanceM: number;
  distanceText: string;
  roadName: string;
  nextRoadName: string;
  speedMph: number;
  secondsToManeuver: number;
  secondsSinceManeuver: number;
  routeStartPreview: boolean;
}

export interface GuidanceTick
  extends Pick<
    GuidancePacket,
    'instruction' | 'thenInstruction' | 'arrow' | 'thenArrow' | 'distanceText' | 'roadName' | 'nextRoadName' | 'routeStartPreview'
  > {
  phase: GuidancePhase;
  phaseChanged: boolean;
  guidancePacket: GuidancePacket;
  lastPhase: GuidancePhase | null;
  secondsToManeuver: number;
  secondsSinceManeuver: number;
  distanceToManeuverM: number;
  /** Set while the phone knows only roughly where it is. */
  weakSignal?: WeakSignal | null;
  currentStep: RouteStep | null;
  nextStep: RouteStep | null;
  stepIndex: number;
  speedMph: number;
  isHighway: boolean;
  hazardOverride: HazardOverride | null;
  longStretchMilestone: Milestone | null;
}

export interface GuidanceEngine {
  PHASE: typeof PHASE;
  PRIORITY: typeof PRIORITY;
  tick(fix: Pick<GpsFix, 'lat' | 'lng' | 'speed'>, navState: NavState | null): void;
  getState(): object;
  setHazardOverride(override: HazardOverride): void;
  clearHazardOverride(): void;
}
