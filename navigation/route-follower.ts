import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';
import { forgetRoute, isRouteStored, storedRoute, storeRoute } from '../browser/route-store.ts';
import type { DirectionsResponse } from '../lib/directions.ts';
import type { NavDestination } from '../lib/followed-route.ts';
import type { GpsFix } from '../lib/gps-fix.ts';
import { PHASE } from '../lib/guidance-packet.ts';
import { followerInstruction } from '../lib/maneuver-wording.ts';
import { lineOf } from '../lib/route-line.ts';
import { readRoute, type RouteRecord, type StoredPlace, type StoredRoute } from '../lib/route-record.ts';
import { arrowOf } from '../lib/route-step.ts';
import { atStart, follow, isUnderWay, MOVING_MPH } from './follow.ts';
import { emptyNav, type FollowerNav, navStateOf } from './nav-record.ts';
import { newRoute, withNewRoute } from './new-route.ts';
import { installRouteBridge } from './route-bridge.ts';
import { drawRoute, eraseRoute, hasStyle } from './route-drawing.ts';
import { maneuversAlong } from './route-place.ts';
import { maneuverKey, maneuverKeys, noteSaid, wasSaid } from './said-maneuvers.ts';

const START_AFTER_MS = 500;
const END_AFTER_ARRIVAL_MS = 2500;
/** Until then the position known may still be that of an earlier drive. */
const SETTING_OUT_MS = 30_000;
/** A maneuver that guidance announced so lately needs no prompt. */
const SAME_MANEUVER_MS = 15_000;

/** Guides along the stored route: loads it, follows the driver through its steps, ends it. */
export function installRouteFollower(): void {
  const nav = emptyNav();
  window.KTNav = nav;
  window.KTNavLoadRoute = window.ktLoadRoute = () => load(nav);
  window.KTNavEndRoute = window.ktEndNav = () => endNav(nav);
  kt2().routeSwapRoute = (response, reason) => swapRoute(nav, response, reason);
  installRouteBridge(nav);
  (kt2()._gpsSubscribers ??= []).push((fix) => onFix(nav, fix));
  setTimeout(() => start(nav, 0), START_AFTER_MS);
}

const theMap = () => window.KTState?.map;
/** The page says so when the phone can't draw the map; the driver is guided without it. */
const isMapMissing = () => byId('ktMapNotice')?.hidden === false;

/** Waits for the record that the route picker may still be writing, and for the map. */
function start(nav: FollowerNav, attempt: number): void {
  const announced = new URLSearchParams(location.search).get('nav') === '1';
  const stored = isRouteStored();
  if (announced && !stored && attempt < 10) {
    setTimeout(() => start(nav, attempt + 1), 150);
    return;
  }
  const map = theMap();
  if (!map && !isMapMissing()) {
    setTimeout(() => start(nav, attempt), 300);
    return;
  }
  // A change of base map takes the line away with the old style.
  map?.on('style.load', () => nav.active && drawRoute(map, nav.geometry));
  whenStyled(() => {
    if (announced || stored) load(nav);
    window.ktLoadHazards?.();
  });
}

/** Asks the map again and again, since its own notice may have come long ago. Gives up after so many tries. */
function whenStyled(work: () => void, tries = Number.POSITIVE_INFINITY, giveUp?: () => void): void {
  const map = theMap();
  if (map ? hasStyle(map) : isMapMissing()) work();
  else if (tries > 0) setTimeout(() => whenStyled(work, tries - 1, giveUp), 250);
  else giveUp?.();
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
    takeRoute(nav, route);
    const isStart = !isResumed(nav, record);
    if (isStart) showStart(nav);
    nav.destination = destinationOf(route.destination);
    kt2().ktRouteActive = true;
    document.body.classList.add('ktRouteActive');
    kt2().currentDestination = route.destination && destinationName(route.destination);
    if (theMap() || isMapMissing()) drawAndAnnounce(nav, isStart);
    else setTimeout(() => load(nav), 800);
  } catch (error) {
    console.warn('[KTNav load]', error);
  }
}

function takeRoute(nav: FollowerNav, { points, steps }: Pick<StoredRoute, 'points' | 'steps'>): void {
  Object.assign(nav, atStart(), { active: true, geometry: points, steps, _routeStartedAt: Date.now() });
  measureSteps(nav);
}

/** A driver who comes back to the page on the way would only be misled by how the route starts. */
function isResumed(nav: FollowerNav, { startedAt }: RouteRecord): boolean {
  const at = window.KTState?.userPos;
  const isOld = Date.now() - new Date(startedAt ?? Number.NaN).getTime() > SETTING_OUT_MS;
  return isOld && at ? isUnderWay(wayOf(nav), { lat: at[1], lng: at[0] }) : false;
}

