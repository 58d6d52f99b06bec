import { angleBetween, bearingBetween, distanceBetween, type LatLng, pointAt } from '../../lib/geo.ts';
import type { RouteLine } from '../../lib/route/route-line.ts';
import { pointAlong, progressOn } from '../../lib/route/route-progress.ts';
import { MPH_PER_MPS } from '../../lib/units.ts';

export interface CameraProfile {
  /** The driver counts as moving from this speed on, and gets the chase view after so long. */
  moveMph?: number;
  delayMs?: number;
  pitch: number;
  zoom: number;
  /** Where on the screen the driver is, as shares of its width and height. */
  anchorX: number;
  anchorY: number;
  /** `anchorX` on a screen that lies down, where the maneuver card stands at the left. */
  wideAnchorX?: number;
  /** Shares of what is left that place and bearing cover in a tenth of a second. */
  posAlpha?: number;
  bearAlpha?: number;
}

export const PROFILES = {
  car: { moveMph: 4, delayMs: 1800, pitch: 64, zoom: 18.4, anchorX: 0.5, anchorY: 0.7, posAlpha: 0.2, bearAlpha: 0.16 },
  bike: { moveMph: 2, delayMs: 1500, pitch: 68, zoom: 19.2, anchorX: 0.5, anchorY: 0.7, posAlpha: 0.22, bearAlpha: 0.18 },
  walk: { moveMph: 1, delayMs: 1500, pitch: 72, zoom: 19.7, anchorX: 0.5, anchorY: 0.7, posAlpha: 0.24, bearAlpha: 0.2 },
  idle: { pitch: 45, zoom: 17, anchorX: 0.5, anchorY: 0.58 },
} satisfies Record<string, CameraProfile>;

/** With north at the top the road ahead may lie on any side, and tilted away the map would hide it. */
const NORTH_UP = { pitch: 0, zoom: 16, anchorX: 0.5, wideAnchorX: 0.63, anchorY: 0.5 };

const CLOSE_UP_MPH = 35;
/** Beyond that speed the map shows as many seconds ahead, not as many metres. */
const fartherAt = (mph: number) => Math.max(0, Math.log2(mph / CLOSE_UP_MPH));

export type TravelMode = 'car' | 'bike' | 'walk';

/** The first name that says something decides. */
export function travelModeOf(names: Array<string | null | undefined>): TravelMode {
  const name = (names.find(Boolean) ?? 'car').toLowerCase();
  if (/walk|ped/.test(name)) return 'walk';
  return /bike|bicycle|cycle/.test(name) ? 'bike' : 'car';
}

export interface Camera extends LatLng {
  bearing: number;
  zoom: number;
  pitch: number;
}

/** Where the camera is heading. The driver goes on from there at their own pace until the next fix. */
export interface Target extends Camera {
  prof: CameraProfile;
  /** Metres per second along the course, and by how much it falls each second. */
  pace: number;
  slowing: number;
  course: number;
  /** Where the driver is on the route. */
  road: Road | null;
  /** When the driver was there, monotonic ms. */
  at: number;
}

interface Road {
  line: RouteLine;
  /** Metres along the line. */
  from: number;
  /** How far the driver is believed to have gone on where there is no signal. */
  until?: number;
}

export interface DriverFix extends LatLng {
  speed?: number;
  heading?: number | null;
  /** When the driver was there, monotonic ms; just now unless told. */
  t?: number;
}

export interface Chase {
  mode: 'idle' | 'follow' | 'route' | 'locked';
  routeActive: boolean;
  /** When the present stretch of moving or standing began, monotonic ms; 0 for the other one. */
  movingSince: number;
  stillSince: number;
  current: Camera | null;
  target: Target | null;
  gps: (LatLng & { speed: number; heading: number; t: number }) | null;
  lastGoodBearing: number;
}

export const atRest = (): Chase => ({
  mode: 'idle',
  routeActive: false,
  movingSince: 0,
  stillSince: 0,
  current: null,
  target: null,
  gps: null,
  lastGoodBearing: 0,
});

/** Places nearer to each other say nothing of the course. */
const LEAST_WAY_M = 3;

