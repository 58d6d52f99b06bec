/*
 * Runs the drive page's map: it waits for a first position, opens the map there and then moves the
 * camera and the driver's mark along. `boot` subscribes `follow` to the positions; it refuses or
 * accepts each one, updates the shared `kt2` state and hands over to `chase` for the camera.
 * Guessed places and readings that are too coarse take the shorter path through `showRoughly`.
 * `userPos` is where the driver is shown, while `gpsPosition` holds the accepted reading.
 */
import type { EaseToOptions, Map as MapInstance } from 'maplibre-gl';
import { byId, isShown } from '../../browser/dom.ts';
import { announce } from '../../browser/events.ts';
import { kt2 } from '../../browser/kt2.ts';
import { createMap, loadMapLibrary, type MapLibrary } from '../../browser/map/map-library.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { guessedPlace } from '../../browser/weak-signal.ts';
import type { LngLat } from '../../lib/geo.ts';
import type { GuessedPlace } from '../../lib/route/guessed-place.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { viewOfWayBack } from '../../lib/route/way-back.ts';
import { showNoMap, tellLostStreets } from '../../ui/map-notice.ts';
import { drive } from '../state/drive.ts';
import { type EngineFix, type KnownPosition, refusalOf, toEngineFix } from './accepted-fix.ts';
import { raiseBuildings } from './buildings.ts';
import { CHASE_PITCH, chaseBearing, chaseZoom, NEAR_ZOOM } from './chase-view.ts';
import { checkRouteRender } from './destination-marker.ts';
import { GLIDE, keepUserMarker, updateUserMarker } from './driver-layer.ts';
import type { MapEngine } from './engine-state.ts';
import type { GpsOwner } from './gps-owner.ts';
import { ktLoadLastGps, ktSaveLastGps } from './last-fix.ts';
import { ktUpdateSmoothPosition } from './position-glide.ts';
import { keepRouteLine } from './route-line.ts';

const FIRST_FIX_MS = 8000;
const CHECK_EVERY_MS = 2000;
const LOAD_AGAIN_MS = 10_000;
const WORLD: LngLat = [0, 20];
/** The driver's mark stands so far below the middle, of a high screen, that more of the road ahead is seen. */
const BELOW_MIDDLE = 120;
/**
 * A container 700 pixels high gives 100; from 840 on it is the full 120.
 */
const belowMiddle = (map: MapInstance) => Math.min(BELOW_MIDDLE, Math.round(map.getContainer().clientHeight / 7));

/** Calls with each position, beginning with the last one if there is any. */
const onPosition = (owner: GpsOwner, work: (position: KnownPosition) => void) =>
  owner.subscribe(({ type }) => {
    const { lat, lng, speed, heading, accuracy } = owner.getState();
    // Comparing with null lets a coordinate of 0 through.
    if (type === 'position' && lat !== null && lng !== null) work({ lat, lng, speed, heading, accuracy });
  });

/**
 * Resolves with the first position, or with null once the time is up. The timer runs on after a
 * success, and its `resolve(null)` then has no effect. It is also what ends the subscription,
 * since a position told during subscribing would arrive before `stop` has a value.
 */
function waitForFirstFix(owner: GpsOwner, ms: number): Promise<KnownPosition | null> {
  return new Promise((resolve) => {
    const stop = onPosition(owner, resolve);
    setTimeout(() => {
      stop?.();
      resolve(null);
    }, ms);
  });
}

/** `routeCourse` tells the direction of the driven route where the driver is. */
export function installMapEngine(owner: GpsOwner, routeCourse: () => number | null): void {
  const engine: MapEngine = {
    ktRouteActive: false,
    map: null,
    token: '',
    destMarker: null,
    watchId: null,
    userPos: null,
    followUser: true,
    initDone: false,
    smoothPos: null,
    targetPos: null,
    positionLayerReady: false,
    _lastStableBearing: null,
  };
  window.KTMap = window.KT = engine;
  // Ticks before the map is open do nothing, because `checkRouteRender` waits for `initDone`.
  setInterval(checkRouteRender, CHECK_EVERY_MS, engine);
  whenReady(() => void boot(engine, owner, routeCourse));
}

