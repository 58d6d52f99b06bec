/*
 * Runs the route picker: it reads the stored destination, finds the driver, asks the backend for
 * routes and shows them as cards with a preview map. A tab, a toggle, a retry or a return to a
 * page kept in memory loads again, and a running number stops older loads. A load that finds
 * routes ends in select, which holds the full state in memory and stores a light copy. The start
 * button works from the state in memory, so a card must have been selected before a drive can
 * start.
 */
import { html } from 'lit-html';
import { plainAddress } from '../browser/addresses.ts';
import { byId } from '../browser/dom.ts';
import { navGet, navSave, pushSettings } from '../browser/driver-settings.ts';
import { loadMapLibrary } from '../browser/map-library.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore } from '../browser/storage.ts';
import { cardsFor, type PickerTab, type RouteCard, type RouteReply, slimRoute } from '../lib/route-option.ts';
import { PICKER_KEY, type PickedDestination, readPickerState } from '../lib/picker-state.ts';
import { ktDebugLog } from './picker-log.ts';
import { findOrigin, labelOrigin, type Origin } from './picker-origin.ts';
import { drawRoutes, showPreviewMap } from './preview-map.ts';
import { type Card, isRoute, showCards, showStatus } from './route-cards.ts';
import { CALM_START, startRoute } from './start-route.ts';

const ROUTE_LIMIT_MS = 20_000;
const BACK_TO_SEARCH_MS = 900;

/** The five choices behind the page's four toggles. */
type Preferences = {
  avoidHighways: boolean;
  allowTolls: boolean;
  avoidTolls: boolean;
  avoidFerries: boolean;
  preferScenic: boolean;
};

/** What the search page stored, and what this page adds to it in memory. */
interface PickerState {
  destination: PickedDestination | null;
  origin?: Origin | null;
  routes?: Card[];
  selectedRoute?: RouteCard | null;
  selectedMode?: PickerTab;
  selectedRouteMeta?: { routeId?: string | null } | null;
  preferences?: Preferences;
}

declare global {
  interface Window {
    KT_ROUTE_PICKER_OPTIONS?: Card[];
    KT_ROUTE_PICKER_SELECTED?: RouteCard | null;
    __ktRetryLoad?: () => void;
  }
}

/** Routes and the selected card are this visit's own; what is stored of them is only a summary. */
const storedState = (): PickerState => {
  const { destination, selectedRouteMeta } = readPickerState(deviceStore.readJson(PICKER_KEY));
  return { destination, selectedRouteMeta };
};

let selectedIndex = 0;
let selectedMode: PickerTab = 'best';
/**
 * Number of the newest load. A load compares its own number with this after each wait and gives up
 * when they differ.
 */
let seq = 0;
/**
 * The state behind the selected card, with full routes. It stays null until select has accepted a
 * card, and start reads the route from here because the stored copy has no lines or steps.
 */
let held: PickerState | null = null;

export function installRoutePicker(): void {
  ktDebugLog('wire() called');
  const toggles = toggleElements();
  const settings = navGet();
  // In the page's order of toggles: highways, tolls, ferries, scenic. The ferry choice isn't taken
  // from the settings, so it begins switched off on each visit.
  const choices = [settings.avoidHighways, settings.allowTolls, false, settings.preferScenic];
  toggles.forEach((toggle, i) => setToggle(toggle, Boolean(choices[i])));

  const tabs = [...document.querySelectorAll<HTMLElement>('.kt-route-tab')];
  for (const tab of tabs) {
    tab.addEventListener('click', () => {
      for (const one of tabs) one.classList.toggle('active', one === tab);
      // The mode must be set before load runs, since both the preferences and the request read it.
      selectedMode = modeOf(tab.textContent ?? '');
      void load();
    });
  }
  for (const toggle of toggles) {
    toggle.addEventListener('click', (event) => {
      event.preventDefault();
      event.stopPropagation();
      setToggle(toggle, !toggle.classList.contains('on'));
      void load();
    });
  }
  byId('kt-start-route-btn')?.addEventListener('click', (event) => {
    event.preventDefault();
    void start();
  });
  // Back from a drive, the web view may show the page as it was left: its routes start where the driver was then.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (!persisted) return;
    // The button may have been left disabled by the start that led away from this page.
    showStarting(false);
    void load();
  });
  window.__ktRetryLoad = () => void load();
  void load();
}

