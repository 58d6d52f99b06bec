/*
 * Wires the search page's controls to `search` and keeps its lists filled. Typing, Enter and the
 * chips go through `searchTyped`, which reads the input and the selected filter at that moment,
 * while a tile also passes its category as the mode. Timers, a return to the page and news of the
 * driver's position redraw the lists; a new position repeats the last search as well.
 */
import { whenReady } from '../browser/page/ready.ts';
import { followDriver, onDriverFound, onReturnElsewhere, warmUpPosition } from './driver-position.ts';
import { isFilter, selectedFilter, selectFilter } from './filter-chips.ts';
import { prefetchCategories } from './nearby/category-prefetch.ts';
import { hideDeadNearbyText } from './nearby/dead-nearby-text.ts';
import { drawNearby } from './nearby/nearby-list.ts';
import { refreshSnapshot } from './nearby/nearby-snapshot.ts';
import type { Filter } from './place-filters.ts';
import { drawRecents, installClearRecents } from './recents-list.ts';
import { cleanRecentsOnce } from './recents.ts';
import { searchInput } from './results-list.ts';
import { search, searchAgain } from './run-search.ts';
import { installSteadyLists } from './steady-lists.ts';

const TYPING_PAUSE_MS = 250;
const FIVE_MINUTES_MS = 5 * 60_000;
const HALF_A_MINUTE_MS = 30_000;

/**
 * The input and the chips are looked up at once, not inside `whenReady`, so they must be in the
 * document when this is called. The tiles and the address's query wait until the page is ready.
 */
export function installSearchPage(): void {
  warmUpPosition();
  installSteadyLists();
  installClearRecents();
  setTimeout(refreshSnapshot, 900);
  setInterval(refreshSnapshot, FIVE_MINUTES_MS);
  for (const delay of [250, 1200, 3000]) setTimeout(hideDeadNearbyText, delay);
  wireInput();
  wireChips();

  whenReady(() => {
    fillLists();
    setInterval(drawRecents, HALF_A_MINUTE_MS);
    setInterval(followDriver, HALF_A_MINUTE_MS);
    setInterval(prefetchCategories, FIVE_MINUTES_MS);
    wireTiles();
    searchAsked();
  });
  // Back from the route picker the page may come as it was left.
  window.addEventListener('pageshow', ({ persisted }) => persisted && fillLists());
  onDriverFound(lookAround);
  onReturnElsewhere(lookAround);
}

function lookAround(): void {
  fillLists();
  void refreshSnapshot();
  searchAgain();
}

function fillLists(): void {
  cleanRecentsOnce();
  void drawRecents();
  setTimeout(prefetchCategories, 600);
  void drawNearby();
}

const searchTyped = () => void search(searchInput()?.value ?? '', selectedFilter());

function wireInput(): void {
  const input = searchInput();
  let pause: ReturnType<typeof setTimeout> | undefined;
  input?.addEventListener('input', () => {
    // Each keystroke cancels the pause before it, so a word typed quickly is searched once, 250 ms
    // after its last letter.
    clearTimeout(pause);
    pause = setTimeout(searchTyped, TYPING_PAUSE_MS);
  });
  input?.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    // Otherwise the pause still running would search the same text a second time.
    clearTimeout(pause);
    searchTyped();
    input.blur();
  });
}

function wireChips(): void {
  for (const chip of document.querySelectorAll<HTMLElement>('.kt-filter')) {
    chip.addEventListener('click', () => {
      selectFilter(chip.dataset['mode'] as Filter);
      // With nothing typed, a chip only changes the filter for the next search.
      if (searchInput()?.value.trim()) searchTyped();
    });
  }
}

/** A tile types its word, which searches a moment later too, and shows the category at once. */
function wireTiles(): void {
  for (const tile of document.querySelectorAll<HTMLElement>('.kt-quick-tile')) {
    tile.addEventListener('click', () => {
      const input = searchInput();
      const category = tile.dataset['quick'] ?? '';
      if (!input) return;
      input.value = category;
      // A value set by script fires no input event, so listeners hear of it only this way.
      input.dispatchEvent(new Event('input', { bubbles: true }));
      void search(category, category);
    });
  }
}

/** The map page opens this one with the destination that the driver has spoken, and the way back with the last search. */
function searchAsked(): void {
  const params = new URLSearchParams(location.search);
  const asked = params.get('q')?.trim();
  const input = searchInput();
  if (!asked || !input) return;
  const filter = params.get('filter');
  // The filter has to be selected before `searchTyped` reads it; an unknown one leaves the
  // selection alone.
  if (isFilter(filter)) selectFilter(filter);
  input.value = asked;
  searchTyped();
}
