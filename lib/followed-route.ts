import type { LngLat } from './geo.ts';
import type { RouteStep } from './route-step.ts';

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