function modeOf(text: string): PickerTab {
  const name = text.toLowerCase();
  // The first mode found in the tab's text wins, so a label like "Fastest route" gives 'fastest'.
  // A text that names none of them gives 'best'.
  return (['scenic', 'fastest', 'eco'] as const).find((mode) => name.includes(mode)) ?? 'best';
}

function toggleElements(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('.kt-toggle')];
}

function setToggle(toggle: HTMLElement, on: boolean): void {
  toggle.classList.toggle('on', on);
  toggle.setAttribute('aria-checked', String(on));
}

function prefs(): Preferences {
  // Toggles are told apart by their position alone, so a new order on the page must be followed
  // here and in installRoutePicker. A toggle that is absent counts as off.
  const [highways, tolls, ferries, scenic] = toggleElements().map((toggle) => toggle.classList.contains('on'));
  return {
    avoidHighways: highways ?? false,
    allowTolls: tolls ?? false,
    avoidTolls: !tolls,
    avoidFerries: ferries ?? false,
    preferScenic: (scenic ?? false) || selectedMode === 'scenic',
  };
}

/** Runs whenever the driver changes anything; only the latest run may show its routes. */
async function load(): Promise<void> {
  // Taking a number makes each earlier load stale at once, even one still waiting for a position
  // or a reply.
  const mine = (seq += 1);
  const isStale = (where: string) => {
    if (mine !== seq) ktDebugLog(`STOPPED: stale request${where}`);
    return mine !== seq;
  };
  ktDebugLog('load() called');
  const state = storedState();
  ktDebugLog(`${PICKER_KEY} = ${JSON.stringify(state).slice(0, 300)}`);
  const { destination } = state;
  ktDebugLog(`destination exists: ${Boolean(destination)}`);
  if (!destination) {
    ktDebugLog('STOPPED: no destination, redirecting to search');
    showStatus('No destination selected. Returning to search…');
    // The delay leaves the driver time to read the message before the page changes.
    setTimeout(() => (location.href = plainAddress('search-v2', { reason: 'no_destination' })), BACK_TO_SEARCH_MS);
    return;
  }
  const name = byId('kt-route-dest-name');
  if (name) name.textContent = destination.name;
  showStatus('Getting your location…');
  // The phone takes its time too. Without the library, the preview asks again.
  loadMapLibrary().catch(() => {});

  const from = await findOrigin();
  // Not awaited, so the label can't hold up the routes. It comes before the check for a missing
  // position and therefore gets null too.
  if (mine === seq) void labelOrigin(from);
  if (isStale(' (seq mismatch)')) return;
  if (!from) {
    ktDebugLog('STOPPED: GPS unavailable after retries');
    showStatus(html`Could not get your location. ${retryLink()}`);
    return;
  }
  // The map can already show the driver while the routes are still being fetched.
  showPreviewMap(from);
  showStatus('Finding real routes...');

  const preferences = prefs();
  const heading = headingNow();
  const request = {
    origin: from,
    destination: { lat: destination.lat, lng: destination.lng },
    heading,
    bearing: heading,
    context: { surface: 'route_picker', mode: selectedMode, preferences, heading, bearing: heading, ...CALM_START },
  };
  ktDebugLog(`POST /api/korvel-tambo/route payload: ${JSON.stringify(request)}`);
  let reply: RouteReply;
  try {
    reply = await askJson<RouteReply>('/api/korvel-tambo/route', {
      body: request,
      timeoutMs: ROUTE_LIMIT_MS,
      onStatus: (status) => ktDebugLog(`route API HTTP status: ${status}`),
    });
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    ktDebugLog(`ERROR calling route API: ${message}`);
    // An older load that fails stays silent on the page, or its message would cover the status of
    // the newer one.
    if (mine === seq) showStatus(html`Route request failed: ${message}. ${retryLink()}`);
    return;
  }
  if (isStale(' after fetch')) return;

  // Options are accepted inside `result` or at the top of the reply. An empty reply gives an empty
  // list, which ends in the message that no route was found.
  const options = reply?.result?.options ?? reply?.options ?? [];
  ktDebugLog(`route API option count: ${options.length}`);
  state.origin = from;
  state.routes = cardsFor(selectedMode, options);
  state.preferences = preferences;
  // Comes after the check for a stale load, so of several quick toggles only the newest load's
  // choice is saved. It's kept even when no route was found.
  keepTollChoice(preferences);
  if (state.routes.length === 0) {
    showStatus(html`No route found to this destination. Try other preferences below, or ${retryLink('tap to retry')}.`);
    return;
  }
  // The first card is selected without a tap, so the start button has a route as soon as the cards
  // are there.
  select(0, state);
}

