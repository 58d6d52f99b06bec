/*
 * Holds the page's single route record and tells each change of it on a small synchronous bus. A
 * destination comes first, then a route, then the start; progress, step changes and swaps follow
 * until a stop or a clear. The functions write the record before they emit, so a listener that
 * reads it finds the new state. The record is changed in place and keeps its identity, which lets
 * other modules hold on to it.
 */
import { kt2, provide } from '../../browser/kt2.ts';
import type { LngLat } from '../../lib/geo.ts';
import type { AdaptedRoute, DirectionsResponse } from '../../lib/route/directions.ts';
import { endingAt } from '../../lib/route/last-step.ts';
import type { Destination } from '../../lib/route/route-record.ts';
import type { RouteStep } from '../../lib/route/route-step.ts';

export interface ManeuverSummary {
  instruction: string;
  /** Metres of road after it. */
  distance: number;
  type: string;
  modifier: string | null;
  road: string;
  duration: number;
}

/** The one route record of the page. Only this module writes it; everybody reads it in place. */
export interface RouteState {
  active: boolean;
  /** The driver was on the way already when the page opened. */
  isResumed: boolean;
  /**
   * Has to be set before a route is taken, because the last step is fitted to it. It outlives a
   * stop and goes only with a clear.
   */
  destination: Destination | null;
  routeGeometry: AdaptedRoute['geometry'] | null;
  /** Of all legs, in driving order. */
  routeSteps: RouteStep[];
  /** The step whose maneuver is being approached. */
  currentStepIndex: number;
  /**
   * Written when the step changes and on a swap, emptied by a stop. Loading a route or starting
   * leaves it alone; routeGetNextManeuver works it out from the current step instead.
   */
  currentManeuver: ManeuverSummary | null;
  /** ISO text, as is `startedAt`. */
  eta: string | null;
  /** Metres and seconds of the whole route. */
  distance: number;
  duration: number;
  remainingSeconds: number;
  remainingMinutes: number;
  sessionId: string | null;
  startedAt: string | null;
  profile: string;
  voiceEnabled: boolean;
  traveledDistance: number;
  remainingDistance: number;
  rawDirections: DirectionsResponse | null;
  /** Told by the record of the main map page alone. */
  currentInstruction?: string;
  distanceToManeuverM?: number;
  geometry?: LngLat[];
}

type GivenPlace = Partial<Destination> & { place_name?: string };

/**
 * A function and not a constant, so that each record gets a step array of its own.
 */
const nothing = (): RouteState => ({
  active: false,
  isResumed: false,
  destination: null,
  routeGeometry: null,
  routeSteps: [],
  currentStepIndex: 0,
  currentManeuver: null,
  eta: null,
  distance: 0,
  duration: 0,
  remainingSeconds: 0,
  remainingMinutes: 0,
  sessionId: null,
  startedAt: null,
  profile: 'mapbox/driving',
  voiceEnabled: true,
  traveledDistance: 0,
  remainingDistance: 0,
  rawDirections: null,
});

/**
 * Makes the record on first use, so the functions here work in any order of calls.
 */
const route = (): RouteState => (kt2().routeState ??= nothing());
const emit = (event: string, payload: object = {}) => kt2().emit?.(event, payload);
/**
 * Fills gaps with ||, so an empty instruction falls back to the road's name and then to
 * 'Continue'. No step gives null.
 */
const summary = (step: RouteStep | null): ManeuverSummary | null =>
  step && {
    instruction: step.maneuver?.instruction || step.name || 'Continue',
    distance: step.distance || 0,
    type: step.maneuver?.type || 'continue',
    modifier: step.maneuver?.modifier || null,
    road: step.name || '',
    duration: step.duration || 0,
  };

const currentStep = (): RouteStep | null => route().routeSteps[route().currentStepIndex] ?? null;

/**
 * Minutes are rounded up: 61 s count as 2, and only 0 s gives 0. The seconds must be finite, since
 * toISOString throws on an invalid date.
 */
function timeLeft(seconds: number): Pick<RouteState, 'remainingSeconds' | 'remainingMinutes' | 'eta'> {
  return { remainingSeconds: seconds, remainingMinutes: Math.ceil(seconds / 60), eta: new Date(Date.now() + seconds * 1000).toISOString() };
}

