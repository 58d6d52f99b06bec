/*
 * Runs the choice of a route from opening the page to starting the drive. A load reads the
 * destination, finds the origin, asks the backend for routes and hands them to select, which
 * stores the choice, draws cards and map, and keeps everything in selection. Tabs, toggles,
 * retries and a return to the page start new loads, and a counter lets only the newest one show
 * its routes. Start works from selection, after giving running loads a limited time to finish.
 */
import { html } from 'lit-html';
import { plainAddress } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { loadMapLibrary } from '../../browser/map/map-library.ts';
import { whilePageLasts } from '../../browser/page/page-life.ts';
import { askJson } from '../../browser/requests.ts';
import { readPick } from '../../browser/records/destination-pick.ts';
import { readPosition } from '../../browser/position.ts';
import { deviceStore } from '../../browser/storage.ts';
import { reserveEntry } from '../../browser/page/turn-into.ts';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { PICKER_KEY, type PickedDestination, readPickerState, type RoutePick } from '../../lib/picker-state.ts';
import { cardsFor, type PickerTab, type RouteCard, type RouteReply, slimRoute } from '../../lib/route/route-option.ts';
import { hopTo } from '../../ui/page-hop.ts';
import { LOADING_MAP } from '../begin-drive.ts';
import { ktDebugLog } from './picker-log.ts';
import { findOrigin, labelOrigin, type Origin } from './picker-origin.ts';
import { chosenPreferences, installPreferences, keepTollChoice, type Preferences, showTollChoice } from './picker-preferences.ts';
import { drawRoutes, showPreviewMap } from './preview-map.ts';
import { type Card, isRoute, showCards, showStatus } from './route-cards.ts';
import { CALM_START, startRoute } from './start-route.ts';

const ROUTE_LIMIT_MS = 20_000;
const BACK_TO_SEARCH_MS = 900;
/** A route that begins farther away begins on another street. */
const MOVED_ON_M = 200;
/**
 * A reading up to 5 s old will do here, and the phone gets 2 s for it, because Start waits for the
 * answer.
 */
const START_READING: PositionOptions = { maximumAge: 5000, timeout: 2000 };
/** Start doesn't wait longer for a way from where the driver is now: guidance finds it on the way. */
const START_WITHIN_MS = 8000;

/** What the page has found for the driver. */
interface Found {
  destination: PickedDestination;
  origin: Origin;
  routes: Card[];
  /** Of the route that was selected on an earlier visit. */
  earlierRouteId: string | null | undefined;
}

interface Selection extends Found {
  card: RouteCard;
  index: number;
  mode: PickerTab;
  preferences: Preferences;
}

declare global {
  interface Window {
    KT_ROUTE_PICKER_OPTIONS?: Card[];
    KT_ROUTE_PICKER_SELECTED?: RouteCard | null;
    __ktRetryLoad?: () => void;
  }
}

let mode: PickerTab = 'best';
/**
 * The number of the newest load. A load that holds a smaller one is stale.
 */
let latestLoad = 0;
/**
 * The promise of the newest load. It is replaced, not chained, so whoever waits must check whether
 * it is still the same one.
 */
let loading = Promise.resolve();
/** What the page was opened for. Other tabs share the record, and may have picked another place since. */
let pick: unknown = null;
/** Stays when a later load finds nothing. */
let selection: Selection | null = null;

export function installRoutePicker(): void {
  ktDebugLog('wire() called');
  const tabs = [...document.querySelectorAll<HTMLElement>('.kt-route-tab')];
  for (const tab of tabs) {
    tab.addEventListener('click', () => {
      for (const one of tabs) one.classList.toggle('active', one === tab);
      mode = modeOf(tab.textContent ?? '');
      void reload();
    });
  }
  installPreferences(() => void reload());
  byId('kt-start-route-btn')?.addEventListener('click', (event) => {
    event.preventDefault();
    void start();
  });
  // Back from a drive, the web view may show the page as it was left: its routes start where the driver was then.
  const onReturn = ({ persisted }: PageTransitionEvent) => {
    // An ordinary opening fires pageshow as well, and the load at the end of installRoutePicker
    // already covers that.
    if (!persisted) return;
    // Who has arrived has no way to choose any more.
    if (!readPick()) pick = null;
    showStarting(false);
    // Has to come before the reload: load reads the toggles and writes the toll choice back to the
    // settings, so an outdated toggle would overwrite a newer setting.
    showTollChoice();
    void reload();
  };
  window.addEventListener('pageshow', onReturn, { signal: whilePageLasts() });
  const onLook = () => {
    if (!document.hidden && selection) void refreshSelection(selection);
  };
  document.addEventListener('visibilitychange', onLook, { signal: whilePageLasts() });
  window.__ktRetryLoad = () => void reload();
  void reload();
}

function modeOf(text: string): PickerTab {
  const name = text.toLowerCase();
  // The first match in this order wins, so a text with both "scenic" and "eco" gives scenic. A
  // text with none of the three means best.
  return (['scenic', 'fastest', 'eco'] as const).find((mode) => name.includes(mode)) ?? 'best';
}

