import { fetchForwardRoute } from '../../browser/forward-route.ts';
import { askJson, isUnanswered } from '../../browser/requests.ts';
import { isFarAway } from '../../lib/far-away.ts';
import { distanceBetween, type LatLng, type LngLat } from '../../lib/geo.ts';
import { TURNS_AT_ONCE_MPS } from '../../lib/route/directions.ts';
import { courseOf } from '../../lib/route/follow-route.ts';
import type { ForwardOrigin } from '../../lib/route/reroute-controller.ts';
import { newRoute } from '../../lib/route/new-route.ts';
import { forwardOrigin, fromDriver as beginAtDriver } from '../../lib/route/reroute-origin.ts';
import { pause } from '../../lib/pause.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import type { DriveDestination, RouteFeature } from '../state/route.ts';
import { findDestination } from './destination-search.ts';
import { goBy, startNav, updateGuidance } from './drive-control.ts';
import { fromDriver } from './lead-in.ts';
import { findOwn, ownNamed, putQuestion, questionAbout } from './own-place.ts';
import { areCardsOpen, nameFoundPlace, showCard, showRoutes } from './route-cards.ts';
import { featureOf, preferencesTo } from './stored-drive.ts';

const EARTH_MILES = 3958.8;
const ANSWERED_MS = 20_000;
/** What was asked in a dead spot is often never answered, and a driver off the route can't wait as long as who plans one. */
const ANSWERED_ON_THE_WAY_MS = 10_000;
const LOOK_FOR_POSITION_MS = 250;
/** Whoever drives goes some way while they choose. */
const MOVED_ON_M = 500;
/** After so long a wait the way that they chose has to do; guidance finds a new one as soon as it can. */
const WAIT_MS = 4000;

const mine = own('routeOptions', 'selectedRouteIndex', 'routeLoading', 'voiceRouteDest', 'environment');

/** What became of a request for routes. */
export type FetchOutcome = 'started' | 'shown' | 'same' | 'failed' | 'unanswered' | 'unwanted' | 'busy' | 'no position';

/** Whether the driver goes on by the way that they have, now that this one was found. */
type StaysOnWay = (found: LngLat[]) => boolean;

interface Fetching {
  /** The drive goes on by the recommended way, whatever else the driver is looking for meanwhile. */
  startsAtOnce?: boolean;
  /** Asked once the answer is there. */
  isWanted?: () => boolean;
  /** Places to pass on the way. */
  via?: LatLng[];
  staysOnWay?: StaysOnWay;
}

const position = (): LatLng | null => (drive.gps.lat && drive.gps.lng ? { lat: drive.gps.lat, lng: drive.gps.lng } : null);

/** Whoever drives can't set out the other way, and is a little farther on when the answer comes. */
function originOf(at: LatLng): ForwardOrigin {
  const { speedMph: speed, heading } = drive.gps;
  return forwardOrigin({ ...at, speed, heading: courseOf({ speed, heading: heading ?? undefined }) }, 'AR_DRIVE')!;
}

async function askRoutes(at: LatLng, to: LatLng, timeoutMs: number, staysOnWay: StaysOnWay): Promise<RouteFeature[]> {
  const from = originOf(at);
  const { heading, speedMps } = from;
  const course = heading === null ? undefined : { heading, suppressImmediateTurn: speedMps > TURNS_AT_ONCE_MPS };
  const context = { preferences: preferencesTo(to), ...course };
  const body = { fromLat: from.lat, fromLng: from.lng, toLat: to.lat, toLng: to.lng, mode: 'drive', korvelRoute: true, alternatives: true, context };
  let status = 0;
  const asking = askJson<{ features?: RouteFeature[] }>('/api/korvel-tambo/route', { body, timeoutMs, turn: 'urgent', onStatus: (told) => (status = told) });
  const reply = await asking.catch((error: unknown) => {
    if (status < 400) throw error;
    return null;
  });
  if (status >= 400) throw new Error(`Route server ${status}`);
  const features = [reply?.features ?? []].flat().filter((feature) => feature?.geometry?.coordinates?.length);
  if (!features.length) throw new Error('No route geometry');
  if (staysOnWay(features[0]!.geometry.coordinates)) return [];
  return features.map((feature) => fromDriver(feature, from));
}

