import { angleBetween, bearingBetween, distanceBetween } from '../geo.ts';
import { type PhoneReading, SHARP_M } from '../gps-fix.ts';
import { MPH_PER_MPS } from '../units.ts';
import { isAtDestination, isNextDoor, type RouteEnd } from './arrival.ts';
import type { NavRecord } from './followed-route.ts';
import type { RouteLine } from './route-line.ts';
import { type Expected, type Place, placeOn } from './route-place.ts';
import { lengthOf, pointAlong } from './route-progress.ts';
import { isNameChange, maneuverType, type RouteStep } from './route-step.ts';
import { around, type Whereabouts, whereaboutsAfter } from './whereabouts.ts';

/*
 * Follows a driver along a route. In go the route, what was known of the driver before, and the phone's next reading or none; out
 * come the next maneuver, how far it is by road, and whether the driver is at the destination.
 * A good reading, a fix, shows the driver's place on the line. A weak one only narrows down their whereabouts, a stretch of it that
 * grows while the phone is silent. A distance that nobody knows is infinite.
 */

export interface FollowedRoute extends RouteEnd {
  steps: RouteStep[];
  /** Metres along the line to each step's maneuver; null for a step without a place. */
  maneuversAlong: Array<number | null>;
  /** So near to the line the driver is on it; 60 unless told otherwise. */
  onLineM?: number;
}

/** How far the driver has come, under the names of the published record. */
export type Progress = Required<
  Pick<
    NavRecord,
    | 'stepIndex'
    | 'lastTick'
    | 'distanceToManeuverM'
    | 'speedMph'
    | 'weakSignal'
    | '_standsSince'
    | '_whereabouts'
    | '_steadied'
    | '_heldStep'
    | '_seenStep'
    | '_turnCompletedAt'
    | '_secsSinceTurn'
    | '_arrivalFired'
    | '_lastRouteProgressM'
    | '_lastProjTickAt'
  >
>;

export const atStart = (): Omit<Progress, 'lastTick'> => ({
  stepIndex: 0,
  distanceToManeuverM: Number.POSITIVE_INFINITY,
  weakSignal: null,
  speedMph: 0,
  _standsSince: null,
  _whereabouts: null,
  _steadied: null,
  _heldStep: 0,
  _seenStep: 0,
  _turnCompletedAt: null,
  _secsSinceTurn: Number.POSITIVE_INFINITY,
  _arrivalFired: false,
  _lastRouteProgressM: null,
  _lastProjTickAt: null,
});

type Reading = Omit<PhoneReading, 'heading' | 'accuracy' | 'ts'> & Partial<Pick<PhoneReading, 'heading' | 'accuracy'>>;

/** Farther from the line the driver is somewhere else, and stays where they were last seen on it. */
const ON_LINE_M = 60;

const onLineOf = ({ onLineM = ON_LINE_M }: FollowedRoute) => onLineM;

const isSharp = ({ accuracy = 0 }: Reading) => accuracy <= SHARP_M;

/** How far a reading brings the driver, or the time since the last one, and whether it is the first at the destination. */
export function follow(route: FollowedRoute, before: Progress, fix: Reading | null, now: number): { progress: Progress; arrived: boolean } {
  return fix && isSharp(fix) ? followFix(route, before, fix, now) : followWeak(route, before, fix, now);
}

