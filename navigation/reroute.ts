import { fetchForwardRoute, type RouteWishes } from '../browser/forward-route.ts';
import { theJourney } from '../browser/journey.ts';
import { kt2 } from '../browser/kt2.ts';
import { isUnanswered } from '../browser/requests.ts';
import { guidedRoute, preferencesOnTheWay } from '../browser/records/route-store.ts';
import { driverPlace, isSilent, latestPlace } from '../browser/weak-signal.ts';
import { distanceBetween, hasPosition, type LatLng, pointAt } from '../lib/geo.ts';
import { type AnyFix, mphOf } from '../lib/gps-fix.ts';
import { goOnBeside, lookAt } from '../lib/route/journey.ts';
import { type Leaving, wantsReroute } from '../lib/route/leaving.ts';
import type { DeviationClass, RerouteController, RerouteFix, RerouteState, RouteGeometry } from '../lib/route/reroute-controller.ts';
import { distanceToRouteMeters, keepsTo, PAST_M } from '../lib/route/reroute-distance.ts';
import { forwardOrigin, fromDriver } from '../lib/route/reroute-origin.ts';
import { MPH_PER_MPS } from '../lib/units.ts';
import { showRerouteDebug } from './reroute-debug.ts';

const LOOK_AGAIN_MS = 1000;
const REROUTE_COOLDOWN_MS = 900;
const AFTER_START_MS = 250;
const MOVING_MPH = 3;
const SLOW_ANSWER_MS = 2000;
const AT_START = 'ROUTE_START_LIVE_FORWARD';
/** The driver is on their route, and asks for a better one. */
const BY_DRIVER = 'DRIVER_ASKED';
/** On a large parking lot every new route starts at the same far road; another one is worth a try only this much further. */
const TRY_AGAIN_M = 100;
/** Until an answer takes this long, the driver needn't know that there is no route. */
const LONG_MS = 4000;

/** What rerouting reads of the route, whichever module keeps it. */
interface FollowedRoute {
  active: boolean;
  destination: LatLng | null;
  routeGeometry: RouteGeometry;
  /** The driver was on it already when the page opened. */
  isResumed?: boolean;
}

const followedRoute = (): FollowedRoute | undefined => kt2().routeGet?.();

