import type { Map as MapInstance } from 'maplibre-gl';
import { kt2 } from '../../browser/kt2.ts';
import { askAgainForPosition } from '../../browser/position.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { deviceStore } from '../../browser/storage.ts';
import { guessedPlace } from '../../browser/weak-signal.ts';
import { hasPosition, type LatLng, type LngLat } from '../../lib/geo.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { pointAlong } from '../../lib/route/route-progress.ts';
import { viewOfWayBack } from '../../lib/route/way-back.ts';
import {
  atRest,
  cameraCenterForGps,
  type Chase,
  type DriverFix,
  expectedPlace,
  glide,
  hasArrived,
  PROFILES,
  takeFix,
  travelModeOf,
} from './chase-view.ts';
import { placeDriver } from './driver-mark.ts';
import { whenMapExists } from './page-map.ts';
import { publishShownPlace } from './shown-place.ts';

/*
 * Differs from the main map page: this camera is the only one that may move the map, follows at the driver's own pace
 * between two fixes, and on a route also where there is no signal, as the maneuver card does.
 */

const LONGEST_FRAME_MS = 100;
/** Some phones say nothing more once they stand. */
const DRIVING_MPH = 10;
const WAY_BACK_MS = 700;

const GUARDED = ['easeTo', 'panTo', 'setCenter', 'setZoom', 'setPitch', 'setBearing', 'jumpTo'] as const;
const BY_FINGER = ['dragstart', 'zoomstart', 'rotatestart', 'pitchstart'] as const;

const theMap = () => shellMap(['KT_V2_MAP', 'KT2.map', 'map']);
const travelMode = () =>
  travelModeOf([kt2().travelMode, kt2().activeTravelMode, document.body.dataset['travelMode'], deviceStore.readText('kt.travelMode')]);

let chase: Chase = atRest();
let isRunning = false;
/** The driver looks around with a finger on the map. */
let isPaused = false;
let lastFrameAt = 0;
/** The driver has lost the route where there is no connection. */
let isSeenFromAbove = false;

interface FromFinger {
  originalEvent?: unknown;
}

/** What a finger set going may glide on; every other module's camera moves are turned down. */
const isFromFinger = (args: unknown[]) => args.some((arg) => Boolean((arg as FromFinger | undefined)?.originalEvent));

function guard(map: MapInstance): void {
  if (map.__ktCameraGuarded) return;
  map.__ktCameraGuarded = true;
  const operations = map as unknown as Record<string, (...args: unknown[]) => unknown>;
  for (const name of GUARDED) {
    const own = operations[name]?.bind(map);
    if (!own) continue;
    operations[name] = (...args) => {
      if (window.__KT_CAMERA_AUTHORITY_CALL__ || isFromFinger(args)) return own(...args);
      console.warn('[MapCameraAuthority] blocked competing camera call:', name);
      return map;
    };
  }
  for (const event of BY_FINGER) {
    map.on(event, ({ originalEvent }: FromFinger) => {
      if (originalEvent) isPaused = true;
    });
  }
  console.log('[MapCameraAuthority] camera method guard active');
}

function ingestGps(fix: DriverFix): void {
  if (!hasPosition(fix)) return;
  const route = kt2().routeGet?.();
  const points = route?.active ? (route.routeGeometry?.coordinates ?? []) : [];
  chase = takeFix(
    chase,
    { ...fix, speed: fix.speed || kt2().currentSpeedMph || 0 },
    {
      travelMode: travelMode(),
      isNorthUp: kt2().compassMode?.() === 'north',
      line: points.length > 1 ? lineOf(points) : null,
      now: performance.now(),
    },
  );
  run();
  showWayBack(fix, points);
}

/**
 * Without a connection there is no new way, nor a street on the map: what helps is the old line and the driver, both seen
 * from above.
 */
function showWayBack(at: LatLng, points: LngLat[]): void {
  const map = theMap();
  const { isWithoutRoute, hasNoConnection } = kt2().rerouteState ?? {};
  const isLost = isWithoutRoute && hasNoConnection && points.length > 1;
  const { clientWidth = 0, clientHeight = 0 } = (isLost && map?.getCanvas()) || {};
  const back = isLost ? viewOfWayBack(at, lineOf(points), Math.min(clientWidth, clientHeight)) : null;
  isSeenFromAbove = back !== null;
  if (!map || !back || isPaused) return;
  byOwner(() => map.easeTo({ ...back, pitch: 0, duration: WAY_BACK_MS }));
}

/** With a weak signal the driver is shown where they most likely are on the route. */
function onFix(fix: DriverFix): void {
  if (!guessedPlace()) ingestGps(fix);
}

function run(): void {
  if (isRunning) return;
  isRunning = true;
  lastFrameAt = performance.now();
  requestAnimationFrame(drawFrame);
}

