import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { inWords } from '../../browser/requests.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { distanceBetween, isPosition, type LatLng } from '../../lib/geo.ts';
import type { AdaptedRoute } from '../../lib/route/directions.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { progressOn } from '../../lib/route/route-progress.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { followedRoute } from '../navigation/route-follower.ts';
import type { Destination } from '../../lib/route/route-record.ts';
import { closePanels } from '../shell/screen-host.ts';
import { addRecent, markDriven } from './recents.ts';
import { hideSheet, showSheet } from './route-sheet.ts';

/** Whoever drives can't set out the other way. */
const MOVING_MPH = 3;
/** Farther from a route and from its start the driver is on another street by now. */
const MOVED_ON_M = 200;
const OFF_WAY_M = 50;
/** A way from here that takes longer to find isn't waited for: the chosen one has to do, and guidance mends it. */
const WAIT_MS = 4000;

/** What the driver is choosing between. */
const plan: { destination: Destination | null; routes: AdaptedRoute[]; selected: number } = { destination: null, routes: [], selected: 0 };
/** Of the last question for routes; its answer counts only while nobody has asked again, cancelled or driven off. */
let asked = 0;
/** Of the last wish to drive off at once. What the driver is choosing from stays until its route is there. */
let wished = 0;
/** The driver is looking at ways to a place, and hasn't set out yet. */
let isChoosing = false;

type FailReason = 'no_destination' | 'no_route_selected' | 'route_data_invalid';

function forgetPlan(): void {
  asked += 1;
  isChoosing = false;
  Object.assign(plan, { destination: null, routes: [], selected: 0 });
}

const hasPosition = () => Boolean(kt2().gpsPosition?.lat);

/** The quickest way may also be the one with the least fuel; there is nothing to choose between two that are the same. */
function onlyOnce(routes: AdaptedRoute[]): AdaptedRoute[] {
  const lines = routes.map(({ geometry }) => JSON.stringify(geometry.coordinates));
  return routes.filter((_, i) => lines.indexOf(lines[i]!) === i);
}

async function fetchRoutes(to: LatLng): Promise<AdaptedRoute[]> {
  const { lat, lng, heading, speed } = driverPlace() ?? {};
  if (!isPosition([lng, lat]) || (!lat && !lng)) throw new Error('GPS not ready — wait for position lock');
  const { routes } = await window.ktFetchRoute!(lat!, lng!, to.lat, to.lng, (speed ?? 0) >= MOVING_MPH ? { heading } : undefined);
  if (!routes?.length) throw new Error('No routes returned');
  return onlyOnce(routes);
}

const cancel = () => {
  hideSheet();
  forgetPlan();
};

function showRoutes(): void {
  const { destination, routes, selected } = plan;
  showSheet(destination?.name || 'Destination', {
    routes,
    selected,
    select(index) {
      plan.selected = index;
      showRoutes();
    },
    start(index) {
      plan.selected = index;
      console.log('[Search] Starting route');
      void kt2().searchStartDrive?.();
    },
    cancel,
  });
}

async function searchFetchRoutes(destination: Destination): Promise<void> {
  const shared = kt2();
  if (!hasPosition()) {
    shared.hudShowToast?.('Waiting for GPS...');
    return;
  }
  forgetPlan();
  const mine = asked;
  plan.destination = destination;
  isChoosing = true;
  // One that a spoken wish was heard over would cover the sheet.
  closePanels();
  showSheet(destination.name, { cancel });
  try {
    const routes = await fetchRoutes(destination);
    if (mine !== asked) return;
    Object.assign(plan, { routes, selected: 0 });
    provide({ _searchFetchedRoutes: routes, _searchRoutesReadyAt: Date.now(), _searchRoutesDest: destination });
    showRoutes();
  } catch (error) {
    if (mine !== asked) return;
    showSheet(destination.name, {
      failure: (inWords(error) as Error).message,
      retry: () => void searchFetchRoutes(destination),
      cancel,
    });
  }
}

/** From here on the map has the screen, and guidance the word. */
function begin(destination: Destination, greeting?: string): void {
  const shared = kt2();
  shared.routeStart!();
  markDriven(destination);
  fetchInTime('/api/korvel-tambo/route/start', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ destination }),
  }).catch(() => {});
  // An answer that is still on its way belongs to no plan any more.
  asked += 1;
  isChoosing = false;
  hideSheet();
  shared.screenShow?.('map');
  shared.voiceStart?.(greeting);
}

