import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';
import { whereLeft } from '../browser/position.ts';
import { forgetRoute, isRouteStored, storedRoute, storeRoute } from '../browser/records/route-store.ts';
import { asTold, isSilent, showGuessedPlace } from '../browser/weak-signal.ts';
import { distanceBetween } from '../lib/geo.ts';
import type { GpsFix, PhoneReading } from '../lib/gps-fix.ts';
import type { DirectionsResponse } from '../lib/route/directions.ts';
import { atStart, follow, ON_LINE_M } from '../lib/route/follow-route.ts';
import { guessedPlaceOf } from '../lib/route/guessed-place.ts';
import { PHASE } from '../lib/route/guidance-packet.ts';
import { followerInstruction } from '../lib/route/maneuver-wording.ts';
import { emptyNav, type FollowerNav, measureSteps, navStateOf, wayOf } from '../lib/route/nav-record.ts';
import { newRoute, withNewRoute } from '../lib/route/new-route.ts';
import { drivenBy, drivenOn, hasParked, isOver, type LastDriven } from '../lib/route/parking.ts';
import { lineOf } from '../lib/route/route-line.ts';
import { pointAlong, progressOn } from '../lib/route/route-progress.ts';
import { begunAt, destinationOf, readRoute, type RouteRecord, type StoredRoute } from '../lib/route/route-record.ts';
import { arrowOf } from '../lib/route/route-step.ts';
import { drawRoute, eraseRoute, hasStyle } from '../ui/route-drawing.ts';
import { arrive, leavePlace } from './arrival.ts';
import { hasPlacesAhead, takePlaces, watchPlaces } from './loop-places.ts';
import { installRouteBridge } from './route-bridge.ts';

const START_AFTER_MS = 500;
/** Until then the position known may still be that of an earlier drive. */
const SETTING_OUT_MS = 30_000;
/** Who is farther along comes back to a route begun before. */
const UNDER_WAY_M = 50;
/** Route lines may begin with a short piece across the road. */
const FIRST_M = 15;

/** On this drive, or before the page was opened again. */
let lastDriven: LastDriven | null = null;

/** Guides along the stored route: loads it, follows the driver through its steps, ends it. */
export function installRouteFollower(): void {
  lastDriven = whereLeft();
  const nav = emptyNav();
  window.KTNav = nav;
  window.KTNavLoadRoute = window.ktLoadRoute = () => load(nav);
  window.KTNavEndRoute = window.ktEndNav = () => endNav(nav);
  kt2().routeSwapRoute = (response, reason) => swapRoute(nav, response, reason);
  installRouteBridge(nav);
  (kt2()._gpsSubscribers ??= []).push((fix) => onFix(nav, fix));
  window.addEventListener('kt:gps:weak', ({ detail }) => onWeakReading(nav, detail));
  setInterval(() => goOnWithoutFix(nav), 1000);
  setTimeout(() => {
    start(nav, 0);
    keepDrawn(nav);
    whenStyled(() => window.ktLoadHazards?.());
  }, START_AFTER_MS);
}

const theMap = () => window.KTState?.map;
/** The page says so when the phone can't draw the map. */
const isMapMissing = () => byId('ktMapNotice')?.hidden === false;

/** Waits for the record that the route picker may still be writing. */
function start(nav: FollowerNav, attempt: number): void {
  const announced = new URLSearchParams(location.search).get('nav') === '1';
  const stored = isRouteStored();
  if (announced && !stored && attempt < 10) setTimeout(() => start(nav, attempt + 1), 150);
  else if (announced || stored) load(nav);
}

/** Guidance never waits for the map: the line comes when there is one, and again with each new style. */
function keepDrawn(nav: FollowerNav): void {
  const map = theMap();
  if (!map) {
    setTimeout(() => keepDrawn(nav), 300);
    return;
  }
  map.on('style.load', () => draw(nav));
  draw(nav);
}

/** Asks the map again and again, since its own notice may have come long ago. */
function whenStyled(work: () => void): void {
  const map = theMap();
  if (map ? hasStyle(map) : isMapMissing()) work();
  else setTimeout(() => whenStyled(work), 250);
}

function draw({ active, geometry }: FollowerNav): void {
  const map = theMap();
  if (active && map && hasStyle(map)) drawRoute(map, geometry);
}

function load(nav: FollowerNav): void {
  try {
    const record = storedRoute();
    if (!record?.selectedRoute) return;
    const route = readRoute(record);
    if (!route) {
      console.warn('[KTNav] no geometry');
      return;
    }
    leavePlace();
    const destination = destinationOf(route.destination);
    lastDriven = drivenOn(record, lastDriven);
    if (isOver(record, destination, lastDriven, Date.now(), lineOf(route.points))) {
      forgetRoute();
      return;
    }
    takeRoute(nav, route);
    nav.destination = destination;
    kt2().ktRouteActive = true;
    document.body.classList.add('ktRouteActive');
    kt2().currentDestination = nav.destination?.name ?? null;
    draw(nav);
    const isResumed = resume(nav, record);
    takePlaces(record.via, nav._lastRouteProgressM ?? 0);
    if (!isResumed) announceStart(nav);
  } catch (error) {
    console.warn('[KTNav load]', error);
  }
}

