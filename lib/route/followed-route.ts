import type { LngLat } from '../geo.ts';
import type { RouteStep } from './route-step.ts';
import type { Whereabouts } from './whereabouts.ts';

export interface NavDestination {
  lat: number;
  lng: number;
  name: string;
  address?: string;
}

/** What is known of the way to the next maneuver while the signal is weak. */
export interface WeakSignal {
  /** Set while nobody knows the distance: it is no less than that. Infinite where not even that is known, and nothing counts as near. */
  atLeastM: number | null;
  /** The driver may not have come to the maneuver before yet. */
  isNextUnsure: boolean;
}

/** The route being followed on the main map page. */
export interface NavRecord {
  active: boolean;
  steps: RouteStep[];
  geometry: LngLat[];
  /** The step whose maneuver is being approached. */
  stepIndex: number;
  destination: NavDestination | null;
  /** -1 until a maneuver has been announced. */
  lastSpokenStep: number;
  lastTick: number;
  /** By road, from the last fix to the current maneuver; infinite when nobody knows. */
  distanceToManeuverM: number;
  /** Set while the phone knows only roughly where it is. */
  weakSignal?: WeakSignal | null;
  /** Miles per hour as the phone tells them or, where it doesn't, as the driver comes along. */
  speedMph?: number;
  /** Where the driver may be while the signal is weak. */
  _whereabouts?: Whereabouts | null;
  /** What the last fixes together tell of the driver's place, while none of them is exact. */
  _steadied?: Whereabouts | null;
  /** Travel time of the whole route as its service gave it. */
  routeSeconds?: number;
  _routeStartedAt?: number;
  /** When the driver was first seen standing; null while they move or nobody knows. */
  _standsSince?: number | null;
  /** Somebody has said that the driver is on the way to this step, which holds against the readings. */
  _heldStep?: number;
  /** The step that was ahead when a good reading last showed the driver. */
  _seenStep?: number;
  _turnCompletedAt?: number | null;
  _secsSinceTurn?: number;
  _arrivalFired?: boolean;
  _lastRouteProgressM?: number | null;
  _lastProjTickAt?: number | null;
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
  /** By road; infinite when nobody knows. */
  distanceToManeuverM?: number;
  /** Set while the phone knows only roughly where it is. */
  weakSignal?: WeakSignal | null;
  /** The driver has left the route, and there is no new one yet. */
  isOffRoute?: boolean;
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
  /** By road; infinite when nobody knows. */
  distanceToManeuverM: number;
  /** Metres and seconds left to the destination. */
  remainingDistance: number;
  remainingSeconds: number;
  remainingMinutes: number;
  /** ISO text; null without a route. */
  eta: string | null;
}
