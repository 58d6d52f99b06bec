import type { LatLng, LngLat } from '../geo.ts';
import type { RouteStep } from './route-step.ts';

/** A route as the route service's answer is handed on to whoever takes a new route. */
export interface DirectionsResponse {
  routes: AdaptedRoute[];
  code?: string;
}

/** What the route service told of a route beyond its way. */
export interface RouteDetails {
  routeId?: string | null;
  name?: string;
  /** The kind of route, as the service names it. */
  routeType?: string;
  /** An alternative to the first route of its kind. */
  isAlternate?: boolean;
  tags?: string[];
  personality?: string;
  /** Miles, with one decimal. */
  distanceMi?: string;
  durationMin?: number;
  /** What the route was to avoid. */
  preferences: Record<string, boolean>;
}

export interface AdaptedRoute {
  distance: number;
  duration: number;
  geometry: { type: string; coordinates: LngLat[] };
  legs: Array<{ distance: number; duration: number; summary?: string; steps: RouteStep[] }>;
  _korvel?: RouteDetails;
  /** Where its legs meet. */
  via?: LatLng[];
}

/** Above this speed nobody can take a turn of which they have only just heard. */
export const TURNS_AT_ONCE_MPS = 5;

export interface RouteWishes {
  /** Degrees; the way in which the driver is going. */
  heading?: number | null;
  avoidHighways?: boolean;
  avoidTolls?: boolean;
  avoidFerries?: boolean;
  preferScenic?: boolean;
  /** The driver is too fast for a turn right after the start. */
  suppressImmediateTurn?: boolean;
  /** Places to pass on the way, in this order. */
  via?: LatLng[];
  /** So many metres before a place the way may turn off already, where it would otherwise come back from there. */
  viaWithin?: number;
  /** The places after this end that will be asked for next, so that a service can look for the whole way at once. */
  onward?: LatLng[];
  /** How long the driver has any use for an answer. */
  timeoutMs?: number;
}

/** Asks for a route between two points. */
export type RouteAdapter = (
  fromLat: number,
  fromLng: number,
  toLat: number,
  toLng: number,
  options?: RouteWishes,
) => Promise<DirectionsResponse>;
