import { angleBetween, bearingBetween, distanceBetween, hasPosition, type LngLat, pointAt } from '../geo.ts';
import { MPH_PER_MPS } from '../units.ts';
import type { AdaptedRoute } from './directions.ts';
import type { ForwardOrigin, RerouteFix } from './reroute-controller.ts';
import { lineOf } from './route-line.ts';
import { pointAlong } from './route-progress.ts';
import type { RouteStep } from './route-step.ts';

/** What the page knows when the fix itself has no heading or speed: the first that is present counts. */
export interface KnownMotion {
  headings?: Array<number | null | undefined>;
  speedsMps?: Array<number | null | undefined>;
}

const LEAST_AHEAD_M = 12;
const MOST_AHEAD_M = 105;

export function metresAhead(mps: number): number {
  if (mps < 1) return LEAST_AHEAD_M;
  const metres = mps <= 18 ? 22 + 1.25 * mps : mps <= 35 ? 55 + 0.65 * mps : 78 + 0.35 * mps;
  return Math.min(MOST_AHEAD_M, metres);
}

const firstPresent = (values: Array<number | null | undefined>) => Number(values.find((value) => value != null) ?? Number.NaN);

export function forwardOrigin(fix: RerouteFix, reason: string, known: KnownMotion = {}): ForwardOrigin | null {
  const { lat, lng } = fix;
  if (!hasPosition(fix)) return null;
  const course = firstPresent([fix.heading, fix.bearing, fix.course, ...(known.headings ?? [])]);
  const heading = Number.isFinite(course) ? ((course % 360) + 360) % 360 : null;
  const ownSpeed = fix.speedMps ?? (fix.speed == null ? null : fix.speed / MPH_PER_MPS);
  const speedMps = Math.max(0, firstPresent([ownSpeed, ...(known.speedsMps ?? [])]) || 0);
  const ahead = heading === null ? 0 : metresAhead(speedMps);
  return {
    ...(heading === null ? { lat, lng } : pointAt(lat, lng, heading, ahead)),
    rawLat: lat,
    rawLng: lng,
    heading,
    speedMps,
    projected: heading !== null,
    metersAhead: ahead,
    reason,
  };
}

const MOVING_MPS = 1.5;
/** Farther away a route begins somewhere else, at the road next to a parking lot maybe. */
const BEGINS_WITHIN_M = MOST_AHEAD_M + 20;
const AHEAD_DEG = 45;
const BACK_DEG = 150;

export interface LeadIn {
  metres: number;
  seconds: number;
  /** Into the road in which the route begins, as a maneuver's modifier; null where it goes on along the driver's. */
  turn: string | null;
}

/** How whoever drives comes to the start of a route; null when it doesn't begin just ahead. */
export function leadInto(line: LngLat[], { rawLat, rawLng, heading, speedMps }: ForwardOrigin): LeadIn | null {
  const [start] = line;
  if (!start || heading === null || speedMps < MOVING_MPS) return null;
  const metres = distanceBetween(rawLat, rawLng, start[1], start[0]);
  if (metres > BEGINS_WITHIN_M || angleBetween(heading, bearingBetween(rawLat, rawLng, start[1], start[0])) > AHEAD_DEG) return null;
  return { metres, seconds: metres / speedMps, turn: turnBetween(heading, pointAlong(lineOf(line), 1).heading) };
}

/**
 * The route from where the driver is, who would otherwise be told to set out on it while driving. One that begins in a side
 * road begins with the turn into it.
 */
export function fromDriver(route: AdaptedRoute, origin: ForwardOrigin): AdaptedRoute {
  const { coordinates } = route.geometry;
  const lead = leadInto(coordinates, origin);
  const [first, ...legs] = route.legs;
  const [depart, ...steps] = first?.steps ?? [];
  if (!lead || !first || !depart) return route;

  const { metres, seconds, turn } = lead;
  const here: LngLat = [origin.rawLng, origin.rawLat];
  const begin: RouteStep[] = turn
    ? [
        { distance: metres, duration: seconds, maneuver: { type: 'depart', location: here } },
        { ...depart, maneuver: { type: 'turn', modifier: turn, location: coordinates[0] } },
      ]
    : [
        {
          ...depart,
          distance: metres + (depart.distance ?? 0),
          duration: seconds + (depart.duration ?? 0),
          maneuver: { ...depart.maneuver, location: here },
        },
      ];
  return {
    ...route,
    distance: route.distance + metres,
    duration: route.duration + seconds,
    geometry: { ...route.geometry, coordinates: [here, ...coordinates] },
    legs: [{ ...first, distance: first.distance + metres, duration: first.duration + seconds, steps: [...begin, ...steps] }, ...legs],
  };
}

function turnBetween(course: number, next: number): string | null {
  const angle = angleBetween(course, next);
  if (angle < AHEAD_DEG) return null;
  if (angle > BACK_DEG) return 'uturn';
  return (next - course + 360) % 360 < 180 ? 'right' : 'left';
}