function drawFrame(): void {
  const map = theMap();
  const { current, target } = chase;
  if (!map || !current || !target) {
    isRunning = false;
    return;
  }
  const now = performance.now();
  // Whoever follows the route has heard of the fix by now.
  const toManeuver = kt2()._distanceToManeuverM;
  const { road } = target;
  if (road && toManeuver !== undefined && toManeuver < Infinity && (chase.gps?.speed ?? 0) >= DRIVING_MPH) road.until ??= road.from + toManeuver;
  const next = glide(current, target, now, Math.min(LONGEST_FRAME_MS, now - lastFrameAt));
  lastFrameAt = now;
  chase.current = next;
  if (!isPaused && !isSeenFromAbove) {
    const { clientWidth: width, clientHeight: height } = map.getCanvas();
    const center = cameraCenterForGps(next, target.prof, { width, height, fieldOfView: map.getVerticalFieldOfView() });
    moveMap(map, { center, bearing: next.bearing, pitch: next.pitch, zoom: next.zoom });
  }
  placeDriver({ lat: next.lat, lng: next.lng, bearing: expectedPlace(target, now).course });
  publishShownPlace(next);
  if (hasArrived(next, target, now)) isRunning = false;
  else requestAnimationFrame(drawFrame);
}

function moveMap(map: MapInstance, view: Parameters<MapInstance['jumpTo']>[0]): void {
  byOwner(() => map.jumpTo({ ...view, padding: { top: 0, bottom: 0, left: 0, right: 0 } }));
}

function byOwner(move: () => void): void {
  window.__KT_CAMERA_AUTHORITY_CALL__ = true;
  try {
    move();
  } finally {
    window.__KT_CAMERA_AUTHORITY_CALL__ = false;
  }
}

/** Back to the driver, without the wait for the chase view. */
function recenter(): void {
  isPaused = false;
  chase.movingSince = performance.now() - PROFILES[travelMode()].delayMs;
  chase.mode = 'follow';
  const { gps, target } = chase;
  if (gps) ingestGps(gps);
  // In a tunnel the driver has gone on since.
  if (target && chase.target?.road?.line === target.road?.line) {
    Object.assign(chase.target!, { road: target.road, at: target.at, slowing: target.slowing });
  }
  run();
}

/** For a driver who wishes it themselves: pages also recenter on every way back to the map. */
function recenterOnWish(): void {
  askAgainForPosition();
  recenter();
}

/** With a new way to the same place the driver may go on looking around. */
function setRouteMode(): void {
  const isLookingAround = isPaused && chase.routeActive;
  chase.routeActive = true;
  chase.mode = 'route';
  recenter();
  isPaused = isLookingAround;
}

/** Metres from its start at which a route's line surely follows the road. */
const FIRST_M = 15;

/** The way ahead leads up for whoever hasn't driven yet: "Head straight" is there. */
function startRouteMode(): void {
  const points = kt2().routeGet?.().routeGeometry?.coordinates ?? [];
  if (!chase.lastGoodBearing && points.length > 1) chase.lastGoodBearing = pointAlong(lineOf(points), FIRST_M).heading;
  isPaused = false;
  setRouteMode();
}

function stopRouteMode(): void {
  chase.routeActive = false;
}

/** The one owner of the map's camera. */
export function installFollowCamera(): void {
  const shared = kt2();
  const camera: ChaseCamera = {
    ingestGps,
    recenter,
    startChase: recenter,
    setRouteMode,
    stopRouteMode,
    lock: () => void (chase.mode = 'locked'),
    getMode: () => chase.mode,
    debug: () => ({ ...chase, running: isRunning, cfg: PROFILES, mapReady: theMap() !== null, travelMode: travelMode() }),
  };
  shared.mapCameraAuthority = shared.navCam = camera;
  shared.mapRecenter = recenterOnWish;
  shared.on?.('route:started', startRouteMode);
  shared.on?.('route:stopped', stopRouteMode);
  whenMapExists(guard);
  whenReady(() => {
    const subscribers = (shared._gpsSubscribers ??= []);
    if (!subscribers.includes(onFix)) subscribers.push(onFix);
    window.addEventListener('kt:gps:weak', ({ detail }) => onFix({ ...detail, speed: detail.speed ?? 0 }));
    window.addEventListener('kt:guessed-place', ({ detail }) => ingestGps({ ...detail, speed: detail.mph }));
    console.log('[MapCameraAuthority] active — single camera owner');
  });
}

export interface ChaseCamera {
  ingestGps: (fix: DriverFix) => void;
  recenter: () => void;
  startChase: () => void;
  /** A route is being driven: the chase view holds at any speed. */
  setRouteMode: () => void;
  stopRouteMode: () => void;
  /** Changes only what `getMode` answers, until the next fix. */
  lock: () => void;
  getMode: () => Chase['mode'];
  debug: () => object;
  /** Callers look for it, and find none. */
  heading?: undefined;
}