function refuse(reason: FailReason, text: string): false {
  kt2()._lastSearchStartFail = reason;
  kt2().hudShowToast?.(text);
  return false;
}

/** Who has driven on while they were choosing has left the way that they chose. */
function hasLeft({ geometry: { coordinates } }: AdaptedRoute, { lat, lng }: LatLng): boolean {
  const [start] = coordinates;
  if (!start || distanceBetween(lat, lng, start[1], start[0]) < MOVED_ON_M) return false;
  return (progressOn(lineOf(coordinates), lat, lng)?.distanceM ?? 0) > OFF_WAY_M;
}

/** The same kind of way from where the driver is now, or the chosen one where no other is to be had. */
async function fromHere(chosen: AdaptedRoute, destination: Destination): Promise<AdaptedRoute> {
  const at = driverPlace();
  if (!at || !hasLeft(chosen, at)) return chosen;
  showSheet(destination.name, { cancel });
  const late = new Promise<AdaptedRoute[]>((resolve) => setTimeout(resolve, WAIT_MS, []));
  const routes = await Promise.race([fetchRoutes(destination), late]).catch(() => []);
  const { routeType, isAlternate } = chosen._korvel ?? {};
  return routes.find(({ _korvel }) => _korvel?.routeType === routeType && _korvel?.isAlternate === isAlternate) ?? routes[0] ?? chosen;
}

async function searchStartDrive(): Promise<boolean> {
  const shared = kt2();
  const destination = plan.destination ?? shared.routeGetDestination?.();
  if (!destination) return refuse('no_destination', 'No destination set');
  const chosen = plan.routes[plan.selected];
  if (!chosen) return refuse('no_route_selected', 'Select a route first');
  const mine = asked;
  const route = await fromHere(chosen, destination);
  if (mine !== asked) return false;
  // The driver may have looked at another place since.
  shared.routeSetDestination?.(destination);
  if (!shared.routeSetRoute?.({ routes: [route] })) return refuse('route_data_invalid', 'Route data invalid');
  for (const map of [window.KT, window.KTMap]) if (map) map.followUser = true;
  begin(destination);
  console.log('[Search] Drive started →', destination.name);
  return true;
}

/** Starts the first route without another question, for the Eye and for loops that are given up. */
async function searchExecuteAutoNav(destination: Destination, greeting?: string, isWanted = () => true) {
  const shared = kt2();
  if (!hasPosition()) throw new Error('GPS unavailable');
  if (!destination?.lat || !destination.lng) throw new Error('Invalid destination coords');
  console.log('[EYE_AUTONAV] destination resolved:', destination.name, destination.lat, destination.lng);
  const before = asked;
  const mine = (wished += 1);
  const routes = await fetchRoutes(destination);
  if (!isWanted()) return { ok: false };
  if (before !== asked || mine !== wished) throw new Error('Another route was asked for');
  const route = routes[0]!;
  console.log('[EYE_AUTONAV] route selected:', `${Math.round(route.duration / 60)}min`, `${Math.round(route.distance / METRES_PER_MILE)}mi`);
  shared.routeSetDestination?.(destination);
  addRecent(destination);
  if (!shared.routeSetRoute?.({ routes: [route] })) throw new Error('routeSetRoute failed');
  Object.assign(plan, { destination, routes, selected: 0 });
  begin(destination, greeting);
  console.log('[EYE_AUTONAV] navigation started →', destination.name);
  return { ok: true, destination, route };
}

function searchPrepareVoiceAutoNav(destination: Destination, routes: AdaptedRoute[]): boolean {
  asked += 1;
  Object.assign(plan, { destination, routes: Array.isArray(routes) ? routes : [], selected: 0 });
  try {
    if (!kt2().routeIsActive?.()) kt2().routeSetDestination?.(destination);
  } catch {
    // The start sets it again.
  }
  return Boolean(destination && plan.routes[0]);
}

/** Plans a trip to a chosen place and starts it. */
export function installTrip(): void {
  const shared = kt2();
  provide({ searchFetchRoutes, searchStartDrive, searchExecuteAutoNav, searchPrepareVoiceAutoNav });
  shared.on?.('route:stopped', () => {
    // A drive ends some seconds after the arrival, and the driver may be choosing the next place by then.
    if (isChoosing && followedRoute()._arrivalFired) return;
    cancel();
    kt2()._searchFetchedRoutes = null;
    console.log('[Search] Route stopped — state cleared for fresh start');
  });
}