export function installReroute(isVoiceOn = () => true): void {
  const state: RerouteState = {
    status: 'ON_ROUTE',
    distanceToRouteM: null,
    lastCheckedAt: 0,
    lastChangedAt: Date.now(),
    offRouteSince: null,
    majorSince: null,
    isWithoutRoute: false,
    hasNoConnection: false,
  };
  let fetching = false;
  let lastAttemptAt = 0;
  /** How long the last answer took. */
  let answerMs = 0;
  /** What was looked at last: the follower may have judged a reading already. */
  let seen: Leaving | null = null;
  /** Where the driver was given a new route, until they have come to its line. */
  let updatedAt: LatLng | null = null;
  /** The driver has heard of a new route since they were last on one: a ship may keep off the line for an hour. */
  let isTold = false;

  const refreshDebugLine = () => showRerouteDebug(state.status, state.distanceToRouteM, fetching);

  const setStatus = (status: DeviationClass, metres: number) => {
    const changed = status !== state.status;
    if (changed) {
      console.log('[Reroute] state', state.status, status, Math.round(metres));
      state.lastChangedAt = Date.now();
    }
    state.status = status;
    state.distanceToRouteM = metres;
    if (changed) kt2().emit?.('reroute:stateChanged', { status, distanceToRouteM: metres });
    refreshDebugLine();
  };

  /** What was true of the route before says nothing of another one. */
  const forgetLoss = () => void Object.assign(state, { isWithoutRoute: false, hasNoConnection: false });

  const controller: RerouteController = {
    onGps(fix) {
      const now = Date.now();
      // The phone's clock may have been put back.
      lastAttemptAt = Math.min(lastAttemptAt, now);
      const before = theJourney();
      if (!before?.way.line.index) {
        setStatus('ON_ROUTE', 0);
        forgetLoss();
        return;
      }
      const journey = lookAt(before, fix, now);
      kt2().journey = journey;
      const { leaving, end } = journey;
      if (end || leaving === seen || leaving.metres === null) return;
      seen = leaving;
      const { status, offRouteSince, majorSince, metres, checkedAt: lastCheckedAt } = leaving;
      Object.assign(state, { lastCheckedAt, offRouteSince, majorSince });
      setStatus(status, metres);
      if (status === 'ON_ROUTE' || status === 'MINOR_DEVIATION') {
        updatedAt = null;
        isTold &&= status !== 'ON_ROUTE';
        state.isWithoutRoute = state.hasNoConnection = false;
      } else if (fetching && now - lastAttemptAt > LONG_MS) {
        state.isWithoutRoute = true;
      }
      if (updatedAt && distanceBetween(updatedAt.lat, updatedAt.lng, fix.lat, fix.lng) < TRY_AGAIN_M) return;
      // A phone without a course reports north.
      const from = fix.heading === 0 ? { ...fix, heading: null } : fix;
      if (wantsReroute(leaving, now)) void controller.silentRerouteFromGps(from, status, metres);
    },

    async silentRerouteFromGps(fix, trigger, metres) {
      const now = Date.now();
      if (fetching || now - lastAttemptAt < REROUTE_COOLDOWN_MS) return undefined;
      const route = followedRoute();
      const destination = route?.destination;
      if (!route?.active || !isKnownPlace(destination) || !hasPosition(fix)) return undefined;
      fetching = true;
      lastAttemptAt = now;
      try {
        refreshDebugLine();
        console.log('[Reroute] silent fetch start', trigger, Math.round(metres));
        const origin = controller.forwardOriginV105C(afterWaiting(fix, answerMs), trigger);
        if (!origin) return undefined;
        bringMapForward();
        console.log('[Reroute V105C] forward fetch start', Math.round(metres), origin);
        const isAtStart = trigger === AT_START;
        const answer = await fetchForwardRoute(origin, destination, { ...wishes(), mustBeOfKind: isAtStart }, window.ktFetchRoute);
        answerMs = Date.now() - now;
        // The driver may have ended the route meanwhile, or chosen another one.
        if (!isStillBoundFor(destination)) return undefined;
        const journey = theJourney();
        const beside = journey && goOnBeside(journey, answer.geometry, fix);
        if (beside) {
          kt2().journey = beside;
          forgetLoss();
          return 'same';
        }
        const newRoute = fromDriver(answer, origin);
        // The next question begins as much farther ahead.
        if (hasLeft(newRoute.geometry, fix, latestPlace())) return undefined;
        if (trigger === BY_DRIVER && keepsTo(newRoute.geometry, route.routeGeometry)) return 'same';
        if (!kt2().routeSwapRoute?.({ routes: [newRoute], code: 'Ok' }, `silent_${trigger.toLowerCase()}`)) return undefined;
        quietly(() => kt2().routeSetDestination?.(destination));
        quietly(() => kt2().mapDrawRoute?.(newRoute.geometry));
        quietly(() => kt2().hudUpdate?.());
        quietly(() => kt2().navCam?.setRouteMode?.());
        Object.assign(state, { status: 'ON_ROUTE', distanceToRouteM: 0, offRouteSince: null, majorSince: null });
        forgetLoss();
        updatedAt = fix;
        // Who has only just started is being told of the route anyway.
        if (!isAtStart && !isTold && isVoiceOn()) kt2().voiceSpeak?.('Route updated.');
        isTold ||= !isAtStart;
        console.log('[Reroute V105C] forward route swapped');
        return 'updated';
      } catch (error) {
        state.isWithoutRoute = state.status !== 'ON_ROUTE';
        state.hasNoConnection = state.isWithoutRoute && isUnanswered(error);
        console.warn('[Reroute] silent reroute failed', error instanceof Error ? error.message : error);
        return undefined;
      } finally {
        fetching = false;
        refreshDebugLine();
      }
    },

    getState: () => ({ ...state }),
    distanceToRouteMeters,
    forwardOriginV105C: (fix, reason) => {
      const { currentHeading, heading, lastHeading, navCam, currentSpeedMps, speedMps } = kt2();
      return forwardOrigin(fix, reason, {
        headings: [currentHeading, heading, lastHeading, navCam?.heading],
        speedsMps: [currentSpeedMps, speedMps],
      });
    },
  };

  /**
   * A route planned from a place further back is replaced by one of its kind that begins just ahead of the driver. A loop
   * stays, and so does a route that the driver was on already.
   */
  const rerouteSoon = () => {
    forgetLoss();
    setTimeout(() => {
      const fix = kt2().gpsPosition;
      const route = followedRoute();
      // Whoever stands is where the route was planned from.
      const isMoving = fix && fix === driverPlace() && fix.speed >= MOVING_MPH;
      if (isMoving && route?.active && !route.isResumed && route.destination && !kt2().odIsRunning?.()) {
        void controller.silentRerouteFromGps(fix, AT_START, 999);
      }
    }, AFTER_START_MS);
  };

  /** A phone that stands may tell its place once and no more, perhaps before there was a route. */
  const lookAgain = () => {
    const fix = kt2().gpsPosition;
    if (fix && fix === driverPlace() && fix.speed < MOVING_MPH && isSilent()) controller.onGps(fix);
  };

  kt2().rerouteState = state;
  kt2().rerouteController = controller;
  window.addEventListener('kt:gps', ({ detail }) => controller.onGps(detail));
  window.addEventListener('kt:gps:weak', ({ detail }) => controller.onGps(detail));
  setInterval(lookAgain, LOOK_AGAIN_MS);
  kt2().on?.('route:started', rerouteSoon);
  window.addEventListener('kt:routeStarted', rerouteSoon);
}