function takeRoute(nav: FollowerNav, { points, steps, seconds }: Omit<StoredRoute, 'destination'>): void {
  const begin = { active: true, lastSpokenStep: -1, geometry: points, steps, routeSeconds: seconds, _routeStartedAt: Date.now() };
  Object.assign(nav, atStart(), begin);
  measureSteps(nav);
}

/** A driver who comes back to the page on the way goes on from where they are. */
function resume(nav: FollowerNav, record: RouteRecord): boolean {
  const at = window.KTState?.userPos;
  const isOld = Date.now() - begunAt(record) > SETTING_OUT_MS;
  if (!isOld || !at) return false;
  const here = { lat: at[1], lng: at[0], speed: 0 };
  const { line } = wayOf(nav);
  const start = line.points[0];
  // Where a loop begins, it ends, too.
  if (start && distanceBetween(here.lat, here.lng, start[1], start[0]) < UNDER_WAY_M) return false;
  const left = progressOn(line, here.lat, here.lng);
  const isOnLine = !left || left.distanceM < ON_LINE_M;
  // Who is off the line has left it for fuel maybe, and goes on from there until there is a new one.
  const from = isOnLine ? here : { ...here, ...pointAlong(line, left.progressM) };
  const { progress } = follow(wayOf(nav), { ...nav, _lastProjTickAt: 0 }, from, Date.now());
  if ((progress._lastRouteProgressM ?? 0) < UNDER_WAY_M) return false;
  // The position may be an old one, so the first fix may find the driver anywhere, and only that one can show that they are there.
  Object.assign(nav, progress, { _lastProjTickAt: 0, _turnCompletedAt: null, _arrivalFired: false });
  tellGuidance(nav, kt2().gpsPosition ?? { ...here, heading: Number.NaN, accuracy: 0, ts: Date.now() });
  return true;
}

function announceStart(nav: FollowerNav): void {
  const { gpsPosition: fix } = kt2();
  if (fix && follow(wayOf(nav), nav, fix, Date.now()).progress.stepIndex > 0) {
    // Whoever is moving hears of the first turn when it is due.
    window.ktSpeakOnce?.('Route started.');
    return;
  }
  faceStart(nav);
  const [first, second, third] = nav.steps;
  const instruction = followerInstruction(first, second);
  if (!instruction) return;
  window.KTManeuverHUD?.show(arrowOf(first), instruction, 'START', followerInstruction(second, third), PHASE.COMMIT);
  window.ktSpeakOnce?.(`Route started. ${instruction}.`);
}

/** "Head straight" is where the road leads up the screen. */
const faceStart = ({ geometry }: FollowerNav) => kt2().faceWay?.(pointAlong(lineOf(geometry), FIRST_M).heading);

/** Goes on along a new route to the same destination, now and after a reload. */
function swapRoute(nav: FollowerNav, response: DirectionsResponse, reason: string): boolean {
  const route = newRoute(response);
  // The answer may come after the driver has stopped or arrived.
  if (!route || !nav.active || nav._arrivalFired) return false;
  takeRoute(nav, route);
  takePlaces(route.via);
  draw(nav);
  try {
    const record = storedRoute();
    if (record) storeRoute(withNewRoute(record, route));
  } catch (error) {
    console.warn('[KTNav] new route not stored', error);
  }
  console.info('[KTNav] route swapped:', reason);
  return true;
}

function endNav(nav: FollowerNav): void {
  Object.assign(nav, { active: false, steps: [], geometry: [] });
  showGuessedPlace(null);
  kt2().ktRouteActive = false;
  document.body.classList.remove('ktRouteActive');
  eraseRoute(theMap());
  const banner = byId('ktManeuverBanner');
  if (banner) banner.style.display = 'none';
  banner?.classList.remove('active');
  forgetRoute();
}

function onFix(nav: FollowerNav, fix: GpsFix): void {
  if (nav.active && nav.steps.length) followReading(nav, asTold(fix));
  tellGuidance(nav, fix);
}

function onWeakReading(nav: FollowerNav, reading: PhoneReading): void {
  if (!nav.active || !nav.steps.length) return;
  followReading(nav, reading);
  tellGuidance(nav, { ...reading, speed: nav.speedMph });
}

const tellGuidance = (nav: FollowerNav, fix: Pick<GpsFix, 'lat' | 'lng' | 'speed'>) =>
  window.KTGuidanceEngine?.tick(fix, navStateOf(nav, kt2().rerouteState?.isWithoutRoute));

/** In a tunnel the driver goes on all the same. */
function goOnWithoutFix(nav: FollowerNav): void {
  const { newestReading: last } = kt2();
  if (!nav.active || !last || !isSilent()) return;
  followReading(nav, null);
  tellGuidance(nav, { ...last, speed: nav.speedMph });
}

function followReading(nav: FollowerNav, reading: PhoneReading | null): void {
  const way = wayOf(nav);
  const destination = hasPlacesAhead() ? null : way.destination;
  const now = Date.now();
  if (hasParked(destination, lastDriven, now, way.line)) {
    endNav(nav);
    return;
  }
  lastDriven = drivenBy(reading, lastDriven, now);
  const { progress, arrived } = follow({ ...way, destination }, nav, reading, now);
  Object.assign(nav, progress);
  showGuessedPlace(guessedPlaceOf(nav));
  if (reading) watchPlaces(reading, progress._lastRouteProgressM ?? 0);
  if (arrived) arrive(nav, () => endNav(nav));
}
