import { bearingBetween, type LatLng, type LngLat } from '../geo.ts';
import type { AdaptedRoute } from './directions.ts';
import { lineOf } from './route-line.ts';
import { lengthOf, pointAlong } from './route-progress.ts';
import { maneuverType, type RouteStep } from './route-step.ts';

/** Within so many metres of a place on the way a driver has passed it, be it on another road. */
export const PASSED_M = 400;

/** A line runs on past the antimeridian; a position doesn't. */
export function endOf({ geometry }: AdaptedRoute): LatLng {
  const [lng, lat] = geometry.coordinates.at(-1)!;
  return { lat, lng: lng - 360 * Math.round(lng / 360) };
}

/** In which direction the driver comes in at the end of a route; null when its line doesn't tell. */
export function arrivalCourse({ geometry: { coordinates } }: AdaptedRoute): number | null {
  const end = coordinates.at(-1);
  const before = end && coordinates.findLast(([lng, lat]) => lng !== end[0] || lat !== end[1]);
  return end && before ? bearingBetween(before[1], before[0], end[1], end[0]) : null;
}

/**
 * One route out of several that follow each other, a leg for each. Nobody stops where they meet, so there is no arrival
 * and no departure: the road before goes on.
 */
export function joinRoutes(routes: AdaptedRoute[]): AdaptedRoute {
  const legs: AdaptedRoute['legs'] = [];
  let before: RouteStep | undefined;
  for (const [i, { distance, duration, legs: own }] of routes.entries()) {
    const steps = own.flatMap((leg) => leg.steps.map((step) => ({ ...step })));
    if (i < routes.length - 1 && maneuverType(steps.at(-1) ?? {}) === 'arrive') steps.pop();
    if (before && maneuverType(steps[0] ?? {}) === 'depart') {
      const departure = steps.shift()!;
      before.distance = (before.distance ?? 0) + (departure.distance ?? 0);
      before.duration = (before.duration ?? 0) + (departure.duration ?? 0);
    }
    before = steps.at(-1) ?? before;
    legs.push({ distance, duration, summary: own[0]?.summary ?? '', steps });
  }
  const sum = (of: (route: AdaptedRoute) => number) => routes.reduce((total, route) => total + of(route), 0);
  return {
    ...routes[0]!,
    distance: sum(({ distance }) => distance),
    duration: sum(({ duration }) => duration),
    geometry: { type: 'LineString', coordinates: routes.flatMap(({ geometry }, i) => geometry.coordinates.slice(i ? 1 : 0)) },
    legs,
    via: routes.slice(0, -1).map(endOf),
  };
}

/** Where a route's legs meet, and how many metres of it lie before each of these places. */
export function placesOf({ via = [], legs }: AdaptedRoute): Array<LatLng & { along: number }> {
  let along = 0;
  return via.map((place, i) => ({ ...place, along: (along += legs[i]!.distance) }));
}

/** The beginning of a route with one leg, so many metres long. */
export function cutRoute(route: AdaptedRoute, metres: number): AdaptedRoute {
  const line = lineOf(route.geometry.coordinates);
  const distance = (route.distance * metres) / lengthOf(line);
  const { lat, lng } = pointAlong(line, metres);
  const coordinates: LngLat[] = [...route.geometry.coordinates.filter((_, i) => line.along[i]! < metres), [lng, lat]];
  let [begun, duration] = [0, 0];
  const steps = route.legs[0]!.steps.flatMap((step) => {
    const length = step.distance ?? 0;
    const part = length ? Math.min(1, (distance - begun) / length) : 0;
    begun += length;
    if (part <= 0) return [];
    duration += (step.duration ?? 0) * part;
    return [{ ...step, distance: length * part, duration: (step.duration ?? 0) * part }];
  });
  return { ...route, distance, duration, geometry: { type: 'LineString', coordinates }, legs: [{ ...route.legs[0]!, distance, duration, steps }] };
}
