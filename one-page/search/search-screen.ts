import './search-screen.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { findAddress } from '../../browser/find-address.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import type { KeptPlace } from '../../browser/records/fixed-places.ts';
import { shareWithAccount } from '../../browser/records/one-page-places.ts';
import { askWhich, keepPosition } from '../../browser/records/place-position.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { askJson, inWords } from '../../browser/requests.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { whenBack } from '../../browser/page/when-back.ts';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { type Meant, wholeAddress } from '../../lib/places/saved-address.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { emptyReason, emptyText } from '../../ui/empty-text.ts';
import type { Destination } from '../../lib/route/route-record.ts';
import { renderNearby } from './nearby-list.ts';
import { addressOf, destinationOf, type GivenPlace } from './place.ts';
import { placeRow } from './place-row.ts';
import { addRecent, clearRecents, getRecents } from './recents.ts';
import { tryAgain } from './try-again.ts';

/* Differs from the search page: a place goes to the route sheet on the same page, and Home and Work are set here. */

const DEBOUNCE_MS = 300;
const LONG_PRESS_MS = 600;
const ANSWER_MS = 10_000;
const SLOW_MS = 1000;
/** The list tells tenths of a mile. */
const FAR_M = 150;
const CATEGORY_QUERIES: Partial<Record<string, string>> = {
  addresses: 'address',
  places: 'place',
  business: 'poi',
  fuel: 'gas station',
  food: 'restaurant',
  parks: 'park',
};
const FIXED = {
  home: { name: 'Home', saved: '🏠 Home saved' },
  work: { name: 'Work', saved: '💼 Work saved' },
};
type Fixed = keyof typeof FIXED;

const input = () => document.querySelector<HTMLInputElement>('[data-search-input]');
const resultsList = () => byId('search-results-list') ?? document.querySelector<HTMLElement>('.kt-search-results[data-results="recent"]');
const fixedRow = (type: Fixed) => document.querySelector<HTMLElement>(`[data-place="${type}"]`);
const driverAt = () => {
  const { lat, lng } = driverPlace() ?? {};
  return lat && lng ? { lat, lng } : null;
};

let category = 'all';
/** Of the last search: an older answer is nobody's any more. */
let asked = 0;
let askedFrom: LatLng | null = null;
const hasMovedOn = () => {
  const at = driverAt();
  return at && askedFrom && distanceBetween(askedFrom.lat, askedFrom.lng, at.lat, at.lng) > FAR_M;
};

/** What the list says above the recents; with results there are none. */
let note: string | null = null;

function renderRecents(): void {
  const list = resultsList();
  if (!list || !document.querySelector('[data-section="recent"]')) return;
  markSearching(false);
  const rows = getRecents().map((place) => placeRow(place, { icon: '🕐', colour: 'recent' }));
  const empty = rows.length || note ? nothing : emptyText('Places you go to will show up here.');
  render(html`${note ? emptyText(note) : nothing}${rows}${empty}`, list);
  const clear = document.querySelector<HTMLElement>('[data-action="clear-recent"]');
  if (clear) clear.hidden = !rows.length;
}

/** Results have the screen to themselves. */
const markSearching = (isSearching: boolean) =>
  document.querySelector('.kt-screen[data-screen="search"]')?.classList.toggle('kt-has-results', isSearching);

function showInstead(content: TemplateResult): void {
  const list = resultsList();
  if (!list) return;
  markSearching(true);
  render(content, list);
}

const showNote = (...lines: string[]) => showInstead(emptyReason(lines, []));

/** Not every service tells how far its places are. */
function milesTo(place: GivenPlace): number | undefined {
  const [from, to] = [driverAt(), destinationOf(place)];
  return place.distanceMiles ?? (from && to ? distanceBetween(from.lat, from.lng, to.lat, to.lng) / METRES_PER_MILE : undefined);
}

function searchRenderResults(places: GivenPlace[]): void {
  const rows = places.map((place) => placeRow(place, { icon: '📍', colour: 'purple', miles: milesTo(place) }));
  const hint = driverAt() ? nothing : emptyText('Korvel needs your position to find places.');
  showInstead(rows.length ? html`${rows}` : html`${emptyText('No results found')}${hint}`);
}

async function geocoded(query: string): Promise<GivenPlace[]> {
  const { lat, lng } = driverAt() ?? {};
  const { features } = await window.ktSearchGeocode!(query, lat, lng);
  return features.map(({ text, place_name, center, _korvel }) => ({
    name: text || place_name,
    place_name,
    lat: center[1],
    lng: center[0],
    address: _korvel?.address || place_name,
  }));
}

interface Suggestions {
  results?: GivenPlace[];
  suggestions?: GivenPlace[];
}

