import { beginJourney, keepJourney, theJourney } from '../../browser/journey.ts';
import { isSilentSince } from '../../browser/weak-signal.ts';
import type { PhoneReading } from '../../lib/gps-fix.ts';
import type { FollowedRoute } from '../../lib/route/follow-route.ts';
import { goOn, type Journey, type Manner } from '../../lib/route/journey.ts';
import type { LastDriven } from '../../lib/route/parking.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { lengthOf, pointAlong } from '../../lib/route/route-progress.ts';
import type { RouteStep } from '../../lib/route/route-step.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { drive, own } from '../state/drive.ts';
import type { ActiveRoute, FeatureStep } from '../state/route.ts';
import { isNewName, type Maneuver, maneuverAt, type Waypoint } from './waypoint.ts';

const ARRIVED_M = 0.05 * METRES_PER_MILE;
/** Whoever still drives hasn't arrived so far away. */
const DRIVING_MPH = 10;
const ARRIVED_DRIVING_M = 30;
const LEAVES_FROM_MPH = 4;

const mine = own('place');

let lastDriven: LastDriven | null = null;
/** Where somebody was last under way on the drive that begins now; null on a new one. */
export const goOnFrom = (last: LastDriven | null) => void (lastDriven = last);

/** What comes after a new name goes before it. */
const stepFor = (maneuver: Maneuver, { distance, duration }: FeatureStep = {}): RouteStep => ({
  distance,
  duration,
  ...(isNewName(maneuver) && { maneuver: { type: 'new name' } }),
});

/** The drive ends where the line does, also when the destination lies back from the road. */
function wayAlong({ geometry, steps: told }: Pick<ActiveRoute, 'geometry' | 'steps'>, waypoints: readonly Waypoint[]): FollowedRoute {
  const maneuvers = waypoints.map((_, i) => maneuverAt(waypoints, i)!);
  const steps = maneuvers.slice(0, maneuvers.findIndex(({ isArrival }) => isArrival) + 1).map((maneuver, i) => stepFor(maneuver, told[i + 1]));
  const line = lineOf(geometry);
  const [lng, lat] = geometry.at(-1)!;
  return { steps, line, maneuversAlong: steps.map((_, i) => line.along[waypoints[i]!.point]!), destination: { lat, lng } };
}

/** A driver who was under way already may be anywhere on the line. */
export function beginFollowing(route: ActiveRoute, waypoints: readonly Waypoint[], isUnderWay: boolean): void {
  const way = waypoints.length ? wayAlong(route, waypoints) : null;
  keepJourney(way && beginJourney(way, { via: route.feature.via, lastDriven, comesBack: isUnderWay }));
  const journey = theJourney();
  mine.place = journey && !isUnderWay ? placeIn(journey) : null;
  // Who is there already arrives with the next fix.
  followFix(Date.now(), { mayArrive: () => false });
}

function placeIn({ way, where, isComingBack }: Journey): typeof mine.place {
  const alongM = where._lastRouteProgressM ?? 0;
  const road = way.maneuversAlong.findIndex((metres) => metres !== null && metres > alongM);
  const waypoint = where.stepIndex;
  const leftM = lengthOf(way.line) - alongM;
  // Who hasn't set out yet stands where the route begins, though no reading of theirs may be followed so far.
  const isAtStart = where.distanceToManeuverM === Infinity && !where.weakSignal && !isComingBack;
  const toWaypointM = isAtStart ? (way.maneuversAlong[waypoint] ?? Infinity) - alongM : where.distanceToManeuverM;
  return { waypoint, road: road < 0 ? waypoint : Math.min(road, waypoint), alongM, toWaypointM, leftM, weakSignal: where.weakSignal };
}

export const isSilent = (now?: number): boolean => isSilentSince(drive.reading?.ts, now);

/** What the phone told last; null where there is no signal. A place that was set by hand has no reading. */
function newestReading(now: number): PhoneReading | null {
  const { lat, lng, speedMph: speed, heading, accuracy } = drive.gps;
  if (isSilent(now)) return null;
  return drive.reading ?? { lat: lat!, lng: lng!, speed, heading, accuracy: accuracy ?? 0, ts: now };
}

/**
 * Moves the driver on along the line, by the last reading or, where there is no signal, by the time that has passed. Answers how
 * the drive has ended, if it has.
 */
export function followFix(now = Date.now(), manner: Manner = {}): Journey['end'] {
  const before = theJourney();
  if (!before || drive.gps.lat === null || drive.gps.lng === null) return null;
  const reading = newestReading(now);
  const mph = reading?.speed ?? before.where.speedMph;
  const arrivedM = mph > DRIVING_MPH ? ARRIVED_DRIVING_M : ARRIVED_M;
  const journey = goOn(before, reading, now, { arrivedM, leavesFromMph: LEAVES_FROM_MPH, ...manner });
  keepJourney(journey);
  lastDriven = journey.lastDriven;
  mine.place = placeIn(journey);
  return journey.end;
}

/** Nobody knows what a driver off the route has to do next. */
export const isOffRoute = (): boolean => !drive.reroute.hasNewWay && (drive.reroute.active || drive.reroute.offRouteSince !== null);

export function endFollowing(): void {
  mine.place = null;
  keepJourney(null);
}

/** Direction of the road where the driver is, along the route. */
export function routeCourse(): number | null {
  const journey = theJourney();
  return journey && mine.place ? pointAlong(journey.way.line, mine.place.alongM).heading : null;
}
