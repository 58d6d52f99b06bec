import type { LngLat } from '../geo.ts';
import { type AnyFix, mphOf, SHARP_M } from '../gps-fix.ts';
import type { Deviation, RerouteFix } from './reroute-controller.ts';
import { AGAINST_MPH, astrayFrom, distanceToRouteMeters, isAgainst, isPastManeuver, isWith } from './reroute-distance.ts';
import type { RouteLine } from './route-line.ts';

/** Whether a driver has left their route, as far as the readings show. Never changed in place. */
export interface Leaving extends Deviation {
  /** From the last reading looked at to the route's line; null before the first. */
  metres: number | null;
  checkedAt: number;
  /** Since when the driver has been going another way than the line beside them. */
  astraySince: number | null;
  /** For how long the driver has been driving along beside the line, lately. */
  besideMs: number;
  /** The next maneuver, or the way there, lies behind the driver: nobody should hear or read of it any more. */
  isPast: boolean;
  /** The only way from where the driver is was the one that they have: the map lacks their road, and they count as being on the route. */
  isBeside: boolean;
}

export const onTheRoute = (): Leaving => ({
  status: 'ON_ROUTE',
  offRouteSince: null,
  majorSince: null,
  metres: null,
  checkedAt: 0,
  astraySince: null,
  besideMs: 0,
  isPast: false,
  isBeside: false,
});

export const isOffRoute = ({ status }: Deviation): boolean => status === 'OFF_ROUTE' || status === 'MAJOR_DEVIATION';

export interface Followed {
  line: RouteLine;
  /** Where the next maneuver is; null for who has yet to set out, and may still be looking for the way to the line. */
  next: LngLat | null;
  /** The readings show the driver on no part of the route that they can have come to. */
  isElsewhere: boolean;
}

const CHECK_INTERVAL_MS = 500;

/**
 * What another reading, of whatever feed, tells of it. Drivers who are no faster than `leavesFromMph` don't begin to leave the
 * route, but stay off it.
 */
export function leavingBy(before: Leaving, fix: RerouteFix, { line, next, isElsewhere }: Followed, now: number, leavesFromMph = -1): Leaving {
  // The phone's clock may have been put back: until it is as late again, nothing would seem to take long enough.
  const known = now < before.checkedAt ? { ...onTheRoute(), isPast: before.isPast } : before;
  if (now - known.checkedAt < CHECK_INTERVAL_MS) return known;
  const mph = mphOf(fix as AnyFix);
  const doubtM = doubtOf(fix);
  const offLine = Math.max(0, distanceToRouteMeters(fix.lat, fix.lng, line.points) - doubtM);
  const isBeside = known.isBeside && (doubtM > 0 || mayGoBeside(offLine));
  const metres = isBeside ? 0 : offLine;
  const goesBack = !doubtM && metres <= OFF_ROUTE_M && (mph ?? 0) >= AGAINST_MPH && isAgainst(fix.lat, fix.lng, fix.heading || null, line.points);
  const wasAstray = isOffRoute(known) && known.astraySince !== null;
  const astraySince = !doubtM && goesAnotherWay(fix, mph ?? 0, metres, line.points, wasAstray) ? (known.astraySince ?? now) : null;
  const besideMs = drivenBeside(known, mph ?? 0, metres, now);
  const isAway = isElsewhere || isSurelyAstray(astraySince, metres, now) || besideMs >= BESIDE_MS;
  // The course of who stands at a light is anything.
  const seen = (mph ?? MOVING_MPH) < MOVING_MPH ? { ...fix, heading: null } : fix;
  const isPast = isAway || goesBack || (next ? (isPastManeuver(seen, offLine, next, isBeside) ?? known.isPast) : false);
  const isTooSlow = mph !== undefined && mph <= leavesFromMph && !isOffRoute(known);
  // Who surely goes another way is off it, however near to the line.
  const counted = isTooSlow ? Math.min(OFF_ROUTE_M, metres) : isAway ? Math.max(OFF_ROUTE_M + 1, metres) : metres;
  return { ...classify(known, counted, now), metres: offLine, checkedAt: now, astraySince, besideMs, isPast, isBeside: isBeside && !isAway };
}

/** So many metres nearer to the route than a weak reading says the driver may be. */
function doubtOf({ accuracy }: RerouteFix): number {
  if (accuracy === undefined) return 0;
  const metres = accuracy || Number.POSITIVE_INFINITY;
  return metres > SHARP_M ? 2 * metres : 0;
}