function setDestination(place?: GivenPlace | null): boolean {
  // Coordinates given as text are refused and not converted; the destination set before then
  // stays.
  if (!place || typeof place.lat !== 'number' || typeof place.lng !== 'number') {
    console.error('[RouteState] Invalid destination:', place);
    return false;
  }
  const destination: Destination = {
    name: place.name || place.place_name || 'Destination',
    lat: place.lat,
    lng: place.lng,
    address: place.address || place.place_name || '',
  };
  route().destination = destination;
  console.log('[RouteState] Destination set:', destination.name);
  emit('route:destinationSet', destination);
  return true;
}

/** Everything that belongs to the line itself; who drives it, and since when, stays. */
function take(response: DirectionsResponse, first: AdaptedRoute): void {
  // The type promises both numbers, but a response may lack them; without the defaults the time of
  // arrival could not be worked out.
  const { distance = 0, duration = 0 } = first as Partial<AdaptedRoute>;
  // The steps of all legs become one list, so the step index runs through the whole drive. It goes
  // back to 0 because an old index means nothing on a new line.
  Object.assign(route(), {
    rawDirections: response,
    routeGeometry: first.geometry,
    routeSteps: endingAt((first.legs ?? []).flatMap(({ steps }) => steps ?? []), route().destination),
    currentStepIndex: 0,
    distance,
    remainingDistance: distance,
    duration,
    ...timeLeft(duration),
  });
}

/**
 * Loads a route without starting the drive. A response without a first route changes nothing and
 * answers false.
 */
function setRoute(response?: DirectionsResponse | null): boolean {
  const first = response?.routes?.[0];
  if (!response || !first) {
    console.error('[RouteState] Invalid directions response');
    return false;
  }
  take(response, first);
  const { routeSteps, distance, remainingMinutes } = route();
  console.log('[RouteState] Route loaded:', routeSteps.length, 'steps', Math.round(distance), 'm', remainingMinutes, 'min');
  emit('route:loaded', { steps: routeSteps.length, distance, duration: first.duration });
  return true;
}

/**
 * Needs a destination but no route: whoever wants guidance loads the route before. An empty
 * session id counts as none and gets one made from the clock.
 */
function start(sessionId?: string, isResumed = false): boolean {
  const { destination } = route();
  if (!destination) {
    console.error('[RouteState] Cannot start: no destination');
    return false;
  }
  document.body.classList.add('kt-route-active');
  const session = sessionId || `sess_${Date.now()}`;
  Object.assign(route(), { active: true, isResumed, sessionId: session, startedAt: new Date().toISOString(), currentStepIndex: 0 });
  console.log('[RouteState] NAVIGATION STARTED:', session);
  emit('route:started', { sessionId: session, destination });
  return true;
}

function stop(): true {
  document.body.classList.remove('kt-route-active');
  // Read before the record is reset; afterwards nobody could tell whether a drive was ended, and
  // 'route:stopped' is told only then.
  const wasActive = route().active;
  // Destination, line and steps stay, so the same route can be started again.
  Object.assign(route(), { active: false, sessionId: null, startedAt: null, currentStepIndex: 0, currentManeuver: null, traveledDistance: 0 });
  console.log('[RouteState] NAVIGATION STOPPED');
  if (wasActive) emit('route:stopped');
  return true;
}

function clear(): void {
  // Stops first, while the record still has its route, so listeners to 'route:stopped' can read
  // what was driven.
  stop();
  Object.assign(route(), nothing());
  console.log('[RouteState] Route cleared');
  emit('route:cleared');
}

/** To any step: a driver who was taken for farther on comes back to an earlier one. */
export function moveToStep(index: number): void {
  const state = route();
  // The same index, or one without a step, is passed over silently. So a caller may report its
  // step at each reading, and listeners hear only of real changes.
  if (index === state.currentStepIndex || !state.routeSteps[index]) return;
  // The index goes first, because currentStep reads it for the summary.
  state.currentStepIndex = index;
  state.currentManeuver = summary(currentStep());
  console.log('[RouteState] Step advanced to', index, state.currentManeuver?.instruction);
  emit('route:stepAdvanced', { index, maneuver: state.currentManeuver });
}