function followFix(route: FollowedRoute, before: Progress, fix: Reading, now: number): { progress: Progress; arrived: boolean } {
  const expected = expectedPlace(before, fix, now);
  const place = placeOf(route.line, fix, expected);
  const isOnLine = place !== null && place.offLine < onLineOf(route);
  const { _whereabouts: guessed } = before;
  // Who comes back to the page beside the route has left it for fuel maybe, and most likely where it is nearest. On a ship
  // that keeps off the line nobody has ever been seen on it.
  const mayBeAnywhere = before._lastRouteProgressM === null && (before._lastProjTickAt === 0 || (fix.speed ?? 0) >= DRIVING_MPH);
  const steadied = isOnLine ? steadiedPlace(route, before, place, fix, now) : null;
  const seen = steadied ? Math.max(0, steadied.likeliest) : place?.along;
  const along = seen !== undefined && (isOnLine || mayBeAnywhere) ? seen : (guessed?.seenAlong ?? before._lastRouteProgressM ?? 0);
  const progress: Progress = { ...before, lastTick: now, weakSignal: null, speedMph: fix.speed ?? 0, _whereabouts: null, _steadied: steadied };
  progress._standsSince = standingSince(before, fix, now);
  if (isOnLine || guessed || mayBeAnywhere) {
    progress._lastRouteProgressM = along;
    progress._lastProjTickAt = isOnLine ? now : (guessed?.seenAt ?? 0);
    // What was only guessed meanwhile says nothing against a good reading, but who has stood still has made the same turns.
    const hasStood = Math.abs(along - (guessed?.seenAlong ?? before._lastRouteProgressM ?? Infinity)) < JITTER_M;
    const isGuessed = before.weakSignal?.atLeastM != null;
    const known = isOnLine && !isGuessed ? before.stepIndex : hasStood ? before._seenStep : 0;
    // Who drives straight on where the route turns comes no farther on it, though at first they may be taken for that.
    const surely = isOnLine && steadied?.misfit ? Math.min(along, place.along) : along;
    const next = Math.max(before._heldStep, nextManeuver(route, known, { atLeast: surely, atMost: along }, behindFrom(fix)));
    progress.stepIndex = beyondNames(route, isOnLine && isUnderWay(place, fix) ? beyondStart(route, next) : next);
    if (progress.stepIndex > before.stepIndex && before._lastRouteProgressM !== null) progress._turnCompletedAt = now;
  }
  progress._seenStep = progress.stepIndex;
  progress.distanceToManeuverM = metresToManeuver(route, progress.stepIndex, along, place);
  progress._secsSinceTurn = secondsSinceTurn(progress, now);

  const isLastStep = progress.stepIndex >= route.steps.length - 1 || isNextDoor(route);
  // One reading that jumps there ends no drive: the next one tells, which may not come from a phone that stands.
  const isJump = before._lastRouteProgressM !== null && (fix.speed ?? 0) >= MOVING_MPH && along > (expected?.to ?? Infinity);
  const arrived = !before._arrivalFired && !isJump && (isLastStep || mayBeRoundTheCorner(fix)) && isAtDestination(route, { along, isOnLine }, fix);
  if (arrived) progress._arrivalFired = true;
  return { progress, arrived };
}

/** A less accurate fix shows which part of the line the driver is on; where on it, the fixes before it tell, too. */
export const EXACT_M = 5;
const ROUND_A_BEND_M = 150;

/** Null where the fix alone tells the place. One that doesn't fit what was known counts alone as well. */
function steadiedPlace(route: FollowedRoute, before: Progress, place: Place, fix: Reading, now: number): Whereabouts | null {
  const { accuracy = 0, speed } = fix;
  if (accuracy <= EXACT_M || (before._lastRouteProgressM ?? 0) < SET_OUT_M) return null;
  const alone = around(place.along, accuracy, speed ?? 0, now);
  if (!before._steadied) return alone;
  const reading = { ...fix, heading: courseOf(fix), accuracy, ts: now };
  const found = whereaboutsAfter(route.line, before._steadied, reading, usualMps(route, before), now);
  const likeliest = pointAlong(route.line, Math.max(0, found.likeliest));
  const isNear = distanceBetween(likeliest.lat, likeliest.lng, fix.lat, fix.lng) <= 3 * accuracy;
  // Round a sharp bend a place farther along may lie as near.
  const isSamePart = Math.abs(found.likeliest - place.along) <= ROUND_A_BEND_M;
  return isNear && isSamePart && !found.isAstray ? found : alone;
}