/** The rest of a loop. */
async function askLoop(at: LatLng, to: LatLng, via: LatLng[], staysOnWay: StaysOnWay): Promise<RouteFeature[]> {
  const from = originOf(at);
  const route = await fetchForwardRoute(from, to, { preferences: preferencesTo(to), via });
  if (staysOnWay(route.geometry.coordinates)) return [];
  const found = newRoute({ routes: [beginAtDriver(route, from)] });
  if (!found) throw new Error('No route geometry');
  return [featureOf(found)];
}

/** What the driver wants to see the ways to. The latest wish counts; an answer to an earlier one comes too late. */
let latest: DriveDestination | null = null;

async function fetchRoute(
  dest: DriveDestination,
  { startsAtOnce = false, isWanted = () => true, via = [], staysOnWay = () => false }: Fetching = {},
): Promise<FetchOutcome> {
  const from = position();
  if (!startsAtOnce && latest?.lat === dest.lat && latest.lng === dest.lng) return 'busy';
  if (!from) {
    window.KorvelEye?.bubble('Waiting for GPS lock.');
    return 'no position';
  }
  if (!startsAtOnce) latest = dest;
  const isOverdue = () => (!startsAtOnce && latest !== dest) || !isWanted();
  mine.routeLoading = true;
  note('ROUTE', 'Fetching real route', { dest });
  try {
    const timeoutMs = startsAtOnce ? ANSWERED_ON_THE_WAY_MS : ANSWERED_MS;
    const options = via.length ? await askLoop(from, dest, via, staysOnWay) : await askRoutes(from, dest, timeoutMs, staysOnWay);
    if (isOverdue()) return 'unwanted';
    if (!options.length) return 'same';
    if (startsAtOnce && areCardsOpen()) {
      goBy(options[0]!, dest);
      return 'started';
    }
    Object.assign(mine, { routeOptions: options, selectedRouteIndex: 0, voiceRouteDest: dest });
    if (!startsAtOnce && (!window.__KT_VOICE_AUTO_START_ROUTE__ || questionAbout(dest))) {
      showOptions(dest);
      return 'shown';
    }
    window.__KT_VOICE_AUTO_START_ROUTE__ = false;
    startNav(0, dest);
    return 'started';
  } catch (error) {
    if (isOverdue()) return 'unwanted';
    const { message } = error as Error;
    note('ROUTE', 'Route fetch failed', { error: message });
    // A driver on the way has no use for a card; whoever asked tells them.
    if (!startsAtOnce) showCard('Routing failed', message);
    return isUnanswered(error) || isUnanswered((error as Error).cause) ? 'unanswered' : 'failed';
  } finally {
    if (!startsAtOnce && latest === dest) latest = null;
    mine.routeLoading = latest !== null;
  }
}

function showOptions(dest: DriveDestination): void {
  const from = position();
  const question = putQuestion(dest);
  nameFoundPlace(question ?? dest.name);
  const handsFree = window.KTHandsFree;
  // The live voice asks by itself, and the answer is taken here all the same.
  if (question && handsFree && window.__KT_VOICE_AUTO_START_ROUTE__) handsFree.pendingRouteChoice = true;
  else if (question && handsFree?.pendingRouteChoice) handsFree.say(question);
  showRoutes(drive.routeOptions, (index) => void startChosen(index, dest, from));
}

/** Who has looked at the ways for long may be streets away from where they begin. */
async function startChosen(index: number, dest: DriveDestination, from: LatLng | null): Promise<void> {
  const at = position();
  if (from && at && distanceBetween(from.lat, from.lng, at.lat, at.lng) > MOVED_ON_M) {
    showCard('Searching...', 'Finding Korvel routes...');
    const late = new Promise<'late'>((resolve) => setTimeout(resolve, WAIT_MS, 'late'));
    const outcome = await Promise.race([fetchRoute(dest), late]);
    if (outcome === 'unwanted' || outcome === 'busy' || (outcome === 'late' && latest !== dest)) return;
    cancelSearch();
  }
  startNav(index, dest);
}