const wayOf = (nav: FollowerNav) => ({ line: lineOf(nav.geometry), maneuversAlong: measureSteps(nav) });

const destinationName = (place: StoredPlace) => place.name || place.displayName || '';

function destinationOf(place: StoredPlace | null): NavDestination | null {
  return (
    place && {
      lat: Number(place.lat ?? place.latitude ?? 0),
      lng: Number(place.lng ?? place.longitude ?? 0),
      name: destinationName(place),
    }
  );
}

function showStart({ steps: [first, second] }: FollowerNav): void {
  if (!first) return;
  try {
    const then = followerInstruction(second);
    window.KTManeuverHUD?.show(arrowOf(first), followerInstruction(first), 'START', then, PHASE.COMMIT);
  } catch (error) {
    console.warn('[KTNav] route-start HUD preview failed', error);
  }
}

function drawAndAnnounce(nav: FollowerNav, isStart: boolean): void {
  const { geometry, steps } = nav;
  const draw = () => {
    if (nav.geometry !== geometry) return;
    drawRoute(theMap(), geometry);
    const instruction = followerInstruction(steps[0]);
    if (!instruction) return;
    if (isStart) window.ktSpeakOnce?.(`Route started. ${instruction}.`);
    passOverStart(nav);
  };
  whenStyled(draw, 40, () =>
    console.warn('[KTNav load] paintWhenReady gave up after 10s -- style never reported loaded'),
  );
}

/** The driver knows how the route starts, and needs no prompt for it. */
function passOverStart(nav: FollowerNav): void {
  nav.lastSpokenStep = Math.max(0, nav.lastSpokenStep);
  noteSaid(...maneuverKeys(0));
}

/** Goes on along a new route to the same destination, now and after a reload. */
function swapRoute(nav: FollowerNav, response: DirectionsResponse, reason: string): boolean {
  const route = newRoute(response);
  // The answer may come after the driver has stopped or arrived.
  if (!route || !nav.active || nav._arrivalFired) return false;
  takeRoute(nav, route);
  passOverStart(nav);
  const map = theMap();
  if (map && hasStyle(map)) drawRoute(map, nav.geometry);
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
  kt2().ktRouteActive = false;
  document.body.classList.remove('ktRouteActive');
  eraseRoute(theMap());
  const banner = byId('ktManeuverBanner');
  if (banner) banner.style.display = 'none';
  banner?.classList.remove('active');
  forgetRoute();
}

/** The distance of each maneuver along the line, worked out once for each route. */
function measureSteps(nav: FollowerNav): Array<number | null> {
  if (!nav._stepCumDist || nav._stepCumDistForSteps !== nav.steps) {
    nav._stepCumDist = maneuversAlong(nav.steps, lineOf(nav.geometry));
    nav._stepCumDistForSteps = nav.steps;
  }
  return nav._stepCumDist;
}

function onFix(nav: FollowerNav, fix: GpsFix): void {
  if (nav.active) followFix(nav, fix);
  // While the next maneuver is still being looked for, silence is better than guidance to one that lies behind.
  const isLost = nav._beyondManeuverFromM !== null || (nav.stepIndex === 0 && isUnderWay(wayOf(nav), fix));
  window.KTGuidanceEngine?.tick(fix, isLost ? null : navStateOf(nav));
}

function followFix(nav: FollowerNav, fix: GpsFix): void {
  const { steps, stepIndex, destination } = nav;
  const route = { ...wayOf(nav), steps, destination, startedAt: nav._routeStartedAt ?? 0 };
  const followed = follow(route, nav, fix, Date.now());
  if (!followed) return;
  Object.assign(nav, followed.progress);
  if (followed.snapped) console.info('[KTNav] Recovery snap:', stepIndex, '→', nav.stepIndex);
  // Whoever sets off again comes through these phases within seconds, and in a jam again and again.
  if (fix.speed <= MOVING_MPH && nav.stepIndex > 0) {
    noteSaid(maneuverKey(nav.stepIndex, PHASE.PREPARE), maneuverKey(nav.stepIndex, PHASE.COMMIT));
  }
  if (followed.prompt) announceManeuver(followed.prompt, maneuverKeys(nav.lastSpokenStep));
  if (followed.arrived) {
    noteSaid(...maneuverKeys(nav.stepIndex));
    window.ktSpeakOnce?.('You have arrived.');
    setTimeout(() => {
      // Another route may have been loaded meanwhile.
      if (nav.steps === steps) endNav(nav);
    }, END_AFTER_ARRIVAL_MS);
  }
}

function announceManeuver(line: string, keys: string[]): void {
  if (keys.some((key) => wasSaid(key, SAME_MANEUVER_MS))) return;
  noteSaid(...keys);
  window.ktSpeakOnce?.(line, { isUrgent: true });
}