/** The phone's clock may be put back. */
const secondsSinceTurn = ({ _turnCompletedAt: turnedAt }: Progress, now: number) =>
  turnedAt === null || turnedAt > now ? Number.POSITIVE_INFINITY : (now - turnedAt) / 1000;

/** A distance is told while it is wrong by no more than this share of the way to the maneuver, but at least and at most by so many metres. */
const SURE_SHARE = 0.2;
const SURE_M = 50;
const MOST_UNSURE_M = 1600;
const PAST_M = 10;
const ARRIVED_DRIVING_M = 15;
/** From this accuracy on the driver is told that the signal is weak. */
const WEAK_M = 30;

/** A weak reading, or none. */
function followWeak(route: FollowedRoute, before: Progress, reading: Reading | null, now: number): { progress: Progress; arrived: boolean } {
  const isParked = before.speedMph < MOVING_MPH && (before._lastRouteProgressM ?? 0) < SET_OUT_M;
  if (isParked && !mayHaveSetOut(route, reading)) return { progress: before, arrived: false };
  if (!reading && isSilentStanding(before)) return { progress: before, arrived: false };
  if (!reading && isLost(before, now)) return { progress: lost(before), arrived: false };
  const known = reading && isForgotten(before, now) ? null : before._whereabouts;
  const last = known ?? whereSeen(route, before, reading, now);
  const found = whereaboutsAfter(route.line, last, reading && { heading: null, accuracy: 0, ts: now, ...reading }, usualMps(route, before), now);
  const { from, likeliest, to, mph } = found;
  const progress: Progress = { ...before, lastTick: now, speedMph: mph, _whereabouts: found, _steadied: null };
  // Indoors phones often tell no speed, and whoever has parked still stands there.
  if (reading && reading.speed !== null) progress._standsSince = standingSince(before, reading, now);
  progress._lastRouteProgressM = Math.max(0, likeliest);
  progress._lastProjTickAt = now;
  const next = Math.max(before._heldStep, nextManeuver(route, before.stepIndex, { atLeast: likeliest, atMost: to }, PAST_M));
  progress.stepIndex = beyondNames(route, mph >= MOVING_MPH ? beyondStart(route, next) : next);
  if (progress.stepIndex > before.stepIndex) progress._turnCompletedAt = now;
  progress._secsSinceTurn = secondsSinceTurn(progress, now);

  const metres = metresToManeuver(route, progress.stepIndex, likeliest, null);
  // Whoever isn't seen for long is at the end of the line by all that is known, and may as well have parked on the way.
  const isUnseen = to >= lengthOf(route.line) && now - found.seenAt > FORGOTTEN_S * 1000;
  const isSure = !isUnseen && (to - from) / 2 <= Math.max(SURE_M, Math.min(MOST_UNSURE_M, SURE_SHARE * metres));
  progress.distanceToManeuverM = isSure ? metres : Number.POSITIVE_INFINITY;
  const atLeastM = isSure ? null : metresToManeuver(route, progress.stepIndex, to, null);
  const isNextUnsure = isUnseen || (!isSure && found.reached < lastTurnBefore(route, progress.stepIndex) + PAST_M);
  progress.weakSignal = isSure && (reading?.accuracy ?? 0) <= WEAK_M ? null : { atLeastM, isNextUnsure };

  // Nobody arrives unseen, while the readings don't fit or tell next to nothing, and who still drives only once they must be there.
  const isDriving = (reading?.speed ?? mph) >= MOVING_MPH;
  const along = isDriving ? from : likeliest;
  const end = isDriving ? { ...route, arrivedM: ARRIVED_DRIVING_M } : route;
  const isLastStep = progress.stepIndex >= route.steps.length - 1;
  const isSeen = reading !== null && !found.misfit && isSure;
  const here = { along, isOnLine: true };
  const arrived = isSeen && !before._arrivalFired && isLastStep && isAtDestination(end, here, pointAlong(route.line, Math.max(0, along)));
  if (arrived) progress._arrivalFired = true;
  return { progress, arrived };
}

