import { isSilentSince, showGuessedPlace } from '../../browser/weak-signal.ts';
import { distanceBetween } from '../../lib/geo.ts';
import { SHARP_M } from '../../lib/gps-fix.ts';
import { atStart, follow, type FollowedRoute, type Progress } from '../../lib/route/follow-route.ts';
import { guessedPlaceOf } from '../../lib/route/guessed-place.ts';
import { drivenBy, hasParked, type LastDriven } from '../../lib/route/parking.ts';
import { comeBy, placesOn } from '../../lib/route/places-ahead.ts';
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
/** Who is farther from the start has set out. */
const UNDER_WAY_M = 50;

const mine = own('place');
let way: FollowedRoute | null = null;
let progress: Progress | null = null;
/** Of a loop. */
let ahead = placesOn();

export const placesLeft = () => ahead.places;

let lastDriven: LastDriven | null = null;
/** Where somebody was last under way on the drive that begins now; null on a new one. */
export const goOnFrom = (last: LastDriven | null) => void (lastDriven = last);
export const hasParkedThere = (now = Date.now()): boolean => way !== null && !ahead.places.length && hasParked(way.destination, lastDriven, now, way.line);

/** What comes after a new name goes before it. */
const stepFor = (maneuver: Maneuver, { distance, duration }: FeatureStep = {}): RouteStep => ({ distance, duration, ...(isNewName(maneuver) && { maneuver: { type: 'new name' } }) });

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
  way = waypoints.length ? wayAlong(route, waypoints) : null;
  ahead = placesOn(route.feature.via);
  progress = { ...atStart(), lastTick: 0, ...(isUnderWay && { _lastProjTickAt: 0 }) };
  if (!isUnderWay) place(way?.maneuversAlong[0] ?? Number.POSITIVE_INFINITY);
  // Who is there already arrives with the next fix.
  if (followFix()) progress._arrivalFired = false;
}

function place(toWaypointM: number): void {
  if (!way || !progress) return;
  const alongM = progress._lastRouteProgressM ?? 0;
  const road = way.maneuversAlong.findIndex((metres) => metres !== null && metres > alongM);
  const waypoint = progress.stepIndex;
  mine.place = { waypoint, road: road < 0 ? waypoint : Math.min(road, waypoint), alongM, toWaypointM, leftM: lengthOf(way.line) - alongM, weakSignal: progress.weakSignal, isAstray: progress._whereabouts?.isAstray ?? false, hasSkipped: ahead.hasSkipped };
}

export const isSilent = (now?: number): boolean => isSilentSince(drive.reading?.ts, now);

/** Moves the driver on along the line, by the last fix or, where there is no signal, by the time that has passed. True when that brings them to the destination. */
export function followFix(now = Date.now()): boolean {
  const { lat, lng, speedMph, heading, accuracy } = drive.gps;
  if (!way || !progress || lat === null || lng === null) return false;
  const [startLng, startLat] = way.line.points[0]!;
  // Where a loop begins, it ends, too.
  if (progress._lastProjTickAt === 0 && distanceBetween(lat, lng, startLat, startLng) < UNDER_WAY_M) progress._lastProjTickAt = null;
  const sharp = { lat, lng, speed: speedMph, heading: heading ?? Number.NaN, accuracy: accuracy ?? 0 };
  // With a weak signal it matters what the phone didn't tell.
  const fix = isSilent(now) ? null : sharp.accuracy > SHARP_M && drive.reading ? drive.reading : sharp;
  // Where a loop begins, it ends, too, so being there says nothing before its last place.
  const destination = ahead.places.length ? null : way.destination;
  lastDriven = drivenBy(isSilent(now) ? null : drive.reading, lastDriven, now);
  const step = follow({ ...way, destination, arrivedM: speedMph > DRIVING_MPH ? ARRIVED_DRIVING_M : ARRIVED_M }, progress, fix, now);
  progress = step.progress;
  if (fix) ahead = comeBy(ahead, progress._lastRouteProgressM ?? 0, { lat, lng, ts: now });
  place(progress.distanceToManeuverM);
  showGuessedPlace(guessedPlaceOf({ way, where: progress }));
  return step.arrived;
}

export function endFollowing(): void {
  way = progress = mine.place = null;
  ahead = placesOn();
  showGuessedPlace(null);
}

/** Direction of the road where the driver is, along the route. */
export const routeCourse = (): number | null => (way && mine.place ? pointAlong(way.line, mine.place.alongM).heading : null);