function prefs(): Preferences {
  const chosen = chosenPreferences();
  // The scenic tab counts as the scenic preference even while its toggle is off.
  return { ...chosen, preferScenic: chosen.preferScenic || mode === 'scenic' };
}

/** Runs whenever the driver changes anything. Start waits for the latest run. */
const reload = (like?: RouteCard) => (loading = load(like));

async function loaded(): Promise<void> {
  // Goes round again when a newer load has begun during the wait: if A was awaited and B started
  // meanwhile, awaited is A but loading is B, so B is awaited too. It ends once both are the same
  // promise.
  for (let awaited; awaited !== loading; ) {
    awaited = loading;
    await awaited;
  }
}

/** Only the latest run may show its routes. One `like` the given card is selected, if there is any. */
async function load(like?: RouteCard): Promise<void> {
  // Taking a number makes all earlier loads stale. They aren't cancelled, so each must compare its
  // number again after a wait, or a slow old reply would replace newer routes.
  const mine = ++latestLoad;
  const isStale = (where: string) => {
    if (mine !== latestLoad) ktDebugLog(`STOPPED: stale request${where}`);
    return mine !== latestLoad;
  };
  ktDebugLog('load() called');
  // Once set, the pick is kept for later loads; only an empty one is read again.
  pick ??= readPick();
  const { destination, selectedRouteMeta } = readPickerState(pick);
  ktDebugLog(`${PICKER_KEY} = ${JSON.stringify({ destination, selectedRouteMeta }).slice(0, 300)}`);
  ktDebugLog(`destination exists: ${Boolean(destination)}`);
  if (!destination) {
    ktDebugLog('STOPPED: no destination, redirecting to search');
    showStatus('No destination selected. Returning to search…');
    setTimeout(() => void hopTo(plainAddress('search-v2', { reason: 'no_destination' })), BACK_TO_SEARCH_MS);
    return;
  }
  const name = byId('kt-route-dest-name');
  if (name) name.textContent = destination.name;
  showStatus('Getting your location…');
  // The phone takes its time too. Without the library, the preview asks again.
  loadMapLibrary().catch(() => {});

  const from = await findOrigin();
  // Not awaited, since the routes don't need the name. It also runs without a position, to say
  // that GPS is unavailable.
  if (mine === latestLoad) void labelOrigin(from);
  if (isStale(' (seq mismatch)')) return;
  if (!from) {
    ktDebugLog('STOPPED: GPS unavailable after retries');
    showStatus(html`Could not get your location. ${retryLink()}`);
    return;
  }
  showPreviewMap(from);
  showStatus('Finding real routes...');

  // One snapshot serves both the request and keepTollChoice, so the toll choice that is kept is
  // the one these routes were asked with.
  const preferences = prefs();
  const heading = headingNow();
  const request = {
    origin: from,
    destination: { lat: destination.lat, lng: destination.lng },
    heading,
    bearing: heading,
    context: { surface: 'route_picker', mode, preferences, heading, bearing: heading, ...CALM_START },
  };
  ktDebugLog(`POST /api/korvel-tambo/route payload: ${JSON.stringify(request)}`);
  let reply: RouteReply;
  let hasServiceFailed = false;
  try {
    reply = await askJson<RouteReply>('/api/korvel-tambo/route', {
      body: request,
      timeoutMs: ROUTE_LIMIT_MS,
      turn: 'urgent',
      onStatus(status) {
        // Tells two empty lists apart below: after a 503 the driver reads of a service problem,
        // after a 200 that no route was found.
        hasServiceFailed = status >= 500;
        ktDebugLog(`route API HTTP status: ${status}`);
      },
    });
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    ktDebugLog(`ERROR calling route API: ${message}`);
    // A stale load fails silently, or its message would cover what the newer one shows.
    if (mine === latestLoad) showStatus(html`Route request failed: ${message}. ${retryLink()}`);
    return;
  }
  if (isStale(' after fetch')) return;

  // The options may stand under result or at the top of the reply. With neither, the list is empty
  // and the messages below apply.
  const options = reply?.result?.options ?? reply?.options ?? [];
  ktDebugLog(`route API option count: ${options.length}`);
  const routes = cardsFor(mode, options);
  keepTollChoice(preferences);
  if (routes.length === 0 && hasServiceFailed) {
    showStatus(html`Route request failed: the service has a problem right now. ${retryLink()}`);
    return;
  }
  if (routes.length === 0) {
    showStatus(html`No route found to this destination. Try other preferences below, or ${retryLink('tap to retry')}.`);
    return;
  }
  // The best match stays on top; whoever loves fine roads finds theirs chosen.
  const lovesScenic = mode === 'best' && preferences.preferScenic;
  // With like, both the type and isAlternate must match, so a driver who chose an alternate gets
  // the alternate of the new routes.
  const isWanted = ({ type, isAlternate }: RouteCard) =>
    like ? type === like.type && isAlternate === like.isAlternate : lovesScenic && type === 'scenic';
  // Without a wanted card findIndex gives -1, which becomes 0, the first card.
  select(
    Math.max(
      0,
      routes.findIndex((card) => isRoute(card) && isWanted(card)),
    ),
    { destination, origin: from, routes, earlierRouteId: selectedRouteMeta?.routeId },
  );
}