/** Where the last good reading showed the driver. Before the first one they are about to set out, or somewhere on the way. */
function whereSeen({ line }: FollowedRoute, before: Progress, reading: Reading | null, now: number): Whereabouts {
  const { _lastRouteProgressM, _lastProjTickAt, speedMph } = before;
  const at = _lastProjTickAt ?? now;
  const accuracy = reading?.accuracy ?? SHARP_M;
  const isLongAgo = isForgotten(before, now);
  if (reading && (_lastRouteProgressM === null || isLongAgo)) {
    const place = placeOn(line, reading, courseOf(reading), null);
    const [lng, lat] = line.points[0]!;
    const fromStart = distanceBetween(lat, lng, reading.lat, reading.lng);
    // A new route for somebody who drives begins ahead of them.
    if (_lastRouteProgressM === null && (reading.speed ?? speedMph) >= MOVING_MPH && fromStart < Math.max(AHEAD_M, 3 * accuracy)) {
      const astray = angleBetween(bearingBetween(lat, lng, reading.lat, reading.lng), pointAlong(line, 0).heading);
      // One found on the way begins where a reading showed the driver that was as weak.
      const withinM = (speedMph >= MOVING_MPH ? 2 : 1.2) * accuracy;
      return around(fromStart * Math.cos((astray * Math.PI) / 180), withinM, reading.speed ?? speedMph, now);
    }
    if (place && fromStart > 3 * accuracy) return around(place.along, 2 * accuracy, reading.speed ?? speedMph, now);
  }
  if (_lastRouteProgressM === null) return around(0, accuracy, SETTING_OUT_MPH, now);
  // Nobody has driven all the time for which the page was closed or put away.
  return around(_lastRouteProgressM, SHARP_M / 2, speedMph, isLongAgo ? now : at);
}

/** Deep in a garage a phone tells next to nothing of its place, and often no speed. */
const ROUGHLY_M = 100;

/** Whoever is parked at the start sets out with a reading that says so. */
function mayHaveSetOut({ line }: FollowedRoute, reading: Reading | null): boolean {
  if (!reading) return false;
  const { lat, lng, speed, accuracy = 0 } = reading;
  const [startLng, startLat] = line.points[0]!;
  return (speed ?? 0) >= MOVING_MPH || accuracy <= ROUGHLY_M || distanceBetween(startLat, startLng, lat, lng) > 2 * accuracy;
}

/** A new route for somebody who drives begins no farther ahead of them. */
const AHEAD_M = 200;
const SET_OUT_M = 30;
const SETTING_OUT_MPH = 9;
const USUAL_MPS = 11;

/** How fast the route service expects people to drive where the driver is. */
function usualMps({ steps, maneuversAlong }: FollowedRoute, { _lastRouteProgressM }: Progress): number {
  const along = _lastRouteProgressM ?? 0;
  const { distance = 0, duration = 0 } = steps[maneuversAlong.findLastIndex((maneuver) => maneuver !== null && maneuver <= along)] ?? {};
  return distance && duration ? distance / duration : USUAL_MPS;
}

function lastTurnBefore({ steps, maneuversAlong }: FollowedRoute, index: number): number {
  const turn = steps.slice(0, index).findLastIndex((step) => !isNameChange(step) && maneuverType(step) !== 'depart');
  return maneuversAlong[turn] ?? Number.NEGATIVE_INFINITY;
}

const MOVING_MPH = 3;
/** Faster, nobody is still looking for the way out of a parking lot. */
const DRIVING_MPH = 10;
const STANDING_MPH = 1;
const FALLS_SILENT_MS = 3000;
/** Longer than at any red light. */
const PARKED_MS = 120_000;

