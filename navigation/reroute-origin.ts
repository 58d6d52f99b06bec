/*
 * Works out where a new route should start and ties the route that comes back to the driver's real
 * place. forwardOrigin turns a fix into a start some way ahead, keeping the raw position beside
 * it; fromDriver later uses that raw position, heading and speed to put the missing stretch in
 * front of the route. Neither keeps state or changes what it is given.
 */
import { angleBetween, bearingBetween, distanceBetween, hasPosition, type LngLat, pointAt } from '../lib/geo.ts';
import type { AdaptedRoute } from '../lib/route/directions.ts';
import { lineOf } from '../lib/route/route-line.ts';
import { pointAlong } from '../lib/route/route-progress.ts';
import type { ForwardOrigin, RerouteFix } from '../lib/route/reroute-controller.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import { MPH_PER_MPS } from '../lib/units.ts';

/** What the page knows when the fix itself has no heading or speed: the first that is present counts. */
export interface KnownMotion {
  headings?: Array<number | null | undefined>;
  speedsMps?: Array<number | null | undefined>;
}

const LEAST_AHEAD_M = 12;
const MOST_AHEAD_M = 105;

/**
 * Metres for a speed in m/s, stepping up between bands: 18 gives 44.5, while 20 gives 68.
 */
export function metresAhead(mps: number): number {
  if (mps < 1) return LEAST_AHEAD_M;
  const metres = mps <= 18 ? 22 + 1.25 * mps : mps <= 35 ? 55 + 0.65 * mps : 78 + 0.35 * mps;
  return Math.min(MOST_AHEAD_M, metres);
}

/**
 * Only null and undefined are passed over. A NaN counts as present and ends the search, and
 * finding nothing gives NaN too.
 */
const firstPresent = (values: Array<number | null | undefined>) => Number(values.find((value) => value != null) ?? Number.NaN);

export function forwardOrigin(fix: RerouteFix, reason: string, known: KnownMotion = {}): ForwardOrigin | null {
  const { lat, lng } = fix;
  if (!hasPosition(fix)) return null;
  const course = firstPresent([fix.heading, fix.bearing, fix.course, ...(known.headings ?? [])]);
  // The second modulo is for negative angles: -10 stays -10 after the first, then becomes 350.
  const heading = Number.isFinite(course) ? ((course % 360) + 360) % 360 : null;
  const ownSpeed = fix.speedMps ?? (fix.speed == null ? null : fix.speed / MPH_PER_MPS);
  // An unknown speed becomes 0, as does a negative one.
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

/**
 * The route from where the driver is, who would otherwise be told to set out on it while driving. One that begins in a side
 * road begins with the turn into it.
 */
export function fromDriver(route: AdaptedRoute, { rawLat, rawLng, heading, speedMps }: ForwardOrigin): AdaptedRoute {
  const { coordinates } = route.geometry;
  const [start] = coordinates;
  const [first, ...legs] = route.legs;
  const [depart, ...steps] = first?.steps ?? [];
  // The lowest speed also keeps the division below from running towards infinity.
  if (!start || !first || !depart || heading === null || speedMps < MOVING_MPS) return route;
  const metres = distanceBetween(rawLat, rawLng, start[1], start[0]);
  // The start must lie ahead as well as near, or the added stretch would lead the driver
  // backwards.
  if (metres > BEGINS_WITHIN_M || angleBetween(heading, bearingBetween(rawLat, rawLng, start[1], start[0])) > AHEAD_DEG) return route;

  const seconds = metres / speedMps;
  const here: LngLat = [rawLng, rawLat];
  const turn = turnBetween(heading, pointAlong(lineOf(coordinates), 1).heading);
  // With a turn, the stretch becomes a step of its own and the old departure becomes the turn at
  // the route's start. Without one, the departure grows: 60 m at 15 m/s adds 60 m and 4 s to it.
  const begin: RouteStep[] = turn
    ? [
        { distance: metres, duration: seconds, maneuver: { type: 'depart', location: here } },
        { ...depart, maneuver: { type: 'turn', modifier: turn, location: start } },
      ]
    : [
        {
          ...depart,
          distance: metres + (depart.distance ?? 0),
          duration: seconds + (depart.duration ?? 0),
          maneuver: { ...depart.maneuver, location: here },
        },
      ];
  // Route, first leg and steps all grow by the same stretch, so their totals still agree.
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
  // Going 350 with the road at 80, the difference wraps to 90, which is right; from 90 to 0 it is
  // 270, which is left.
  return (next - course + 360) % 360 < 180 ? 'right' : 'left';
}