/**
 * A standing phone's course is anything, and phones without one report north: then the last two places tell it, or the
 * course stays as it was.
 */
function courseOf({ gps, lastGoodBearing }: Chase, fix: DriverFix, isMoving: boolean): number {
  if (!isMoving) return lastGoodBearing;
  if (fix.heading && fix.heading > 0) return fix.heading;
  const way = gps ? distanceBetween(gps.lat, gps.lng, fix.lat, fix.lng) : 0;
  return gps && way >= LEAST_WAY_M ? bearingBetween(gps.lat, gps.lng, fix.lat, fix.lng) : lastGoodBearing;
}

/** Beside the route the driver may be on another road. */
const ON_ROUTE_M = 25;
const ALONG_ROUTE_DEG = 45;

function roadOf(line: RouteLine | null | undefined, { lat, lng }: LatLng, course: number): Road | null {
  const at = line && progressOn(line, lat, lng);
  if (!line || !at || at.distanceM > ON_ROUTE_M) return null;
  return angleBetween(pointAlong(line, at.progressM).heading, course) <= ALONG_ROUTE_DEG ? { line, from: at.progressM } : null;
}

export interface Situation {
  travelMode: TravelMode;
  /** Of the route that is driven. */
  line?: RouteLine | null;
  /** The driver wants north at the top. */
  isNorthUp: boolean;
  /** Monotonic ms. */
  now: number;
}

/** The chase view comes after an unbroken stretch of movement, and goes with the first fix of a driver who stands. */
export function takeFix(chase: Chase, fix: DriverFix, { travelMode, isNorthUp, line, now }: Situation): Chase {
  const profile = PROFILES[travelMode];
  const speed = fix.speed ?? 0;
  const isDriving = speed >= profile.moveMph;
  const isMoving = isDriving || chase.routeActive;
  const movingSince = isMoving ? chase.movingSince || now : 0;
  const stillSince = isMoving ? 0 : chase.stillSince || now;
  const isReady = chase.routeActive || (isMoving && now - movingSince >= profile.delayMs);
  const course = courseOf(chase, fix, isDriving);
  const view = isReady ? profile : PROFILES.idle;
  const prof = isReady && isNorthUp ? { ...view, ...NORTH_UP } : view;
  const { lat, lng, t = now } = fix;
  const seconds = chase.gps ? (t - chase.gps.t) / 1000 : 0;
  const slowing = chase.gps && seconds > 0 ? (chase.gps.speed - speed) / MPH_PER_MPS / seconds : 0;
  const target: Target = {
    lat,
    lng,
    bearing: isNorthUp ? 0 : course,
    zoom: prof.zoom - fartherAt(speed),
    pitch: prof.pitch,
    prof,
    pace: isDriving ? speed / MPH_PER_MPS : 0,
    slowing: Math.max(0, slowing),
    course,
    road: isDriving ? roadOf(line, fix, course) : null,
    at: t,
  };
  const mode = isReady ? (chase.routeActive ? 'route' : 'follow') : isMoving ? chase.mode : 'idle';
  return {
    ...chase,
    mode,
    movingSince,
    stillSince,
    target,
    current: chase.current ?? target,
    gps: { lat, lng, speed, heading: course, t },
    lastGoodBearing: course,
  };
}

/** Without a new fix the driver is believed to go on for so long, and on a route as far as the next maneuver. */
const BELIEVED_S = 3.5;
/** Nobody brakes for longer without a stop. */
const SLOWING_S = 2;

/** Longer than most phones take from fix to fix. */
const LATE_MS = 1200;

/** How far the driver has gone since the last fix. */
function metresSince({ pace, slowing, road, at }: Target, now: number): number {
  if (pace === 0) return 0;
  const after = (seconds: number) => {
    const braking = Math.min(seconds, SLOWING_S, slowing > 0 ? pace / slowing : SLOWING_S);
    return pace * braking - (slowing * braking ** 2) / 2 + (seconds - braking) * Math.max(0, pace - slowing * braking);
  };
  const seconds = (now - at) / 1000;
  const believed = after(Math.min(BELIEVED_S, seconds));
  return road?.until === undefined ? believed : Math.max(believed, Math.min(after(seconds), road.until - road.from));
}