/** Outlives this trip. The backend hears of a change, or its older copy would undo it on the settings page. */
function keepTollChoice({ allowTolls, avoidTolls }: Preferences): void {
  // Read before the save, so that the comparison below still sees the old choice. The spread keeps
  // the other settings as they are.
  const settings = navGet();
  navSave({ ...settings, allowTolls, avoidTolls });
  // A choice that was never set counts as false, so leaving tolls off on a first visit sends
  // nothing.
  if (Boolean(settings.allowTolls) !== allowTolls) pushSettings({ navSettings: { allowTolls } });
}

/** Shell pages have no heading of their own; a map page in the same window would. */
function headingNow(): number | null {
  const { compassHeading, currentHeading } = window.KT2 ?? {};
  // The compass goes before the other heading. The test is for a finite number, not for truth, so
  // 0, which is due north, counts as a heading.
  return [compassHeading, currentHeading].find(Number.isFinite) ?? null;
}

function select(index: number, given?: PickerState): void {
  ktDebugLog(`route card clicked index ${index}`);
  // A fresh load hands its state in. A call with just an index works on the state of the load
  // shown last.
  const state = given ?? held ?? storedState();
  const card = state.routes?.[index];
  // The list may hold cards without a route, and the index may lie outside it. Neither changes the
  // selection.
  if (!isRoute(card)) {
    ktDebugLog(`STOPPED: st.routes[${index}] does not exist, routes.length=${state.routes?.length ?? 'none'}`);
    return;
  }
  selectedIndex = index;
  state.selectedRoute = card;
  state.selectedMode = selectedMode;
  // Read again here, so that the state handed to the drive carries the toggles as they stand at
  // the selection.
  state.preferences = prefs();
  held = state;
  window.KT_ROUTE_PICKER_OPTIONS = state.routes;
  window.KT_ROUTE_PICKER_SELECTED = card;
  const isSaved = deviceStore.writeJson(PICKER_KEY, lightState(state, card));
  // A refused write isn't fatal here: the full state is in memory, and start uses that.
  if (!isSaved) console.warn('[KT Route Picker] localStorage write failed', PICKER_KEY);
  ktDebugLog(`selectedRoute light-saved: ${isSaved} name=${card.name} type=${card.type} index=${index}`);
  // Select is handed on as the cards' callback, so picking another card runs through here again
  // and redraws the list with the new index.
  showCards(state.routes ?? [], index, select);
  ktDebugLog('render() completed');
  const pointsOf = (one: RouteCard) => one.geometry?.coordinates ?? [];
  // The selected card is left out by identity, not by name, so another route with the same name is
  // still drawn beside it.
  const others = (state.routes ?? []).filter((one) => one !== card).filter(isRoute);
  void drawRoutes(pointsOf(card), others.map(pointsOf)).then(() => ktDebugLog('draw() completed'));
}

/** Without lines and steps, so that long routes never overflow the device's storage. */
function lightState(state: PickerState, card: RouteCard) {
  const { name, type, duration, distance, provider } = card;
  const { durationSeconds, distanceMeters, routeId } = slimRoute(card);
  return {
    destination: state.destination,
    origin: state.origin,
    selectedIndex,
    selectedMode: state.selectedMode,
    selectedRouteMeta: { name, type, duration, distance, durationSeconds, distanceMeters, provider, routeId },
    preferences: state.preferences,
    timestamp: Date.now(),
  };
}

function retryLink(text = 'Tap to retry') {
  return html`<button class="kt-link" @click=${() => void load()}>${text}</button>`;
}

async function start(): Promise<void> {
  ktDebugLog('START ROUTE BTN CLICKED');
  const card = held?.selectedRoute;
  ktDebugLog(`selectedRoute exists: ${Boolean(card)}`);
  if (!held || !card) {
    ktDebugLog('STOPPED: no selectedRoute, showing alert');
    alert('Select a route first.');
    return;
  }
  const { destination, origin, preferences, selectedRouteMeta } = held;
  const trip = { destination, origin: origin ?? undefined, preferences };
  // Disabled before the wait, so a second tap can't start the same trip twice. What startRoute
  // answers then decides whether the button stays disabled.
  showStarting(true);
  showStarting(await startRoute(card, trip, card.raw.routeId ?? selectedRouteMeta?.routeId, headingNow()));
}

function showStarting(isStarting: boolean): void {
  byId('kt-start-route-btn')?.toggleAttribute('disabled', isStarting);
}
