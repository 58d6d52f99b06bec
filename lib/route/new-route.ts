import { isPosition } from '../geo.ts';
import type { DirectionsResponse } from './directions.ts';
import type { RouteRecord, StoredRoute } from './route-record.ts';
import { METRES_PER_MILE } from '../units.ts';

export interface NewRoute extends Omit<StoredRoute, 'destination'> {
  metres: number;
}

/** The first route of the route service's answer, or null when nobody could be guided along it. */
export function newRoute(response: DirectionsResponse | null | undefined): NewRoute | null {
  const route = response?.routes?.[0];
  const points = route?.geometry?.coordinates;
  const steps = route?.legs?.flatMap((leg) => leg.steps ?? []) ?? [];
  if (!route || !Array.isArray(points) || points.filter(isPosition).length < 2 || !steps.length) return null;
  return { points, steps, metres: route.distance, seconds: route.duration };
}

/** The stored record with a new way to its destination, so that a reload goes on along it. */
export function withNewRoute(record: RouteRecord, { points, steps, metres, seconds }: NewRoute): RouteRecord {
  const { legs: _, raw: __, ...kept } = record.selectedRoute ?? {};
  return {
    ...record,
    selectedRoute: {
      ...kept,
      geometry: { type: 'LineString', coordinates: points },
      steps,
      distanceMeters: metres,
      durationSeconds: seconds,
      distance: Math.round((metres / METRES_PER_MILE) * 10) / 10,
      duration: Math.round(seconds / 60),
    },
  };
}