/** Shell pages have no heading of their own; a map page in the same window would. */
function headingNow(): number | null {
  const { compassHeading, currentHeading } = window.KT2 ?? {};
  // The compass wins if it has a finite number. Zero is a valid heading, so the test is for finite
  // numbers and not for truth.
  return [compassHeading, currentHeading].find(Number.isFinite) ?? null;
}

function select(index: number, found: Found): void {
  ktDebugLog(`route card clicked index ${index}`);
  const { routes } = found;
  const card = routes[index];
  if (!isRoute(card)) {
    ktDebugLog(`STOPPED: st.routes[${index}] does not exist, routes.length=${routes.length}`);
    return;
  }
  // Found is spread, so origin stays the same object when another card is tapped, while a new load
  // brings a new one. refreshSelection relies on that.
  selection = { ...found, card, index, mode, preferences: prefs() };
  window.KT_ROUTE_PICKER_OPTIONS = routes;
  window.KT_ROUTE_PICKER_SELECTED = card;
  // The stored record also becomes the page's own pick, from which the next load takes the
  // destination and the earlier route's id.
  pick = recordOf(selection);
  const isSaved = deviceStore.writeJson(PICKER_KEY, pick);
  if (!isSaved) console.warn('[KT Route Picker] localStorage write failed', PICKER_KEY);
  ktDebugLog(`selectedRoute light-saved: ${isSaved} name=${card.name} type=${card.type} index=${index}`);
  // A tap runs select again with the same found, so changing the card needs no new request.
  showCards(routes, index, (other) => select(other, found));
  ktDebugLog('render() completed');
  const pointsOf = (one: RouteCard) => one.geometry?.coordinates ?? [];
  const others = routes.filter((one) => one !== card).filter(isRoute);
  void drawRoutes(pointsOf(card), others.map(pointsOf)).then(() => ktDebugLog('draw() completed'));
}

/** Without lines and steps, so that long routes never overflow the device's storage. */
function recordOf({ destination, origin, card, index, mode, preferences }: Selection): RoutePick {
  const { name, type, duration, distance, provider } = card;
  const { durationSeconds, distanceMeters, routeId } = slimRoute(card);
  return {
    destination,
    origin,
    selectedIndex: index,
    selectedMode: mode,
    selectedRouteMeta: { name, type, duration, distance, durationSeconds, distanceMeters, provider, routeId },
    preferences,
    timestamp: Date.now(),
  };
}

function retryLink(text = 'Tap to retry') {
  return html`<button class="kt-link" @click=${() => void reload()}>${text}</button>`;
}

async function start(): Promise<void> {
  ktDebugLog('START ROUTE BTN CLICKED');
  ktDebugLog(`selectedRoute exists: ${Boolean(selection)}`);
  if (!selection) {
    ktDebugLog('STOPPED: no selectedRoute, showing alert');
    alert('Select a route first.');
    return;
  }
  showStarting(true);
  const back = reserveEntry();
  back.addEventListener('abort', () => showStarting(false));
  // Whichever ends first. After 8 s the drive begins with the selection at hand, even if a reload
  // is still running.
  await Promise.race([refreshSelection(selection), new Promise((resolve) => setTimeout(resolve, START_WITHIN_MS))]);
  // Read only after the wait, because the refresh may have put another selection in place.
  const { card, earlierRouteId, destination, origin } = selection;
  await startRoute(back, card, { destination, origin, preferences: prefs() }, card.raw.routeId ?? earlierRouteId, headingNow());
}

/** What was tapped a moment ago counts, and where the driver is by now. */
async function refreshSelection({ card, origin }: Selection): Promise<void> {
  // Begun before waiting for the loads, so that both waits overlap.
  const reading = readPosition(START_READING);
  await loaded();
  const at = await reading;
  // Selection is read afresh, as the awaited load may have replaced it. It still differs from the
  // tab or toggles when that load failed or found nothing, and then the routes are asked for
  // again.
  if (selection!.mode !== mode || !isSame(selection!.preferences, prefs())) void reload();
  else if (at && selection!.origin === origin && isFar(at, origin)) void reload(card);
  await loaded();
}

/**
 * Comparing as text needs the same key order on both sides, which holds because both objects come
 * from prefs().
 */
const isSame = (one: Preferences, other: Preferences) => JSON.stringify(one) === JSON.stringify(other);
const isFar = (at: LatLng, from: LatLng) => distanceBetween(at.lat, at.lng, from.lat, from.lng) > MOVED_ON_M;

function showStarting(isStarting: boolean): void {
  const button = byId('kt-start-route-btn');
  button?.toggleAttribute('disabled', isStarting);
  if (button) button.textContent = isStarting ? LOADING_MAP : '▶ Start Route';
}
