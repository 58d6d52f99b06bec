import { byId } from '../browser/dom.ts';
import { beginJourney, followerOf, keepJourney, theJourney } from '../browser/journey.ts';
import { kt2 } from '../browser/kt2.ts';
import { whereLeft } from '../browser/position.ts';
import { guideInOneTab } from '../browser/page/driven-tab.ts';
import { forgetDriven } from '../browser/records/driven-store.ts';
import { forgetRoute, guidedRoute, isRouteStored, routeToGuide, storeRoute } from '../browser/records/route-store.ts';
import { findWayAnew } from '../browser/way-anew.ts';
import type { GpsFix, PhoneReading } from '../lib/gps-fix.ts';
import type { DirectionsResponse } from '../lib/route/directions.ts';
import { PHASE } from '../lib/guidance/guidance-packet.ts';
import { type Beginning, goOn, guessFrom, hasSetOut, type Journey, setOut } from '../lib/route/journey.ts';
import { endingAt } from '../lib/route/last-step.ts';
import { followerInstruction } from '../lib/guidance/maneuver-wording.ts';
import { emptyNav, type FollowerNav, navStateOf, wayOf } from '../lib/route/nav-record.ts';
import { newRoute, withNewRoute } from '../lib/route/new-route.ts';
import { drivenOn, isOver, type LastDriven } from '../lib/route/parking.ts';
import { lineOf } from '../lib/route/route-line.ts';
import { pointAlong } from '../lib/route/route-progress.ts';
import { destinationOf, isSettingOut, readRoute, type RouteRecord, type StoredRoute } from '../lib/route/route-record.ts';
import { arrowOf } from '../lib/route/route-step.ts';
import { drawRoute, eraseRoute, hasStyle } from '../ui/route-drawing.ts';
import { arrive, leavePlace } from './arrival.ts';
import { installRouteBridge } from './route-bridge.ts';

const START_AFTER_MS = 500;
/** Route lines may begin with a short piece across the road. */
const FIRST_M = 15;

/** Where the phone was before the driver opened the page, or turned to it. */
let leftAt: LastDriven | null = null;

/** Guides along the stored route: loads it, follows the driver through its steps, ends it. */
export function installRouteFollower(): void {
  leftAt = whereLeft();
  const nav = emptyNav();
  window.KTNav = nav;
  window.KTNavLoadRoute = window.ktLoadRoute = () => load(nav);
  window.KTNavEndRoute = window.ktEndNav = () => endNav(nav);
  kt2().routeSwapRoute = (response, reason) => swapRoute(nav, response, reason);
  installRouteBridge(nav);
  const { onFix, onWeakReading, onSecond } = followerOf({ follow: (reading) => followReading(nav, reading), tell: (at) => tellGuidance(nav, at) });
  (kt2()._gpsSubscribers ??= []).push(onFix);
  window.addEventListener('kt:gps:weak', ({ detail }) => onWeakReading(detail));
  setInterval(onSecond, 1000);
  setTimeout(() => {
    start(nav, 0);
    keepDrawn(nav);
    whenStyled(() => window.ktLoadHazards?.());
    guideInOneTab({ leave: () => leaveDrive(nav), goOn: () => goOnHere(nav) });
  }, START_AFTER_MS);
}

function leaveDrive(nav: FollowerNav): void {
  endNav(nav);
  kt2().currentDestination = '';
}

function goOnHere(nav: FollowerNav): void {
  leftAt = whereLeft();
  if (leftAt && window.KTState) window.KTState.userPos = [leftAt.lng, leftAt.lat];
  load(nav);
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
    const record = routeToGuide();
    if (!record?.selectedRoute) return;
    const route = readRoute(record);
    if (!route) {
      console.warn('[KTNav] no geometry');
      void findWayAnew(leftAt, () => load(nav));
      return;
    }
    leavePlace();
    nav.destination = destinationOf(route.destination);
    const seen = theJourney()?.lastDriven ?? leftAt;
    if (isOver(record, nav.destination, seen, Date.now(), lineOf(route.points))) {
      forgetRoute();
      return;
    }
    takeRoute(nav, route, { via: record.via, lastDriven: drivenOn(record, seen) });
    kt2().ktRouteActive = true;
    document.body.classList.add('ktRouteActive');
    kt2().currentDestination = nav.destination?.name ?? null;
    draw(nav);
    if (resume(nav, record)) return;
    forgetDriven();
    announceStart(nav);
  } catch (error) {
    console.warn('[KTNav load]', error);
  }
}

function takeRoute(nav: FollowerNav, { points, steps, seconds }: Omit<StoredRoute, 'destination'>, beginning: Beginning): void {
  Object.assign(nav, {
    active: true,
    lastSpokenStep: -1,
    geometry: points,
    steps: endingAt(steps, nav.destination),
    routeSeconds: seconds,
    _routeStartedAt: Date.now(),
  });
  keep(nav, setOut(wayOf(nav), beginning));
}

/** The published record tells the same under its own names. */
function keep(nav: FollowerNav, journey: Journey): void {
  Object.assign(nav, journey.where);
  keepJourney(journey);
}

/** A driver who comes back to the page on the way goes on from where they are. */
function resume(nav: FollowerNav, record: RouteRecord): boolean {
  const at = window.KTState?.userPos;
  const now = Date.now();
  if (!at || isSettingOut(record, now)) return false;
  const here = { lat: at[1], lng: at[0] };
  const { lastDriven } = theJourney()!;
  const journey = guessFrom(beginJourney(wayOf(nav), { via: record.via, lastDriven, comesBack: true }), here, now);
  if (!hasSetOut(journey)) return false;
  keep(nav, journey);
  tellGuidance(nav, kt2().gpsPosition ?? { ...here, speed: 0 });
  return true;
}

function announceStart(nav: FollowerNav): void {
  const { gpsPosition: fix } = kt2();
  if (fix && goOn(theJourney()!, fix, Date.now()).where.stepIndex > 0) {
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
  const journey = theJourney();
  // The answer may come after the driver has stopped or arrived.
  if (!route || !journey || journey.end) return false;
  takeRoute(nav, route, { via: route.via, lastDriven: journey.lastDriven, mph: journey.where.speedMph });
  draw(nav);
  const record = guidedRoute();
  if (record) storeRoute(withNewRoute(record, route));
  console.info('[KTNav] route swapped:', reason);
  return true;
}

function endNav(nav: FollowerNav): void {
  Object.assign(nav, { active: false, steps: [], geometry: [] });
  keepJourney(null);
  kt2().ktRouteActive = false;
  document.body.classList.remove('ktRouteActive');
  eraseRoute(theMap());
  const banner = byId('ktManeuverBanner');
  if (banner) banner.style.display = 'none';
  banner?.classList.remove('active');
  forgetRoute();
}

const tellGuidance = (nav: FollowerNav, fix: Pick<GpsFix, 'lat' | 'lng' | 'speed'>) =>
  window.KTGuidanceEngine?.tick(fix, navStateOf(nav, kt2().rerouteState?.isWithoutRoute));

function followReading(nav: FollowerNav, reading: PhoneReading | null): void {
  const before = theJourney()!;
  const journey = goOn(before, reading, Date.now());
  keep(nav, journey);
  if (before.end) return;
  if (journey.end === 'parked') endNav(nav);
  else if (journey.end === 'arrived') arrive(nav, () => endNav(nav));
}