const standingSince = ({ _standsSince }: Progress, { speed }: Reading, now: number) =>
  (speed ?? MOVING_MPH) < STANDING_MPH ? (_standsSince ?? now) : null;

/**
 * Some phones soon fall silent while they stand. One that went on and then fell silent has lost the signal, maybe in a tunnel
 * after a red light, unless it was parked.
 */
function isSilentStanding({ _whereabouts, _standsSince, lastTick }: Progress): boolean {
  if (_standsSince === null) return false;
  const stoodMs = (_whereabouts?.seenAt ?? lastTick) - _standsSince;
  return stoodMs >= PARKED_MS || (!_whereabouts && stoodMs < FALLS_SILENT_MS);
}

/** No tunnel is longer, but a night is. */
const GUESSED_MS = 600_000;
/** Nor any behind a red light. */
const GUESSED_FROM_STOP_MS = 120_000;
/** Pages look each second, unless the phone has stopped them. */
const ASLEEP_MS = 30_000;

/** After a long silence, or after the page was put away, nobody can guess how far the driver has come. */
const isLost = ({ _whereabouts, _standsSince, lastTick }: Progress, now: number) =>
  (_whereabouts !== null && now - _whereabouts.seenAt > (_standsSince === null ? GUESSED_MS : GUESSED_FROM_STOP_MS)) ||
  (lastTick > 0 && now - lastTick > ASLEEP_MS);

/** Stays where the driver was thought to be last until a reading comes. Who had stopped was parked there after all. */
const lost = (before: Progress): Progress => ({
  ...before,
  speedMph: 0,
  ...(before._standsSince !== null && before._whereabouts && whereStood(before, before._whereabouts)),
  distanceToManeuverM: Number.POSITIVE_INFINITY,
  weakSignal: { atLeastM: Number.POSITIVE_INFINITY, isNextUnsure: true },
});

const whereStood = ({ _seenStep, _lastRouteProgressM, speedMph }: Progress, { seenAlong, seenAt }: Whereabouts) => ({
  stepIndex: _seenStep,
  _lastRouteProgressM: seenAlong,
  _whereabouts: around(seenAlong, JITTER_M, 0, seenAt),
  // Maps turn along the road only with somebody who moves, and on the way back they do.
  speedMph: _lastRouteProgressM === seenAlong ? 0 : speedMph,
});

/** A weak signal may leave somebody who stands at the door in the street before it. */
const mayBeRoundTheCorner = ({ speed, accuracy = 0 }: Reading) => (speed ?? 0) < MOVING_MPH && accuracy >= SHARP_M;

/** Phones without a course report north, and the course of a standing phone is anything. */
export const courseOf = ({ speed, heading }: Pick<Reading, 'speed' | 'heading'>) =>
  heading && Number.isFinite(heading) && (speed ?? 0) >= MOVING_MPH ? heading : null;

/** Faster than any car. */
const FASTEST_MPS = 45;
const BACK_M = 50;
const JITTER_M = 30;
/** After a longer silence the driver may be anywhere. */
const FORGOTTEN_S = 120;

const isForgotten = ({ _whereabouts, _lastProjTickAt }: Progress, now: number) =>
  now - (_whereabouts?.seenAt ?? _lastProjTickAt ?? now) > FORGOTTEN_S * 1000;

function expectedPlace(before: Progress, { speed }: Reading, now: number): Expected | null {
  const { _lastRouteProgressM, _lastProjTickAt, _whereabouts } = before;
  const last = _lastRouteProgressM ?? 0;
  const seconds = _lastProjTickAt === null ? 1 : (now - _lastProjTickAt) / 1000;
  if (isForgotten(before, now)) return _lastRouteProgressM === null ? null : { from: -Infinity, to: Infinity, along: last };
  const { from, to } = _whereabouts ?? { from: last, to: last };
  return { from: from - BACK_M, to: to + JITTER_M + FASTEST_MPS * seconds, along: last + ((speed ?? 0) / MPH_PER_MPS) * seconds };
}

