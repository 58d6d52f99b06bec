import type { GpsFix } from '../lib/gps-fix.ts';
import type { LatLng, LngLat } from '../lib/geo.ts';
import type { PRIORITY } from '../lib/guidance-priority.ts';
import type { RouteStep } from '../lib/route-step.ts';
import type { RerouteController, RerouteState } from './reroute.ts';

export interface NavDestination {
  lat: number;
  lng: number;
  name: string;
}

/** The route being followed on the main map page. */
export interface NavRecord {
  active: boolean;
  steps: RouteStep[];
  geometry: LngLat[];
  /** The step whose maneuver is being approached. */
  stepIndex: number;
  destination: NavDestination | null;
  /** -1 until a step's prompt has been spoken. */
  lastSpokenStep: number;
  lastTick: number;
  _routeStartedAt?: number;
  _turnCompletedAt?: number | null;
  _secsSinceTurn?: number;
  _arrivalFired?: boolean;
  _lastRecoveryCheck?: number | null;
  _lastRouteProgressM?: number | null;
  _lastProjTickAt?: number | null;
  /** Where along the route the driver was first seen beyond the current maneuver without having reached it. */
  _beyondManeuverFromM?: number | null;
  /** Metres along the route to each step's maneuver, and the steps they belong to. */
  _stepCumDist?: Array<number | null>;
  _stepCumDistForSteps?: RouteStep[];
}

/** The follower's view of the route, handed to the guidance engine with every fix. */
export interface NavState {
  active: boolean;
  steps: RouteStep[];
  stepIndex: number;
  routeStartedAt: number;
  currentInstruction: string;
  thenInstruction: string;
  currentArrow: string;
  thenArrow: string;
  secsSinceTurn: number;
}

export const PHASE = {
  SILENT: 'silent',
  PREPARE: 'prepare',
  COMMIT: 'commit',
  ACTION: 'action',
  RECOVERY: 'recovery',
  CLEAR: 'clear',
  REROUTE: 'reroute',
} as const;

export type GuidancePhase = (typeof PHASE)[keyof typeof PHASE] | 'hazard_override';

/** An urgent hazard that outranks the next maneuver. */
export interface HazardOverride {
  type: string;
  label: string;
  /** 1 for an emergency to 7 for social matters; below 3 it outranks a maneuver. */
  priority: number;
  distM: number;
}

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
  tick(fix: GpsFix, navState: NavState | null): void;
  getState(): object;
  setHazardOverride(override: HazardOverride): void;
  clearHazardOverride(): void;
}

export interface ManeuverHud {
  show(arrow: string, instruction: string, distance: string, then: string, phase: GuidancePhase): void;
  hide(delayMs?: number): void;
  startCountdown(metres: number, metresPerSecond: number): void;
  stopCountdown(): void;
  fmtDist(metres: number): string;
  arrowFor(modifier?: string, type?: string): string;
}

/** What `KT2.routeGet()` answers on the main map page; each fact under the names that its readers look for. */
export interface RouteBridgeRecord {
  source: string;
  active: boolean;
  routeActive: boolean;
  steps: RouteStep[];
  routeSteps: RouteStep[];
  stepIndex: number;
  currentStepIndex: number;
  currentStep: RouteStep | null;
  nextStep: RouteStep | null;
  /** Bare [lng, lat] pairs, no GeoJSON. */
  geometry: LngLat[];
  routeGeometry: LngLat[];
  destination: NavDestination | null;
  routeStartedAt: number;
  secsSinceTurn: number;
  currentInstruction: string;
  thenInstruction: string;
  currentArrow: string;
  thenArrow: string;
}

/** A route as the route service's answer is handed on to whoever takes a new route. */
export interface DirectionsResponse {
  routes: AdaptedRoute[];
  code?: string;
}

export interface AdaptedRoute {
  distance: number;
  duration: number;
  geometry: { type: string; coordinates: LngLat[] };
  legs: Array<{ distance: number; duration: number; summary?: string; steps: RouteStep[] }>;
}

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** The route bus; the main map page has none. */
    on?: (event: string, listener: (payload: unknown) => void) => void;
    emit?: (event: string, payload: unknown) => void;
    rerouteController?: RerouteController;
    rerouteState?: RerouteState;
    routeGet?: () => RouteBridgeRecord;
    routeGetCurrentStep?: () => RouteStep | null;
    routeGetNextStep?: () => RouteStep | null;
    routeAdvanceStep?: () => boolean;
    routeStop?: () => void;
    /** Takes a new route to the same destination; true once it is being followed. */
    routeSwapRoute?: (response: DirectionsResponse, reason: string) => boolean;
    ktRouteActive?: boolean;
    /** From the last fix to the current maneuver; written by the shell's guidance only. */
    _distanceToManeuverM?: number;
    currentDestination?: string | null;
    routeSetDestination?: (destination: LatLng) => boolean;
    /** Draws a GeoJSON line as the route. */
    mapDrawRoute?: (line: AdaptedRoute['geometry']) => boolean;
    /** A host page may offer these; none of the app's own does. */
    showMapView?: () => void;
    mapView?: () => void;
    setViewMode?: (mode: string) => void;
    currentHeading?: number;
    heading?: number;
    lastHeading?: number;
    currentSpeedMps?: number;
    speedMps?: number;
    /** Cancels what is being said and speaks the line. */
    voiceSpeak?: (line: string) => void;
    voiceStop?: () => void;
    _lastSpokenText?: string;
    navStopRoute?: () => Promise<void>;
    cleanSpokenDistanceV85A?: (line?: string) => string;
    formatFeetForSpeechV85A?: (feet: number) => string | null;
  }
}

declare global {
  interface Window {
    KTNav?: NavRecord;
    /** Loads the stored route and starts it from its first step. */
    KTNavLoadRoute?: () => void;
    ktLoadRoute?: () => void;
    /** Ends the route without a word. */
    KTNavEndRoute?: () => void;
    ktEndNav?: () => void;
    /** Ends the route as the driver asks for it, and says so. */
    ktEndRoute?: () => void;
    KTGuidanceEngine?: GuidanceEngine;
    KTManeuverHUD?: ManeuverHud;
    KTAudioGuidance?: { speak(line: string): void; canSpeak(key: string, cooldownMs: number): boolean };
    KTHoodRenderer?: { setState(state: string): void };
    __KT_SPOKEN_DISTANCE_ROUNDING_V85A__?: boolean;
  }
  interface WindowEventMap {
    'kt:routeStarted': CustomEvent;
    'kt:guidance:tick': CustomEvent<GuidanceTick>;
  }
}