/** Without a position the service finds nothing. */
async function suggested(query: string): Promise<GivenPlace[]> {
  const at = driverAt();
  const where = at ? `&lat=${at.lat}&lng=${at.lng}` : '';
  const reply = await askJson<Suggestions>(`/api/korvel-tambo/search/suggest?q=${encodeURIComponent(query)}${where}`, { timeoutMs: ANSWER_MS });
  return reply.results?.length ? reply.results : (reply.suggestions ?? []);
}

/** Shows what is found, or why nothing is, until somebody asks for something else. */
async function showFound(find: () => Promise<GivenPlace[]>, isRepeated = false): Promise<void> {
  if (!isRepeated) asked += 1;
  const mine = asked;
  askedFrom = driverAt();
  const slow = setTimeout(() => mine === asked && !isRepeated && showNote('Searching…'), SLOW_MS);
  try {
    const places = await find();
    if (mine === asked) searchRenderResults(places);
  } catch (error) {
    if (mine !== asked) return;
    const { message } = inWords(error) as Error;
    console.warn('[Search] Mapbox fallback failed:', message);
    if (!isRepeated) kt2().hudShowToast?.(`Search failed: ${message}`);
    showNote(`No results yet: ${message}.`, 'Korvel will keep trying.');
    tryAgain(
      () => showFound(find, true),
      () => mine === asked,
    );
  } finally {
    clearTimeout(slow);
  }
}

async function searchQuery(query: string): Promise<void> {
  const field = input();
  // What was spoken stands there like what is typed.
  if (field && field.value.trim() !== query) field.value = query;
  if (!query || query.length < 2) {
    asked += 1;
    note = 'No results found';
    renderPage();
    note = null;
    return;
  }
  await showFound(async () => {
    const places = await suggested(query).catch((error: Error) => {
      console.warn('[Search] API suggest failed:', error.message);
      return [];
    });
    return places.length ? places : geocoded(query);
  });
}

async function searchCategory(): Promise<void> {
  const query = CATEGORY_QUERIES[category] ?? category;
  await showFound(() => geocoded(query));
}

/** What a saved place may be that is only an address, for the driver to choose from. */
let choice: { of: GivenPlace; among: Meant[] } | undefined;

/** Some saved places are only an address, and there may be one in each town: then the driver chooses, or is asked. */
async function whereIs(place: GivenPlace): Promise<Destination | 'several' | null> {
  const address = addressOf(place);
  if (!address) return null;
  const from = driverAt();
  const found = from ? await findAddress(address, from).catch(() => []) : [];
  if (found.length > 1) {
    choice = { of: place, among: found };
    if (chosen === place) searchRenderResults(found);
    kt2().hudShowToast?.(`Several places match ${address}. Choose yours.`);
    return 'several';
  }
  const at = found.length ? askWhich(place as KeptPlace, found) : await kt2().locatePlace?.(place as KeptPlace);
  return at ? destinationOf({ ...place, lat: at.lat, lng: at.lng }) : null;
}

/** The last one that the driver chose; one that is still being looked for has to stand back. */
let chosen: GivenPlace | undefined;

async function searchSelectPlace(place: GivenPlace): Promise<void> {
  const meant = choice?.among.find((one) => one === place);
  if (choice && meant) {
    void keepPosition(choice.of as KeptPlace, meant);
    place = { ...choice.of, lat: meant.lat, lng: meant.lng };
  }
  choice = undefined;
  chosen = place;
  const destination = destinationOf(place) ?? (await whereIs(place));
  if (chosen !== place || destination === 'several') return;
  if (!destination) {
    console.warn('[Search] Bad coords:', place);
    return;
  }
  const shared = kt2();
  const type = shared._pendingSaveType;
  stopAskingForFixed();
  if (type) {
    // Through the data store, where the Eye looks for it.
    const place = { ...destination, name: FIXED[type].name, address: wholeAddress(destination) };
    const isKept = type === 'home' ? shared.store?.saveHome(place) : shared.store?.saveWork(place);
    renderFixed();
    shared.hudShowToast?.(isKept ? FIXED[type].saved : `Your phone has no space left to save ${FIXED[type].name}.`);
  }
  addRecent(destination);
  // A drive that is under way keeps its own until another one starts.
  if (!shared.routeIsActive?.()) shared.routeSetDestination?.(destination);
  void shared.searchFetchRoutes?.(destination);
  input()?.blur();
}

const savedPlace = (type: Fixed) => (type === 'home' ? kt2().store?.getHome() : kt2().store?.getWork());

/** The driver may have changed them on another phone, or another page of this one. */
const askAccount = () => void shareWithAccount().catch((error: Error) => console.warn('[Search] places as this phone knows them:', error.message));