function advanceStep(): boolean {
  const { currentStepIndex, routeSteps } = route();
  // With no steps the last index is -1, so an empty route answers false as well.
  if (currentStepIndex >= routeSteps.length - 1) return false;
  moveToStep(currentStepIndex + 1);
  return true;
}

/** Who doesn't know the time left gets it from the route's average pace. */
function updateProgress(metres: unknown, secondsLeft?: number): void {
  const state = route();
  const total = Math.max(0, state.distance);
  // Anything that is no number counts as 0, and the result stays between 0 and the route's length:
  // 1200 m on a 1000 m route become 1000, with 0 left.
  state.traveledDistance = Math.min(Math.max(0, Number(metres) || 0), total);
  state.remainingDistance = total - state.traveledDistance;
  // A route without length has no share left, which also avoids dividing by zero.
  const share = total > 0 ? state.remainingDistance / total : 0;
  // With ??, a given 0 is kept as the time left; only a missing value falls back to the share of
  // the route's duration.
  Object.assign(state, timeLeft(secondsLeft ?? Math.max(0, state.duration) * share));
  const { traveledDistance, remainingDistance, remainingSeconds, remainingMinutes, eta } = state;
  emit('route:progress', { traveledDistance, remainingDistance, remainingSeconds, remainingMinutes, eta });
}

/**
 * Puts another line under a drive that goes on: active, session and start time stay as they were.
 * A response without a route leaves the old line in place.
 */
function swapRoute(response: DirectionsResponse | null | undefined, reason = 'silent_reroute'): boolean {
  const first = response?.routes?.[0];
  if (!response || !first) {
    console.error('[RouteState] Invalid swap directions response');
    return false;
  }
  take(response, first);
  const state = route();
  // take() sets the index back but not the maneuver, which would still be that of the old line.
  state.currentManeuver = summary(currentStep());
  const { routeSteps, distance, duration, routeGeometry: geometry, currentManeuver: maneuver } = state;
  const steps = routeSteps.length;
  console.log('[RouteState] Route hot-swapped:', reason, steps);
  emit('route:swapped', { reason, steps, distance, duration, geometry, maneuver });
  emit('route:loaded', { steps, distance, duration });
  return true;
}

/**
 * Only fetches, and leaves the record alone; the caller hands the response to routeSetRoute or
 * routeSwapRoute. It rejects when there is no route.
 */
async function fetchDirections(fromLat: number, fromLng: number, toLat: number, toLng: number): Promise<DirectionsResponse> {
  console.log('[RouteState] Fetching directions via backend...');
  const response = await window.ktFetchRoute!(fromLat, fromLng, toLat, toLng);
  if (!response?.routes?.[0]) throw new Error('No route found');
  return response;
}

/**
 * The route record of the one-page app and the bus on which its modules hear of every change. Comes before all that
 * listen there. A listener that throws ends the round, and whoever changed the route hears of it.
 */
export function installRouteState(): void {
  const shared = kt2();
  route();
  provide({
    routeGet: route,
    routeIsActive: () => route().active === true,
    routeGetDestination: () => route().destination,
    routeGetCurrentStep: currentStep,
    routeGetNextManeuver: () => summary(currentStep()),
    routeSetDestination: setDestination,
    routeSetRoute: setRoute,
    routeStart: start,
    routeStop: stop,
    routeClear: clear,
    routeAdvanceStep: advanceStep,
    routeUpdateProgress: updateProgress,
    routeSwapRoute: swapRoute,
    routeFetchDirections: fetchDirections,
  });
  // Keeps a list that is there already, so listeners survive a second install.
  const listeners = (shared._events ??= {});
  // A listener added twice is called twice, and there is no way to take one off.
  shared.on = (event, listener) => void (listeners[event] ??= []).push(listener);
  // Calls in the order of adding, before emit returns. An event without listeners does nothing.
  shared.emit = (event, payload) => listeners[event]?.forEach((listener) => listener(payload));
  console.log('[RouteState] Controller loaded. KT2.routeState ready.');
}