/** Farther aside the driver may still be looking for the way out of a parking lot. */
const ON_ROAD_M = 20;
const SAME_WAY_DEG = 45;

/** Who drives back where the route comes back later on has turned round before it does, and is on that part of it already. */
function placeOf(line: RouteLine, fix: Reading, expected: Expected | null): Place | null {
  const course = courseOf(fix);
  const place = placeOn(line, fix, course, expected);
  const isDrivingBack = expected && place && place.astray > 180 - SAME_WAY_DEG && (fix.speed ?? 0) >= DRIVING_MPH;
  if (!isDrivingBack) return place;
  const other = placeOn(line, fix, course, { ...expected, from: -Infinity, to: Infinity });
  return other && other.offLine < ON_ROAD_M && other.astray < SAME_WAY_DEG ? other : place;
}

const isUnderWay = ({ offLine, astray }: Place, fix: Reading) => courseOf(fix) !== null && offLine < ON_ROAD_M && astray < SAME_WAY_DEG;

/** Whoever is driving already has to hear of the first turn, not of setting out. */
const beyondStart = ({ steps }: FollowedRoute, next: number) =>
  next < steps.length - 1 && maneuverType(steps[next]!) === 'depart' ? next + 1 : next;

/** So many metres behind the driver a maneuver is over: more when the fix is weak. */
const behindFrom = ({ accuracy = 0 }: Reading) => Math.min(20, Math.max(8, accuracy));

/** Metres along the line between which the driver is. */
interface Between {
  atLeast: number;
  atMost: number;
}

/** The first maneuver that doesn't lie behind the driver. */
function nextManeuver({ steps, maneuversAlong }: FollowedRoute, before: number, { atLeast, atMost }: Between, behindM: number): number {
  const last = Math.max(0, steps.length - 1);
  const isAhead = (along: number, margin: number) => (maneuver: number | null, i: number) => {
    if (maneuver === null) return false;
    // Where the next one follows at once, it mustn't be there before this one is over.
    const next = maneuversAlong[i + 1] ?? Number.POSITIVE_INFINITY;
    return maneuver + Math.min(margin, (next - maneuver) / 2) >= along;
  };
  const ahead = maneuversAlong.findIndex(isAhead(atLeast, behindM));
  const next = ahead < 0 ? last : ahead;
  if (next >= before) return next;
  // A reading that lies a little back brings no maneuver back; a driver who was taken for farther on gets it again.
  const surely = maneuversAlong.findIndex(isAhead(atMost, -BACK_M));
  return surely < 0 ? before : Math.min(before, surely);
}

/** A turn so soon after a new name is what the driver has to know of. */
const SOON_AFTER_NAME_M = 800;
/** On a highway, whose name may change every few miles, an exit is told of from 5 miles on. */
const SOON_ON_HIGHWAY_M = 8500;
const HIGHWAY_MPS = 20;

function beyondNames({ steps, maneuversAlong }: FollowedRoute, next: number): number {
  const turn = steps.findIndex((step, i) => i >= next && !isNameChange(step));
  const metres = (maneuversAlong[turn] ?? Infinity) - (maneuversAlong[next] ?? 0);
  const { distance = 0, duration = Infinity } = steps[next] ?? {};
  return metres < (distance >= HIGHWAY_MPS * duration ? SOON_ON_HIGHWAY_M : SOON_AFTER_NAME_M) ? turn : next;
}

function metresToManeuver(route: FollowedRoute, step: number, along: number, place: Place | null): number {
  const maneuver = route.maneuversAlong[step] ?? null;
  if (maneuver === null) return Number.POSITIVE_INFINITY;
  const toLine = place && place.offLine >= onLineOf(route) ? place.offLine : 0;
  return toLine + Math.max(0, maneuver - along);
}