async function boot(engine: MapEngine, owner: GpsOwner, routeCourse: () => number | null): Promise<void> {
  engine.token = 'no-token-required';
  const status = byId('ktMapStatus');
  if (status) status.textContent = 'Getting your location…';
  // The largest part of the page comes meanwhile.
  void loadMapLibrary().catch(() => {});
  owner.init();
  const first = await waitForFirstFix(owner, FIRST_FIX_MS);
  // The first reading isn't put through `refusalOf`. If none comes within 8 seconds, the last
  // saved place serves instead, and without that the map opens on the world.
  const start = first ? { lng: first.lng, lat: first.lat, ts: Date.now() } : ktLoadLastGps();
  if (start) {
    const shared = kt2();
    engine.userPos = [start.lng, start.lat];
    // This is also the place against which `follow` checks the next reading.
    shared.gpsPosition = shared.rawGpsPosition = shared.displayPosition = shared.smoothGpsPosition = start;
  }
  kt2()._gpsSubscribers ??= [];
  engine.watchId = owner.getState().watchId;
  // A last known position is told again at once, so `follow` can run before there is a map. The
  // mark and the camera are then skipped, but `userPos` is already set when the map opens.
  onPosition(owner, (position) => follow(engine, position, routeCourse));
  window.addEventListener('kt:guessed-place', ({ detail }) => showRoughly(engine, detail, routeCourse()));
  await initMap(engine);
}

async function initMap(engine: MapEngine): Promise<void> {
  const container = byId('ktMap');
  if (engine.initDone || !container) return;
  const notice = byId('ktMapNotice');
  const library = await loadMapLibrary().catch((error: unknown) => showNoMap(notice, error, true));
  if (!library) {
    // A lost request mustn't cost the map for the whole drive.
    setTimeout(initMap, LOAD_AGAIN_MS, engine);
    return;
  }
  notice?.setAttribute('hidden', '');
  try {
    openMap(engine, library, container);
  } catch (error) {
    // Unlike a library that didn't load, a map that can't be opened isn't tried again.
    showNoMap(notice, error);
  }
}

function openMap(engine: MapEngine, library: MapLibrary, container: HTMLElement): void {
  const { userPos } = engine;
  const map = createMap(library, {
    container,
    center: userPos ?? WORLD,
    zoom: userPos ? NEAR_ZOOM : 1.5,
    pitch: userPos ? CHASE_PITCH : 0,
    // The library clamps to 60 otherwise.
    maxPitch: 85,
    bearing: 0,
    canvasContextAttributes: { antialias: true },
    tellLost: tellLostStreets,
  });
  engine.map = map;
  map.addControl(new library.NavigationControl({ showCompass: false, visualizePitch: false }), 'bottom-left');
  void map.once('load', () => {
    // Without a known place the world stays in view until `chase` gets a position.
    if (!engine.userPos) return;
    updateUserMarker(engine);
    map.easeTo({ center: engine.userPos, zoom: NEAR_ZOOM, pitch: CHASE_PITCH, bearing: kt2().activeHeading ?? 0, duration: 800 });
  });
  // A new style comes without the layers added to the old one, so the houses are raised after
  // each.
  map.on('style.load', () => raiseBuildings(map));
  // Whoever shows it again lets it measure itself.
  map.on('resize', () => catchUp(map));
  keepRouteLine(map);
  keepUserMarker(engine, map);
  // Has to be set before the call below, which would otherwise return at once.
  engine.initDone = true;
  console.log('[KTMap] Initialized — Shell M4 3D standard surface');
  checkRouteRender(engine);
}

/**
 * Takes a reading through refusal, smoothing, drawing and camera. `kt:gps` is announced last, so
 * its listeners find the shared state already up to date.
 */
function follow(engine: MapEngine, position: KnownPosition, routeCourse: () => number | null): void {
  const shared = kt2();
  const now = Date.now();
  // The comparison is with the last accepted place; a refused reading doesn't replace it.
  const refusal = refusalOf(position, shared.gpsPosition, now);
  if (refusal) {
    // At 30 mph, an accuracy of 45 m is over the limit of 40: the place is refused, but the speed
    // is kept. An impossible jump carries no speed and leaves the state as it was.
    if (refusal.speed !== undefined) shared.currentSpeedMph = refusal.speed;
    // While there is a guessed place the mark belongs to it, and a coarse reading would pull it
    // away.
    if (refusal.speed !== undefined && !guessedPlace()) {
      showRoughly(engine, { ...position, mph: refusal.speed, heading: position.heading ?? Number.NaN }, routeCourse());
    }
    console.log(...refusal.reason);
    return;
  }
  // Has to come before `gpsPosition` is overwritten, because the movement bearing is measured from
  // the place before.
  const fix = toEngineFix(position, shared.gpsPosition ?? ktLoadLastGps(), now);
  const { lat, lng, speed, heading, accuracy, ts } = fix;
  shared.gpsPosition = shared.rawGpsPosition = fix;
  shared.currentSpeedMph = speed;
  // A reading without a heading leaves the last known one in place.
  if (Number.isFinite(heading)) shared.compassHeading = shared.activeHeading = heading;
  ktSaveLastGps(fix);

  // With a weak signal the driver is shown where they most likely are on the route.
  if (!engine.userPos || !guessedPlace()) engine.userPos = ktUpdateSmoothPosition(engine, lat, lng, speed, heading);
  const [shownLng, shownLat] = engine.userPos;
  // The smoothed place is for showing. `gpsPosition`, `_gpsTrySnap` and `kt:gps` get the
  // coordinates as they were read.
  shared.smoothGpsPosition = { lat: shownLat, lng: shownLng, speed, heading, accuracy, ts };
  shared.displayPosition = { ...shared.smoothGpsPosition, smooth: true };
  updateUserMarker(engine);
  chase(engine, fix, routeCourse());
  tellDiagnostics(engine, fix);

  window.KTRuntime?.write({ userLocation: { lng, lat, ts } });
  shared._gpsTrySnap?.(lat, lng, heading, speed);
  checkRouteRender(engine);
  announce('kt:gps', fix);
}

