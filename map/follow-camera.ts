import { byId } from '../browser/dom.ts';
import { askAgainForPosition } from '../browser/position.ts';
import { kt2 } from '../browser/kt2.ts';
import { guessedPlace } from '../browser/weak-signal.ts';
import { angleBetween, type LatLng, type LngLat, METRES_PER_DEGREE } from '../lib/geo.ts';
import { lineOf } from '../lib/route/route-line.ts';
import { viewOfWayBack } from '../lib/route/way-back.ts';
import { showSpeed } from '../ui/speed.ts';
import { shownPlace, updateMarker } from './marker.ts';
import { pageState } from './state.ts';

/** The map's tilt while it follows the driver. */
export const PITCH = 60;
/**
 * The driver sits below the middle of the screen, so that more of the road ahead shows; on a phone that lies on its side
 * also to the right of it, where the next maneuver's banner doesn't reach.
 */
export function placeOnScreen(width: number, height: number): [x: number, y: number] {
  if (width <= height || height > LOW_SCREEN) return [0, 160];
  return [height > LOWEST_SCREEN ? width * 0.14 : 0, height * 0.24];
}
/** As in the page's style. */
const LOW_SCREEN = 560;
/** With enlarged text, where the banner leaves room below it and the buttons don't beside them. */
const LOWEST_SCREEN = 300;
/** Kept until the size changes: asking for it lays the page out, which every position has just written to. */
let place: [x: number, y: number] | undefined;
const offset = () => (place ??= placeOnScreen(window.innerWidth, window.innerHeight));

const NO_PADDING = { top: 0, right: 0, bottom: 0, left: 0 };
/** With each move, since any may be the first that leaves the world's view. */
export const AROUND_DRIVER = { pitch: PITCH, padding: NO_PADDING };

/** For a driver whose place nobody knows yet. In the middle of the screen the tilted world would end below its top. */
export function showWorld(): void {
  pageState().map?.setPadding({ ...NO_PADDING, bottom: window.innerHeight / 2 });
}

/** From here on the course tells where the car points. */
const DRIVING_MPH = 4;

export interface CameraMove {
  center: LngLat;
  bearing: number;
  zoom: number;
  duration: number;
}

export interface LastMove {
  at?: LngLat;
  bearing?: number;
}

/** The camera's answer to a fix, or null when the driver has hardly moved and the map should stay still. */
export function nextCameraMove(
  last: LastMove,
  compass: number,
  at: LngLat,
  mph: number,
  heading: number,
): CameraMove | null {
  const bearing = Number.isFinite(heading) && mph >= DRIVING_MPH ? heading : last.bearing || compass || 0;
  // Flat and without narrowing towards the poles: the dead bands only need to be cheap.
  const moved = last.at
    ? Math.hypot(at[1] - last.at[1], at[0] - last.at[0]) * METRES_PER_DEGREE
    : Number.POSITIVE_INFINITY;
  const turned = angleBetween(bearing, last.bearing ?? 0);
  if (mph < 1 && moved < 4) return null;
  if (mph < 5 ? moved < 2 && turned < 6 : moved < 1 && turned < 3) return null;
  return { center: at, bearing, zoom: zoomAt(mph), duration: mph > 10 ? 700 : mph > 2 ? 500 : 300 };
}

function zoomAt(mph: number): number {
  if (mph < 3) return 18;
  if (mph < 15) return 17.5;
  if (mph < 35) return 17;
  return mph < 55 ? 16.5 : 16;
}

/** The page's own work for each accepted fix: speed display, marker, camera. */
export function onGpsTick(lat: number, lng: number, mph: number, heading: number): void {
  const state = pageState();
  state.userPos = [lng, lat];
  state.speedMph = mph;
  showSpeed(byId('ktSpeedVal'), mph);
  // A weak fix is shown where the driver most likely is on the route.
  if (!guessedPlace()) showDriver(lat, lng, mph, heading);
}

export function showDriver(lat: number, lng: number, mph: number, heading: number): void {
  const state = pageState();
  if (mph >= DRIVING_MPH) state.facesWay = false;
  if (mph >= 3 && Number.isFinite(heading)) state._lastMarkerBearing = heading;
  updateMarker(lng, lat, state._lastMarkerBearing);

  if (!state.map || !state.followUser) return;
  const back = wayBack({ lat, lng });
  if (back) {
    state._lastEasePos = undefined;
    state.map.easeTo({ ...back, pitch: 0, duration: 700 });
    return;
  }
  const last: LastMove = { at: state._lastEasePos, bearing: state._lastEaseBearing };
  const move = nextCameraMove(last, state.heading, [lng, lat], mph, heading);
  if (!move) return;
  state._lastEasePos = move.center;
  state._lastEaseBearing = move.bearing;
  // Phones that leave out animations would jump with each position.
  state.map.easeTo({ ...move, ...AROUND_DRIVER, offset: offset(), essential: true });
}

/** Without a connection there is no new way, nor a street on the map: what helps is where the old one is. */
function wayBack(at: LatLng): ReturnType<typeof viewOfWayBack> {
  const { rerouteState, routeGet } = kt2();
  if (!rerouteState?.isWithoutRoute || !rerouteState.hasNoConnection) return null;
  const points = routeGet?.().geometry ?? [];
  return points.length > 1 ? viewOfWayBack(at, lineOf(points), Math.min(window.innerWidth, window.innerHeight)) : null;
}

/**
 * Turns the map so that the way ahead leads up, for a driver who stands: with no course of their own yet, their arrow points
 * that way, too. It stays so until they move.
 */
export function faceWay(bearing: number): void {
  const state = pageState();
  // 0 would count as none.
  state.facesWay = true;
  state._lastEaseBearing = bearing || 360;
  state._lastMarkerBearing ??= bearing;
  const at = shownPlace();
  if (!at) return;
  updateMarker(at[0], at[1], state._lastMarkerBearing);
  if (state.followUser) state.map?.easeTo({ center: at, zoom: 17, ...AROUND_DRIVER, bearing, offset: offset(), duration: 600 });
}

/** On a screen of another size the driver has another place, and who stands gets no move that would lead there. */
export function keepInPlace(): void {
  place = undefined;
  const { map, followUser } = pageState();
  const at = shownPlace();
  if (!at) return showWorld();
  // A move under way would lose its zoom and bearing.
  if (map?.isMoving()) map.once('moveend', keepInPlace);
  else if (followUser) map?.easeTo({ center: at, offset: offset(), duration: 0 });
}

/** Brings a camera that the driver dragged away back to the driver. */
export function recenter(): void {
  const state = pageState();
  state.followUser = true;
  askAgainForPosition();
  const at = shownPlace();
  if (!state.map || !at) return;
  state.map.easeTo({ center: at, zoom: 17, ...AROUND_DRIVER, bearing: state.heading, offset: offset(), duration: 600 });
}
