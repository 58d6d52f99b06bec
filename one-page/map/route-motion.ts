import type { GeoJSONSource } from 'maplibre-gl';
import { kt2 } from '../../browser/kt2.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { distanceBetween, type LatLng, pointAt } from '../../lib/geo.ts';
import { lineOf, type RouteLine } from '../../lib/route/route-line.ts';
import { lengthOf, pointAlong, progressOn } from '../../lib/route/route-progress.ts';
import { MPH_PER_MPS_EXACT } from '../../lib/units.ts';

/*
 * Camera and driver belong to the chase camera. This module keeps the place a little ahead of the driver, for those who
 * plan by it, and takes the driven part of the route off the map.
 */

/** Until what is planned shows, a fast car is farther on. */
const LEADS: Array<[fromMph: number, seconds: number]> = [
  [90, 1.4],
  [60, 1.15],
  [35, 0.85],
  [10, 0.45],
  [0, 0.15],
];
const OLDEST_S = 1.6;

export interface MotionFix extends LatLng {
  speed?: number;
  heading?: number | null;
  ts?: number;
}

export function predictedPlace({ lat, lng, speed = 0, heading, ts }: MotionFix, now: number): LatLng {
  const age = ts ? Math.min(OLDEST_S, Math.max(0, (now - ts) / 1000)) : 0;
  const lead = LEADS.find(([from]) => speed >= from)?.[1] ?? 0;
  const metres = (speed / MPH_PER_MPS_EXACT) * (age + lead);
  return metres > 0 && Number.isFinite(heading ?? Number.NaN) ? pointAt(lat, lng, heading!, metres) : { lat, lng };
}

const SHARES: Array<[fromMph: number, share: number]> = [
  [75, 0.24],
  [45, 0.2],
  [15, 0.16],
  [0, 0.11],
];
const shareAt = (mph: number) => SHARES.find(([from]) => mph >= from)?.[1] ?? 0.11;

/** Nearer than this there is nothing left to glide. */
const THERE_M = 0.2;
/** A long line is a lot to draw anew, so it is shortened less often. */
const LEAST_TRIM_M = 15;
const MOST_TRIMS = 3000;

interface Motion {
  lastRaw: MotionFix | null;
  smooth: LatLng | null;
  target: LatLng | null;
  frame: number;
  active: boolean;
}

const motion: Motion = { lastRaw: null, smooth: null, target: null, frame: 0, active: true };
let trimmed: { line: RouteLine; progressM: number } | null = null;

function onGps(fix: MotionFix | null | undefined): void {
  if (!fix) return;
  const { currentSpeedMph, compassHeading, phoneBearing } = kt2();
  motion.lastRaw = fix;
  motion.target = predictedPlace(
    { ...fix, speed: fix.speed ?? currentSpeedMph ?? 0, heading: fix.heading || (compassHeading ?? phoneBearing) },
    Date.now(),
  );
  run();
}

function run(): void {
  if (motion.active && motion.target && !motion.frame) motion.frame = requestAnimationFrame(step);
}

function step(): void {
  motion.frame = 0;
  const { target } = motion;
  if (!motion.active || !target) return;
  const from = motion.smooth ?? target;
  const share = shareAt(kt2().currentSpeedMph ?? 0);
  const smooth = { lat: from.lat + (target.lat - from.lat) * share, lng: from.lng + (target.lng - from.lng) * share };
  motion.smooth = smooth;
  kt2().smoothGpsPosition = { ...smooth, ts: Date.now() };
  (window.KTMap ??= {}).userPos = [smooth.lng, smooth.lat];
  trimRoute(smooth);
  if (distanceBetween(smooth.lat, smooth.lng, target.lat, target.lng) > THERE_M) run();
}

/** The driven part goes. How far that is tells the page's one place on the line, which also knows loops. */
function trimRoute({ lat, lng }: LatLng): void {
  const shared = kt2();
  const route = shared.routeGet?.();
  const points = route?.active ? (route.routeGeometry?.coordinates ?? []) : [];
  if (!route || points.length < 2) {
    trimmed = null;
    return;
  }
  const line = lineOf(points);
  // The route service measures a little otherwise.
  const progressM = route.distance ? (route.traveledDistance / route.distance) * lengthOf(line) : 0;
  shared.routeProgressMeters = progressM;
  shared.routeDistanceToLineM = progressOn(line, lat, lng)?.distanceM;
  const trimEvery = Math.max(LEAST_TRIM_M, lengthOf(line) / MOST_TRIMS);
  if (trimmed?.line === line && Math.abs(progressM - trimmed.progressM) < trimEvery) return;
  trimmed = { line, progressM };
  const at = pointAlong(line, progressM);
  const next = line.along.findIndex((metres) => metres > progressM);
  if (next < 0) return;
  const source = shellMap(['KT2.map', 'KT_V2_MAP'])?.getSource<GeoJSONSource>('kt-active-route');
  source?.setData({
    type: 'Feature',
    properties: { trimmed: true, progressM },
    geometry: { type: 'LineString', coordinates: [[at.lng, at.lat], ...points.slice(next)] },
  });
}

export function installRouteMotion(): void {
  if (window.KTRouteMotionController) return;
  window.KTRouteMotionController = {
    onGps,
    stop() {
      motion.active = false;
      cancelAnimationFrame(motion.frame);
      motion.frame = 0;
    },
    start() {
      motion.active = true;
      run();
    },
    getState: () => ({ ...motion }),
  };
  const subscribers = (kt2()._gpsSubscribers ??= []);
  if (!subscribers.includes(onGps)) subscribers.push(onGps);
  console.log('[KTRouteMotionController] loaded');
}
