import { distanceBetween, hasPosition, type LatLng, type LngLat } from '../geo.ts';
import { type PhoneReading, SHARP_M, withOwnMotion } from '../gps-fix.ts';
import { atStart, follow, type FollowedRoute, type Progress } from './follow-route.ts';
import { BESIDE_UP_TO_M, isOffRoute, type Leaving, leavingBy, mayGoBeside, onTheRoute } from './leaving.ts';
import { drivenBy, hasParked, type LastDriven } from './parking.ts';
import { comeBy, type PlacesAhead, placesOn } from './places-ahead.ts';
import type { RerouteFix, RouteGeometry } from './reroute-controller.ts';
import { isAgainst, keepsTo } from './reroute-distance.ts';
import type { RouteLine } from './route-line.ts';
import { placeOn } from './route-place.ts';
import { lengthOf, pointAlong } from './route-progress.ts';
import type { RouteRecord } from './route-record.ts';

/**
 * A drive along a route, the same for all apps: where the driver is on it, whether they have left it, and whether it is over.
 * Pages draw, speak and fetch by it. Never changed in place: each reading makes a new one.
 */
export interface Journey {
  readonly way: FollowedRoute;
  readonly where: Progress;
  readonly leaving: Leaving;
  /** Of a loop. */
  readonly ahead: PlacesAhead;
  readonly lastDriven: LastDriven | null;
  readonly end: 'arrived' | 'parked' | null;
  /** The page was opened on the way, and no reading has shown the driver on the route since. */
  readonly isComingBack: boolean;
  /** The last good readings: they tell how fast a phone goes that doesn't say so itself. */
  readonly lately: readonly PhoneReading[];
}

/** How far along the line a driver was last seen, and when. */
export interface Driven {
  along: number;
  at: number;
}

export interface Beginning {
  via?: RouteRecord['via'];
  lastDriven?: LastDriven | null;
  /** The driver was on the way already when the page opened, and may be anywhere on it by now. */
  comesBack?: boolean;
  /** What is known of how far they had come. */
  driven?: Driven | null;
  /** How fast the driver was on the route before this one. */
  mph?: number;
}

export const setOut = (way: FollowedRoute, { via, lastDriven = null, comesBack = false, driven = null, mph = 0 }: Beginning = {}): Journey => ({
  way,
  where: { ...atStart(), lastTick: 0, speedMph: mph, ...(comesBack && { _lastProjTickAt: driven?.at ?? 0, _lastRouteProgressM: driven?.along ?? null }) },
  leaving: onTheRoute(),
  ahead: placesOn(via, driven?.along),
  lastDriven,
  end: null,
  isComingBack: comesBack,
  lately: [],
});

export interface Manner {
  /** The drive is over within so many metres of the destination. */
  arrivedM?: number;
  /** Drivers who are no faster don't begin to leave the route, unless they have come back to the page and may be anywhere. */
  leavesFromMph?: number;
  /** Asked once the driver is at the destination, with the share of the route that they have driven. */
  mayArrive?: (at: LatLng, share: number) => boolean;
}

/** Null before any reading has shown the driver on the route. */
export function lastSeen({ where }: Journey): Driven | null {
  const { _whereabouts: guessed, _lastRouteProgressM: along, _lastProjTickAt: at } = where;
  if (guessed) return { along: guessed.seenAlong, at: guessed.seenAt };
  return along === null || !at ? null : { along, at };
}

/** Farther than this from the start a driver has set out. */
const UNDER_WAY_M = 50;
const MOST_KEPT = 5;

/** What the next reading makes of a journey or, without one, the time that has passed. */
export function goOn(
  journey: Journey,
  told: PhoneReading | null,
  now: number,
  { arrivedM, leavesFromMph, mayArrive = () => true }: Manner = {},
): Journey {
  const { way, where, lately, end } = journey;
  // A loop ends where it begins, so being there says nothing before its last place.
  const destination = journey.ahead.places.length ? null : way.destination;
  if (!end && hasParked(destination, journey.lastDriven, now, way.line)) return { ...journey, end: 'parked' };
  const isSharp = told !== null && told.accuracy <= SHARP_M;
  const reading = isSharp ? withOwnMotion(told, lately) : told;

  const before = isBackAtStart(journey, reading) ? { ...where, _lastProjTickAt: null } : where;
  const { progress, arrived } = follow({ ...way, destination, arrivedM, onLineM: journey.leaving.isBeside ? BESIDE_UP_TO_M : undefined }, before, reading, now);
  const along = progress._lastRouteProgressM ?? 0;
  const isThere = arrived && mayArrive(reading ?? pointAlong(way.line, along), along / lengthOf(way.line));
  const after: Journey = {
    way,
    where: { ...progress, _arrivalFired: isThere || end === 'arrived' },
    leaving: journey.leaving,
    ahead: reading ? comeBy(journey.ahead, along, { ...reading, ts: now }) : journey.ahead,
    lastDriven: drivenBy(reading, journey.lastDriven, now),
    end: end ?? (isThere ? 'arrived' : null),
    isComingBack: journey.isComingBack && progress._lastProjTickAt !== now,
    lately: isSharp ? [...lately.slice(1 - MOST_KEPT), told] : lately,
  };
  return reading ? lookAt(after, reading, now, after.isComingBack ? undefined : leavesFromMph) : after;
}

