import { isPosition } from '../geo.ts';
import { METRES_PER_MILE } from '../units.ts';
import type { DirectionsResponse } from './directions.ts';
import { placesOf } from './joined-route.ts';
import type { RouteRecord, StoredRoute } from './route-record.ts';

export interface NewRoute extends Omit<StoredRoute, 'destination'> {
  metres: number;
  /** Where a loop still turns. */
  via?: RouteRecord['via'];
}

/** The first route of the route service's answer, or null when nobody could be guided along it. */
export function newRoute(response: DirectionsResponse | null | undefined): NewRoute | null {
  const route = response?.routes?.[0];
  const points = route?.geometry?.coordinates;
  const steps = route?.legs?.flatMap((leg) => leg.steps ?? []) ?? [];
  if (!route || !Array.isArray(points) || points.filter(isPosition).length < 2 || !steps.length) return null;
  return { points, steps, metres: route.distance, seconds: route.duration, via: route.via && placesOf(route) };
}

/** The stored record with a new way to its destination, so that a reload goes on along it. */
export function withNewRoute(record: RouteRecord, { points, steps, metres, seconds, via }: NewRoute): RouteRecord {
  const { legs: _, raw: __, ...kept } = record.selectedRoute ?? {};
  return {
    ...record,
    via,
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