function renderFixed(): void {
  for (const type of ['home', 'work'] as const) {
    const address = fixedRow(type)?.querySelector('.kt-search-result-address');
    const place = savedPlace(type);
    if (address) address.textContent = (place && (place.address || place.name)) || `Tap to set ${type} address`;
  }
}

function askForFixed(type: Fixed): void {
  const field = input();
  if (!field) return;
  field.placeholder = `Search for your ${FIXED[type].name} address…`;
  field.focus();
  kt2()._pendingSaveType = type;
}

function stopAskingForFixed(): void {
  kt2()._pendingSaveType = null;
  input()?.setAttribute('placeholder', 'Search destination');
}

/** A tap goes there, or asks where it is until the next one; a long press changes it. */
function bindFixed(type: Fixed): void {
  const row = fixedRow(type);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isChanging = false;
  row?.addEventListener('pointerdown', () => {
    isChanging = false;
    timer = setTimeout(() => {
      isChanging = true;
      if (confirm(`Change your ${FIXED[type].name} address?`)) askForFixed(type);
    }, LONG_PRESS_MS);
  });
  for (const end of ['pointerup', 'pointercancel']) row?.addEventListener(end, () => clearTimeout(timer));
  row?.addEventListener('click', () => {
    const place = savedPlace(type);
    if (isChanging) return;
    if (place?.lat || place?.address) void searchSelectPlace(place);
    else if (kt2()._pendingSaveType === type) stopAskingForFixed();
    else askForFixed(type);
  });
}

function renderPage(): void {
  renderFixed();
  renderRecents();
  void renderNearby();
}

/** No answer that is still on its way belongs here. */
function startAnew(): void {
  asked += 1;
  renderPage();
}

function clearRecent(): void {
  clearRecents();
  renderRecents();
  kt2().hudShowToast?.('Recent searches cleared');
}

let typing: ReturnType<typeof setTimeout> | undefined;

/** What the field and the kind of place ask for. */
function search(): void {
  clearTimeout(typing);
  const query = input()?.value.trim();
  if (query) void searchQuery(query);
  else if (category === 'all' || !driverAt()) startAnew();
  else void searchCategory();
}

const filters = () => [...document.querySelectorAll<HTMLElement>('[data-action="search-category"]')];

function setCategory(chosen = 'all'): void {
  category = chosen;
  for (const button of filters()) button.classList.toggle('active', button.dataset['category'] === chosen);
}

/** The table of actions would answer these taps with nothing. */
function bindFilters(): void {
  for (const button of filters()) {
    button.addEventListener('click', (event) => {
      event.stopPropagation();
      setCategory(button.dataset['category']);
      search();
    });
  }
}

function bindInput(field: HTMLInputElement): void {
  field.addEventListener('input', () => {
    clearTimeout(typing);
    typing = setTimeout(search, DEBOUNCE_MS);
  });
  field.addEventListener('keydown', ({ key }) => {
    if (key !== 'Enter') return;
    clearTimeout(typing);
    void searchQuery(field.value.trim());
  });
}

function searchInit(): void {
  const field = input();
  if (!field) return;
  bindInput(field);
  bindFilters();
  bindFixed('home');
  bindFixed('work');
  renderPage();
  console.log('[Search] Fully wired');
}

export function installSearchScreen(): void {
  const shared = kt2();
  const show = shared.screenShow;
  provide({
    searchInit,
    searchQuery,
    searchMapboxFallback: (query: string) => showFound(() => geocoded(query)),
    searchRenderResults,
    searchSelectPlace,
    searchClearRecent: clearRecent,
    screenShow(name: string, isBack?: boolean) {
      show?.(name, isBack);
      if (name !== 'search') return;
      const before = chosen;
      setTimeout(() => {
        // Whoever has chosen a place already may be looking at its matches.
        if (chosen === before && (!input()?.value || hasMovedOn())) search();
        input()?.focus();
        askAccount();
      }, 100);
    },
  });
  window.addEventListener('kt:places-taken', renderFixed);
  whenBack(askAccount);
  // The first position brings the first places.
  const onFirstPosition = () => {
    void renderNearby();
    // What was typed before the phone knew its position has found nothing.
    if (input()?.value.trim()) search();
  };
  window.addEventListener('kt:gps', onFirstPosition, { once: true });
  // Whoever comes back from a drive looks for something else, and nothing that is still being looked for lies over the map.
  shared.on?.('route:started', () => {
    chosen = undefined;
    asked += 1;
    const field = input();
    if (field) field.value = '';
    setCategory();
    renderRecents();
  });
  // Whoever goes away without choosing doesn't mean the next place that they go to.
  window.addEventListener('kt-screen-change', ({ detail }) => detail.screen === 'search' || stopAskingForFixed());
  whenReady(searchInit);
  console.log('[Search] Controller loaded');
}