/** Who drives so far beside the line in another direction has missed a ramp that still runs along the road. */
const ASTRAY_FROM_M = 25;
const ASTRAY_DEG = 20;
const ASTRAY_MPH = 20;
const ASTRAY_MS = 2000;
/** Who drives their own route the wrong way round may still be turning. */
const AGAINST_MS = 4000;
const MOVING_MPH = 3;

/**
 * Whether a driver near the line goes another way than it does. Who has left it that way is off it until they go along it again:
 * also at a light, where their course tells nothing, and at a corner of the route that they come by.
 */
function goesAnotherWay({ lat, lng, heading }: RerouteFix, mph: number, metres: number, line: ReadonlyArray<LngLat>, wasOff: boolean): boolean {
  const isNear = metres < ASTRAY_FROM_M;
  if (wasOff && (mph < MOVING_MPH || !heading)) return true;
  if (!heading || (!wasOff && mph < (isNear ? AGAINST_MPH : ASTRAY_MPH))) return false;
  if (isNear) return wasOff ? !isWith(lat, lng, heading, line) : isAgainst(lat, lng, heading, line);
  return astrayFrom(lat, lng, heading, line) > ASTRAY_DEG;
}

const isSurelyAstray = (since: number | null, metres: number, now: number) =>
  since !== null && now - since >= (metres < ASTRAY_FROM_M ? AGAINST_MS : ASTRAY_MS);

/** Whoever drives along so far beside the line, where soon no turn is called any more, is on another street. */
const BESIDE_FROM_M = 55;
const BESIDE_MS = 8000;
/** Slower, they may be looking for a pump or the way out of a parking lot. */
const BESIDE_MPH = 10;
/** Readings wander: a few that lie nearer are no way back yet. */
const MOST_BESIDE_MS = 10_000;
const LONGEST_CHECK_MS = 2000;

/** Who stands there, at a light or a pump, goes neither on nor back. */
function drivenBeside({ besideMs, checkedAt }: Leaving, mph: number, metres: number, now: number): number {
  if (metres <= ON_ROUTE_M) return 0;
  if (mph < BESIDE_MPH) return besideMs;
  const ms = Math.min(now - checkedAt, LONGEST_CHECK_MS);
  return Math.min(MOST_BESIDE_MS, Math.max(0, besideMs + (metres > BESIDE_FROM_M ? ms : -ms)));
}

const ON_ROUTE_M = 35;
/** Farther off, a road that the map lacks leads elsewhere. */
export const BESIDE_UP_TO_M = 140;
/** Who comes to the line itself is on roads again that the map knows. */
export const mayGoBeside = (metres: number): boolean => metres > ON_ROUTE_M && metres <= BESIDE_UP_TO_M;

/** Farther from the line than this the driver is off the route. */
const OFF_ROUTE_M = 75;
/** So near, it begins anew how long the driver has been far off the route. */
const NEAR_ROUTE_M = 140;
const MAJOR_M = 240;
const MAJOR_TIME_MS = 6000;

/** Sorts a distance from the route line (metres, may be infinite) into its class. */
export function classify({ offRouteSince, majorSince }: Deviation, metres: number, now: number): Deviation {
  if (!Number.isFinite(metres)) return { status: 'ON_ROUTE', offRouteSince, majorSince };
  if (metres <= OFF_ROUTE_M) {
    return { status: metres <= ON_ROUTE_M ? 'ON_ROUTE' : 'MINOR_DEVIATION', offRouteSince: null, majorSince: null };
  }
  if (metres < MAJOR_M) {
    return {
      status: 'OFF_ROUTE',
      offRouteSince: offRouteSince ?? now,
      majorSince: metres <= NEAR_ROUTE_M ? null : majorSince,
    };
  }
  // A jump straight out here may be a bad reading, so it doesn't start the off-route time.
  const since = majorSince ?? now;
  return { status: now - since >= MAJOR_TIME_MS ? 'MAJOR_DEVIATION' : 'OFF_ROUTE', offRouteSince, majorSince: since };
}

const OFF_ROUTE_PERSIST_MS = 450;
const MAJOR_ROUTE_PERSIST_MS = 250;

/** The driver has been off the route for long enough to want a new one. */
export function wantsReroute({ status, offRouteSince, majorSince }: Deviation, now: number): boolean {
  const lasts = (since: number | null, ms: number) => since !== null && now - since >= ms;
  if (status === 'OFF_ROUTE') return lasts(offRouteSince, OFF_ROUTE_PERSIST_MS);
  return status === 'MAJOR_DEVIATION' && lasts(majorSince, MAJOR_ROUTE_PERSIST_MS);
}