/** Where the driver is, as soon as anybody knows. Null when a newer search has begun meanwhile. */
async function awaitPosition(isWanted: () => boolean): Promise<LatLng | null> {
  for (let at = position(); isWanted(); at = position()) {
    if (at) return at;
    if (window.KTGPSManager?.getState().permission === 'denied') showCard('Your position is missing', 'Allow location for this page.');
    else showCard('Searching...', 'Waiting for GPS lock.');
    await pause(LOOK_FOR_POSITION_MS);
  }
  return null;
}

let searches = 0;

/** Ends the search that is under way: its answer won't be shown, and no place found earlier comes up later. */
export function cancelSearch(): void {
  searches += 1;
  latest = null;
  mine.environment.pendingDest = null;
  // Only what the voice was told to lead to sets out without a choice.
  window.__KT_VOICE_AUTO_START_ROUTE__ = false;
  mine.routeLoading = false;
}

type Holder = (dest: DriveDestination) => void;

/** Who has asked by voice may not look. */
function tellMissing(title: string, line: string): string {
  const told = `${title}. ${line}`;
  showCard(title, line);
  // The live voice is told, and says it itself.
  if (window.KTHandsFree?.pendingRouteChoice && !window.__KT_VOICE_AUTO_START_ROUTE__) window.KTHandsFree.say(told);
  return told;
}

/** `holdDestination` keeps a place until the driver is outdoors. Tells why there is no way to the driver's own place. */
const searchWith = (holdDestination?: Holder) => async (text?: string): Promise<string | void> => {
  const query = text?.trim();
  if (!query) return;
  cancelSearch();
  // Nobody can choose any more among what an earlier search has found.
  mine.routeOptions = [];
  // Their next yes is about this one.
  if (window.KTHandsFree) window.KTHandsFree.endAskedUntil = 0;
  const number = searches;
  const isWanted = () => number === searches;
  note('ROUTE', 'Destination search', { query });
  nameFoundPlace('');
  showCard('Searching...', 'Finding Korvel routes...');
  try {
    const at = await awaitPosition(isWanted);
    if (!at) return;
    showCard('Searching...', 'Finding Korvel routes...');
    const own = ownNamed(query);
    const dest = own ? await findOwn(own, at) : await findDestination(query, at);
    if (!isWanted()) return;
    if (Array.isArray(dest)) return tellMissing(...dest);
    if (!dest) {
      showCard('No destination found', 'Try a clearer search.');
    } else if (holdDestination && !drive.environment.outdoorReady) {
      holdDestination(dest);
    } else {
      nameFoundPlace(dest.name);
      // A yes to the ways that are shown starts it.
      if (!own && isFarAway(at, dest)) window.__KT_VOICE_AUTO_START_ROUTE__ = false;
      await fetchRoute(dest);
    }
  } catch (error) {
    if (!isWanted()) return;
    note('ROUTE', 'Search failed', { error: String(error) });
    showCard('Route engine offline', 'Try again shortly.');
  }
};

/** Whoever waits for a search that a newer one has replaced waits for that one: what was said may be searched twice. */
function joined(search: ReturnType<typeof searchWith>): typeof search {
  let newest: ReturnType<typeof search> | undefined;
  return async (text) => {
    newest = search(text);
    for (let awaited; awaited !== newest; ) {
      awaited = newest;
      await awaited;
    }
    return newest;
  };
}

const createRoute = (holdDestination?: Holder) => ({
  search: joined(searchWith(holdDestination)),
  fetchRoute,
  showOptions,
  startNav,
  updateGuidance,
  distMi: (lat1: number, lng1: number, lat2: number, lng2: number) => distanceBetween(lat1, lng1, lat2, lng2, EARTH_MILES),
});

export type RouteController = ReturnType<typeof createRoute>;

export function installRoute(holdDestination?: Holder): void {
  window.KTRoute = createRoute(holdDestination);
}
