import type { LngLat } from './geo.ts';
import type { RouteStep } from './route-step.ts';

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

/** Asks for a route between two points; of the options it sends the heading and the preferences. */
export type RouteAdapter = (
  fromLat: number,
  fromLng: number,
  toLat: number,
  toLng: number,
  options?: { heading?: number | null; avoidHighways?: boolean; avoidTolls?: boolean; avoidFerries?: boolean; preferScenic?: boolean },
) => Promise<DirectionsResponse>;