/** Whether the driver has come far enough to be on the way. */
export const hasSetOut = ({ where }: Pick<Journey, 'where'>): boolean => (where._lastRouteProgressM ?? 0) >= UNDER_WAY_M;

/** While readings wander it takes a few readings after a turn until they show whether the driver has made it. */
const IN_DOUBT_S = 10;
const DOUBTFUL = 0.5;

export const isTurnInDoubt = ({ where: { _whereabouts, _steadied, _secsSinceTurn } }: Journey): boolean =>
  _secsSinceTurn < IN_DOUBT_S && ((_whereabouts ?? _steadied)?.misfit ?? 0) > DOUBTFUL;

/** Where a driver who comes back most likely is, by an old position. Their first reading may still find them anywhere. */
export function guessFrom(journey: Journey, at: LatLng, now: number): Journey {
  const reading = { ...at, speed: 0, heading: null, accuracy: 0, ts: now };
  const { where } = goOn(journey, reading, now, { mayArrive: () => false });
  return { ...journey, where: { ...where, _lastProjTickAt: journey.where._lastProjTickAt, _turnCompletedAt: null } };
}

/** Where a loop begins, it ends, too. */
function isBackAtStart({ way, where }: Journey, reading: PhoneReading | null): boolean {
  const start = way.line.points[0];
  if (!reading || !start || where._lastProjTickAt !== 0) return false;
  return distanceBetween(reading.lat, reading.lng, start[1], start[0]) < UNDER_WAY_M;
}

/** What a position from any feed tells of whether the driver has left the route. Where on it they are stays as it was. */
export function lookAt(journey: Journey, fix: RerouteFix, now: number, leavesFromMph?: number): Journey {
  const { way, where, ahead } = journey;
  if (!hasPosition(fix)) return journey;
  const isElsewhere = ahead.hasSkipped || where._whereabouts?.isAstray === true;
  const leaving = leavingBy(journey.leaving, fix, { line: way.line, next: nextPlace(journey), isElsewhere }, now, leavesFromMph);
  return leaving === journey.leaving ? journey : { ...journey, leaving };
}

/**
 * Whoever has left the route on a road that the map lacks would be led back to it for ever. When the new way is the one that they
 * have, they count as being on it until they go elsewhere. Null for all others.
 */
export function goOnBeside(journey: Journey, found: RouteGeometry, { lat, lng, heading = null }: RerouteFix): Journey | null {
  const { leaving, way } = journey;
  const { points } = way.line;
  if (!isOffRoute(leaving) || !mayGoBeside(leaving.metres ?? 0) || isAgainst(lat, lng, heading, points) || !keepsTo(found, points)) return null;
  return { ...journey, leaving: { ...onTheRoute(), metres: leaving.metres, checkedAt: leaving.checkedAt, isBeside: true } };
}

/** A driver's place on the line of their route. */
export interface OnRoute {
  line: RouteLine;
  along: number;
}

const BACK_M = 50;
const ON_M = 150;

/**
 * Where on the route a position lies that may be newer than the journey; a weak one shows less than the journey knows. Null for
 * who has left the route or missed a turn of it, and for who has yet to come to it.
 */
export function placeOnRoute({ way: { line }, where, leaving }: Journey, at: LatLng): OnRoute | null {
  const last = where._lastRouteProgressM;
  if (last === null || leaving.isPast || isOffRoute(leaving)) return null;
  if (where._whereabouts) return { line, along: last };
  const place = placeOn(line, at, null, { from: last - BACK_M, to: last + ON_M, along: last });
  return { line, along: place && place.along >= last - BACK_M && place.along <= last + ON_M ? place.along : last };
}

/** Whoever has yet to set out may still be looking for the way to the first maneuver. */
function nextPlace({ way, where }: Journey): LngLat | null {
  const metres = way.maneuversAlong[where.stepIndex] ?? null;
  if (metres === null || (where.stepIndex === 0 && !hasSetOut({ where }))) return null;
  const { lat, lng } = pointAlong(way.line, metres);
  return [lng, lat];
}

/** Somebody says that the driver is on the way to the next step already, which holds against the readings. Null on the last one. */
export function skipStep(journey: Journey, now: number): Journey | null {
  const { way, where } = journey;
  const stepIndex = where.stepIndex + 1;
  return stepIndex < way.steps.length ? { ...journey, where: { ...where, stepIndex, _heldStep: stepIndex, _turnCompletedAt: now } } : null;
}
