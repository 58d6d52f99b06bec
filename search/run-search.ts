import { html } from 'lit-html';
import { kt2 } from '../browser/kt2.ts';
import type { LatLng } from '../lib/geo.ts';
import type { WayOn } from '../ui/empty-text.ts';
import { isExactAddress, spellOut, typedRadius } from './address-words.ts';
import { readPreferences, splitByPreference } from './brand-preferences.ts';
import { CATEGORIES, type Category, CATEGORY_RADIUS_M, categoryNamed } from './category-words.ts';
import { findDriver } from './driver-position.ts';
import { selectFilter } from './filter-chips.ts';
import { mergePlaces } from './merge-places.ts';
import { freshPlaces, readCategoryCache, rememberPlaces } from './nearby/category-cache.ts';
import { drawSnapshot, rowsFromCache } from './nearby/nearby-snapshot.ts';
import { type Filter, isInFilter, isMeantBy, placesOfCategory, typedFirst } from './place-filters.ts';
import { placeRow, placeRows } from './place-row.ts';
import { placesIn, placesNearby, suggestPlaces, troubleText } from './place-service.ts';
import { type Place, toPlaces } from './place.ts';
import { readQuery } from './read-query.ts';
import { beginSearch, isCurrent, openMap, type Search, showPlaces, showReason } from './results-list.ts';

const POSITION_PATIENCE_MS = 6000;

let last: Search | null = null;

/** Where the driver is by now. */
export function searchAgain(): void {
  if (last && isCurrent(last)) void search(last.query, last.mode);
}

/** Searches for a text. The mode is a filter, or a category that a tile stands for. */
export async function search(text: string, mode: string): Promise<void> {
  const begun = beginSearch(text, mode);
  last = begun;
  if (!begun) return;
  const query = readQuery(begun.query);
  const category = mode === 'all' ? query.category : categoryNamed(mode);
  await (category ? searchCategory(begun, category, query.words) : searchText(begun, query.words, query.category));
}

const again = ({ query, mode }: Search): WayOn => ({ text: 'Try again', go: () => void search(query, mode) });

function showNoPosition(begun: Search): void {
  const reason = 'Waiting for GPS so I can search near you. Open Map once or allow location permission.';
  showReason(begun, [reason], [again(begun), openMap]);
  kt2().hudShowToast?.('Waiting for GPS for nearby search...');
}

/** Whether there is such a place stays unknown then. `error` is empty when the service itself reported the trouble. */
function showTrouble(begun: Search, error?: unknown): void {
  showReason(begun, [troubleText(error)], [again(begun)]);
}

function showNothing(begun: Search, outcome: string, ways: WayOn[]): void {
  showReason(begun, ways.length ? [outcome] : [outcome, 'Check the spelling, or try fewer words.'], ways);
}

/** The same search through another filter: "Places" looks farther around than a category does. */
const inFilter = (query: string, filter: Filter, text: string): WayOn => ({
  text,
  go: () => {
    selectFilter(filter);
    void search(query, filter);
  },
});

const nothingFound = (query: string) =>
  isExactAddress(query)
    ? 'No exact global match found. Add city, region/state, country, or postal code.'
    : 'No matching global result found.';

/** Through a filter, a word for a category is searched like any other text. */
async function searchText(begun: Search, words: string, category: Category | null): Promise<void> {
  const driver = await findDriver(POSITION_PATIENCE_MS);
  if (!isCurrent(begun)) return;
  if (!driver) {
    showNoPosition(begun);
    return;
  }
  const { query, mode } = begun;
  try {
    const q = spellOut(words);
    const reply = await suggestPlaces(driver, { q, radius: String(typedRadius(q, mode)), mode });
    if (reply.ok === false) {
      showTrouble(begun);
      return;
    }
    const places = toPlaces(placesIn(reply), mode).filter((place) => isInFilter(place, mode));
    if (places.length) showPlaces(begun, placeRows(category ? typedFirst(places, query, category) : places));
    else showNothing(begun, nothingFound(query), mode === 'all' ? [] : [inFilter(query, 'all', 'Search everything')]);
  } catch (error) {
    showTrouble(begun, error);
  }
}

/** What is known of the category shows at once; the live places join it. */
async function searchCategory(begun: Search, category: Category, words: string): Promise<void> {
  const driver = await findDriver();
  if (!isCurrent(begun)) return;
  if (!driver) {
    showNoPosition(begun);
    return;
  }
  const knownPlaces = () => freshPlaces(readCategoryCache(), category, driver);
  const known = knownPlaces();
  const isMeant = isMeantBy(begun.query, category);
  // Nobody who wants coffee is shown pizza, unless there is no coffee at all.
  const arrange = (places: Place[]) => {
    const meant = isMeant ? places.filter(isMeant) : [];
    return byPreference(meant.length ? meant : places, category);
  };
  if (known.length) showPlaces(begun, arrange(known));

  const more = isMeant ? placesFartherAway(driver, begun.query, category) : [];
  try {
    const reply = await placesNearby(driver, { mode: category, q: words, radius: CATEGORY_RADIUS_M });
    if (!isCurrent(begun)) return;
    // Other searches may have stored more in the meantime.
    const nearby = mergePlaces(category, driver, [knownPlaces(), placesOfCategory(placesIn(reply), category)]);
    if (nearby.length) drawSnapshot(rowsFromCache(rememberPlaces(category, driver, nearby), driver));
    // Nobody has to wait for more of what there is.
    if (isMeant && nearby.some(isMeant)) showPlaces(begun, arrange(nearby));
    let farther = isMeant ? (await more).filter(isMeant) : [];
    if (!nearby.length && !farther.length && reply.ok !== false) farther = await placesFartherAway(driver, words, category);
    const places = farther.length ? mergePlaces(category, driver, [nearby, farther]) : nearby;
    if (places.length) showPlaces(begun, arrange(places));
    else if (reply.ok === false) showTrouble(begun);
    else showNothing(begun, `No ${CATEGORIES[category].label} found nearby.`, [inFilter(begun.query, 'places', 'Search farther away')]);
  } catch (error) {
    showTrouble(begun, error);
  }
}

/** More places than the category has nearby, for its list; none where the service doesn't answer. */
async function placesFartherAway(driver: LatLng, query: string, category: Category): Promise<Place[]> {
  try {
    return placesOfCategory(placesIn(await suggestPlaces(driver, { q: query, radius: String(typedRadius(query, 'all')), mode: 'all' })), category);
  } catch {
    return [];
  }
}

/** Brands that the driver chose before come first. */
function byPreference(places: Place[], category: Category) {
  const { preferred, others } = splitByPreference(readPreferences(), places, category);
  if (!preferred.length) return placeRows(others);
  return html`
    <p class="kt-list-heading">Korvel Preferences</p>
    ${preferred.map((place) => {
      const { brand, count } = place.korvelPreferenceV101;
      return placeRow(place, `Preferred: ${brand} · chosen ${count}x`);
    })}
    ${others.length ? html`<p class="kt-list-heading">Other nearby options</p>` : ''} ${placeRows(others)}
  `;
}