/** Where the driver is now and which way they go, as far as the last fix and the route tell. */
export function expectedPlace(target: Target, now: number): LatLng & { course: number } {
  const { lat, lng, course, road } = target;
  const metres = metresSince(target, now);
  if (!road) return { ...(metres ? pointAt(lat, lng, course, metres) : { lat, lng }), course };
  // Beside the line as far as the fix was, so that nothing jumps with the next one.
  const from = pointAlong(road.line, road.from);
  const to = pointAlong(road.line, road.from + metres);
  const bend = now - target.at > LATE_MS ? to.heading - from.heading : 0;
  return { lat: lat + to.lat - from.lat, lng: lng + to.lng - from.lng, course: (course + bend + 360) % 360 };
}

/** So far off the camera is brought to the driver at once. */
const JUMP_M = 500;
const VIEW_ALPHA = 0.08;

/**
 * The camera after a frame. It moves at the driver's pace, and what it is off by melts away over time, not by frames: so
 * the road flows evenly between two fixes, on every display.
 */
export function glide(current: Camera, target: Target, now: number, frameMs: number): Camera {
  const share = (alpha: number) => 1 - (1 - alpha) ** (frameMs / 100);
  const before = expectedPlace(target, now - frameMs);
  const goal = expectedPlace(target, now);
  if (distanceBetween(current.lat, current.lng, goal.lat, goal.lng) > JUMP_M) return { ...target, lat: goal.lat, lng: goal.lng };
  const left = 1 - share(target.prof.posAlpha ?? 0.2);
  const bearing = target.bearing + (target.bearing === target.course ? goal.course - target.course : 0);
  const turn = ((bearing - current.bearing + 540) % 360) - 180;
  return {
    lat: goal.lat + (current.lat - before.lat) * left,
    lng: goal.lng + (current.lng - before.lng) * left,
    bearing: (current.bearing + turn * share(target.prof.bearAlpha ?? 0.16) + 360) % 360,
    zoom: current.zoom + (target.zoom - current.zoom) * share(VIEW_ALPHA),
    pitch: current.pitch + (target.pitch - current.pitch) * share(VIEW_ALPHA),
  };
}

/** Nothing moves until the next fix. */
export function hasArrived(current: Camera, target: Target, now: number): boolean {
  const goal = expectedPlace(target, now);
  const isOnItsWay = metresSince(target, now + 100) > metresSince(target, now);
  const turn = Math.abs(((target.bearing - current.bearing + 540) % 360) - 180);
  const isThere = Math.abs(goal.lat - current.lat) < 3e-8 && Math.abs(goal.lng - current.lng) < 3e-8;
  return !isOnItsWay && isThere && turn < 0.08 && Math.abs(target.zoom - current.zoom) < 0.01 && Math.abs(target.pitch - current.pitch) < 0.05;
}

export interface Screen {
  width: number;
  height: number;
  /** Vertical, degrees. */
  fieldOfView: number;
}

const EARTH_M = 40_075_016.686;
const TILE_PX = 512;
const RAD = Math.PI / 180;

/** The centre of the map that shows the driver at the profile's place on the screen. */
export function cameraCenterForGps(
  { lat, lng, bearing, pitch, zoom }: Camera,
  { anchorX, wideAnchorX = anchorX, anchorY }: CameraProfile,
  screen: Screen,
): LatLng {
  const right = ((screen.width > screen.height ? wideAnchorX : anchorX) - 0.5) * screen.width;
  const down = (anchorY - 0.5) * screen.height;
  const eye = (0.5 * screen.height) / Math.tan((screen.fieldOfView / 2) * RAD);
  // On the ground, in pixels as they are at the centre.
  const nearer = (down * eye) / (eye * Math.cos(pitch * RAD) + down * Math.sin(pitch * RAD));
  const beside = (right * (eye - nearer * Math.sin(pitch * RAD))) / eye;
  const metres = (EARTH_M * Math.cos(lat * RAD)) / (TILE_PX * 2 ** zoom);
  const ahead = pointAt(lat, lng, bearing, nearer * metres);
  return pointAt(ahead.lat, ahead.lng, bearing - 90, beside * metres);
}
