import { html, type TemplateResult } from 'lit-html';
import { pageAddress, plainAddress } from '../browser/page/addresses.ts';
import { byId } from '../browser/dom.ts';
import { mapPage } from '../browser/map-page.ts';
import { emptyReason, emptyText, type WayOn } from '../ui/empty-text.ts';
import { hopTo } from '../ui/page-hop.ts';
import { selectedFilter } from './filter-chips.ts';
import { change, drawList } from './steady-lists.ts';

const SLOW_MS = 4000;

export interface Search {
  number: number;
  /** As typed, without spaces around it. */
  query: string;
  mode: string;
}

let latest = 0;
/** The number of the search whose places are on the list. */
let listed = 0;

export const searchInput = () => byId<HTMLInputElement>('ktSearchInput');
const sameText = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase();

/** Numbers a search and shows that it runs; a text too short to search for empties the list and answers null. */
export function beginSearch(text: string, mode: string): Search | null {
  const search = { number: ++latest, query: text.trim(), mode };
  const list = byId('ktResultsBody');
  const isSearchable = search.query.length >= 2;
  showSection(isSearchable);
  // The way back from the route picker leads to the same search.
  const filter = selectedFilter();
  history.replaceState(null, '', plainAddress('search-v2', isSearchable ? { q: search.query, ...(filter !== 'all' && { filter }) } : {}));
  drawList(list, isSearchable ? emptyText('Searching…') : html``, isSearchable);
  if (!isSearchable) return null;
  setTimeout(() => {
    if (isCurrent(search) && list?.textContent?.trim() === 'Searching…') {
      drawList(list, html`${emptyText('Searching…')}${emptyText('This takes longer than usual. Still looking.')}`, true);
    }
  }, SLOW_MS);
  return search;
}

/**
 * Typing hides half the screen behind the keyboard, so the results then begin right under the search field. On a phone held
 * sideways they would begin below the screen.
 */
function showSection(isShown: boolean): void {
  const section = byId('ktResultsSection');
  if (!section) return;
  change(section, () => {
    section.hidden = !isShown;
    if (!isShown) return;
    const isTyping = document.activeElement === searchInput();
    const { top } = section.getBoundingClientRect();
    if (isTyping || top < 0 || top > innerHeight / 2) section.scrollIntoView();
  });
}

/** Only the newest search may write, and only while the driver hasn't typed on. */
export function isCurrent({ number, query }: Search): boolean {
  return number === latest && sameText(searchInput()?.value ?? '', query);
}

export function showPlaces(search: Search, rows: TemplateResult): void {
  if (!isCurrent(search)) return;
  listed = search.number;
  drawList(byId('ktResultsBody'), rows);
}

/** Says why there are no places, the main thing first. Places that the search has already shown stay. */
export function showReason(search: Search, lines: string[], ways: WayOn[]): void {
  if (!isCurrent(search) || listed === search.number) return;
  drawList(byId('ktResultsBody'), emptyReason(lines, ways));
}

export const openMap: WayOn = { text: 'Open Map', go: () => void hopTo(pageAddress(mapPage())) };