/** Where the driver will be by the time a slow answer is there. */
function afterWaiting(fix: RerouteFix, answerMs: number): RerouteFix {
  const mph = mphOf(fix as AnyFix) ?? 0;
  if (answerMs < SLOW_ANSWER_MS || !fix.heading || mph < MOVING_MPH) return fix;
  return { ...fix, ...pointAt(fix.lat, fix.lng, fix.heading, (mph / MPH_PER_MPS) * (answerMs / 1000)) };
}

/** Whether the driver has driven past the new route's first turn while it was being looked for. */
function hasLeft(line: RouteGeometry, asked: LatLng, now: LatLng | undefined): boolean {
  if (!now || distanceBetween(asked.lat, asked.lng, now.lat, now.lng) < PAST_M) return false;
  const metres = distanceToRouteMeters(now.lat, now.lng, line);
  return metres > PAST_M && metres > distanceToRouteMeters(asked.lat, asked.lng, line);
}

/** The kind of route that the driver chose, what it was to avoid, and the places of a loop that are still ahead. */
function wishes(): RouteWishes {
  const record = guidedRoute();
  const { type: kind, isAlternate } = record?.selectedRoute ?? {};
  return { preferences: preferencesOnTheWay(record), kind, isAlternate, via: theJourney()?.ahead.places };
}

/** A stored destination without coordinates reads 0, 0. */
function isKnownPlace(place: LatLng | null | undefined): place is LatLng {
  return hasPosition(place) && (place.lat !== 0 || place.lng !== 0);
}

function isStillBoundFor({ lat, lng }: LatLng): boolean {
  const route = followedRoute();
  return Boolean(route?.active) && route?.destination?.lat === lat && route.destination.lng === lng;
}

/** The new line is for the map, so a page that offers a way back to its map is taken there. */
function bringMapForward(): void {
  quietly(() => kt2().showMapView?.());
  quietly(() => kt2().mapView?.());
  quietly(() => kt2().setViewMode?.('map'));
  document.body.classList.add('kt-screen-map');
}

function quietly(work: () => unknown): void {
  try {
    work();
  } catch (error) {
    // The new route holds without it.
    console.warn('[Reroute] the page failed to show it', error);
  }
}