/** Shows a driver whose phone knows only roughly where it is. Nobody else hears of it. */
function showRoughly(engine: MapEngine, { lat, lng, mph, heading }: Roughly, routeCourse: number | null): void {
  engine.userPos = ktUpdateSmoothPosition(engine, lat, lng, mph, heading);
  updateUserMarker(engine);
  // The step between two rough places says little about the direction of travel. Without it,
  // `chaseBearing` uses the route, the heading or the last sure direction.
  chase(engine, { speed: mph, heading, movementBearing: Number.NaN, ts: Date.now() }, routeCourse);
}

type Roughly = Pick<GuessedPlace, 'lat' | 'lng' | 'mph' | 'heading'>;

function chase(engine: MapEngine, fix: Omit<EngineFix, 'lat' | 'lng' | 'accuracy'>, routeCourse: number | null): void {
  const { map, userPos } = engine;
  if (!map || !userPos) return;
  const { bearing, stable } = chaseBearing(fix, {
    route: engine.ktRouteActive ? routeCourse : null,
    phone: kt2().phoneBearing ?? null,
    stable: engine._lastStableBearing,
  });
  // Kept for the next call, so that the map doesn't start to turn with the phone when the driver
  // stops.
  engine._lastStableBearing = stable;
  // The way back is spread last, so its values replace those of the chase; null adds nothing. At
  // 40 mph without it, the zoom is 16.2.
  const view: EaseToOptions = {
    center: userPos,
    zoom: chaseZoom(fix.speed),
    pitch: CHASE_PITCH,
    bearing: bearing ?? map.getBearing(),
    offset: [0, belowMiddle(map)],
    ...wayBack(map, userPos),
  };
  // Behind the camera's picture, which needs the phone's strength itself, nobody sees the map move. But the road under
  // the driver is read from it.
  const box = map.getContainer();
  const isSeen = isShown(box) && getComputedStyle(box).visibility === 'visible';
  // With a reading each second, a hidden map moves at every fifth. `Math.abs` keeps it from
  // standing still for long after the clock has been set back.
  const isDue = isSeen || Math.abs(fix.ts - movedAt) >= UNSEEN_EVERY_MS;
  // A skipped view waits here for `catchUp`; a view that is carried out clears the older one,
  // which would lead back to a past place.
  unseen = isDue ? null : view;
  if (!isDue) return;
  movedAt = fix.ts;
  map.easeTo({ ...view, ...(isSeen ? GLIDE : { duration: 0 }) });
}

/** Without a connection there is no new way, nor a street on the map: what helps is where the old one is. */
function wayBack(map: MapInstance, [lng, lat]: LngLat): EaseToOptions | null {
  const { route, reroute } = drive;
  if (!route || !reroute.hasNoConnection) return null;
  const { clientWidth, clientHeight } = map.getContainer();
  const view = viewOfWayBack({ lat, lng }, lineOf(route.geometry), Math.min(clientWidth, clientHeight));
  // Shown flat and centred, in place of the chase's lean and offset. If no view comes back, the
  // chase goes on as usual.
  return view && { ...view, pitch: 0, offset: [0, 0] };
}

const UNSEEN_EVERY_MS = 5000;
let movedAt = 0;

/** Where the map has to be once somebody looks at it again. */
let unseen: EaseToOptions | null = null;

/**
 * Runs on each resize. For a map that was in view nothing is waiting, so the camera stays where it
 * is.
 */
function catchUp(map: MapInstance): void {
  if (unseen) map.easeTo({ ...unseen, duration: 0 });
  unseen = null;
}

/** The page's style shows this line to developers only. */
function tellDiagnostics({ map, followUser }: MapEngine, { lat, lng, speed, accuracy, heading }: EngineFix): void {
  let line = byId('_ktGpsDiag');
  // The first accepted fix creates the line, and later ones reuse it.
  if (!line) {
    line = document.createElement('div');
    line.id = '_ktGpsDiag';
    document.body.append(line);
  }
  const place = `GPS: ${lat.toFixed(5)},${lng.toFixed(5)} | ${speed}mph | acc:${Math.round(accuracy)}m`;
  line.textContent = `${place} | map:${Boolean(map)} | follow:${followUser} | heading:${Math.round(heading)}`;
}
