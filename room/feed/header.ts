/*
 * Connects the head of the feed page to the shared state. A tab sets state.mode through showMode
 * and then loads through boot, while a search only redraws the posts already there. The banner
 * picture goes its own way: bindHeroModeSwap adds separate listeners to the same tabs, so a call
 * of showMode alone changes the hero's class but not the picture.
 */
import { byId } from '../../browser/dom.ts';
import { freshAddress, plainAddress } from '../../browser/page/addresses.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { boot, renderFeed } from './layout.ts';
import { applySectionMode, renderClips, renderPins } from './rails.ts';
import { state } from './state.ts';

const MODES = ['all', 'social', 'friends', 'work'];
const FEED = '/feed';

const tabs = () => document.querySelectorAll<HTMLElement>('.moonItem[data-mode]');

/** Mode tabs, vault, create and search. */
export function bindHeader(): void {
  for (const tab of tabs()) {
    tab.addEventListener('click', () => {
      // The mode must be set before boot, which loads the posts of the chosen mode.
      showMode(tab.dataset.mode || 'all');
      void boot();
    });
  }
  leadTo('vaultBtn', () => freshAddress('/vault.build'));
  leadTo('feedCreatePostIcon', currentCreatePostRoute);
  const search = byId<HTMLInputElement>('feedSearchInput');
  // Shows the query the state already holds, so the field and the filtered list agree.
  if (search) search.value = state.searchQuery;
  for (const event of ['input', 'search']) {
    search?.addEventListener(event, () => {
      state.searchQuery = search.value.trim();
      renderPins();
      renderFeed();
      applySectionMode();
      renderClips();
    });
  }
}

export function showMode(mode: string): void {
  state.mode = mode;
  for (const tab of tabs()) tab.classList.toggle('active', tab.dataset.mode === mode);
  syncHeroMode();
}

/**
 * The address comes as a function because it is worked out at the click: the create route depends
 * on the mode chosen by then.
 */
function leadTo(id: string, address: () => string): void {
  const button = byId(id);
  if (!button) return;
  button.style.cursor = 'pointer';
  button.addEventListener('click', (event) => {
    event.preventDefault();
    // Also keeps listeners added to this button later from running.
    event.stopImmediatePropagation();
    location.href = address();
  });
}

function currentCreatePostRoute(): string {
  // 'all' is sent as social; any other mode goes as it is.
  const mode = state.mode === 'all' ? 'social' : state.mode;
  return freshAddress(plainAddress('/post-edit', { mode, returnTo: FEED }));
}

export function syncHeroMode(): void {
  // Without a hero the classes go to a throwaway element, which spares a null check.
  const { classList } = document.querySelector('.hero') ?? document.createElement('div');
  // Clears every known mode class first, so that two of them never stand together.
  classList.remove(...MODES.map((mode) => `mode-${mode}`));
  classList.add(`mode-${state.mode || 'all'}`);
}

/**
 * Only a listed mode other than 'all' has its own picture: work gives /assets/work-header.webp.
 * 'all', a missing mode and an unknown one share the png.
 */
const getModeHeader = (mode?: string) => (mode && mode !== 'all' && MODES.includes(mode) ? `/assets/${mode}-header.webp` : '/assets/all-header.png');

function applyHeroForMode(mode?: string): void {
  const banner = byId<HTMLImageElement>('heroBanner');
  if (banner) banner.src = getModeHeader(mode);
}

/** The banner changes with the tabs. */
export function bindHeroModeSwap(): void {
  whenReady(() => {
    const banner = byId('heroBanner');
    // Bound before the source is set below, so that its outcome isn't missed. A picture that fails
    // hides the banner, and the next one that loads brings it back.
    for (const event of ['load', 'error']) banner?.addEventListener(event, () => (banner.hidden = event === 'error'));
    // Starts from the tab marked active in the page; with none, the common picture is used.
    applyHeroForMode(document.querySelector<HTMLElement>('.moonItem.active')?.dataset.mode);
    for (const tab of tabs()) tab.addEventListener('click', () => applyHeroForMode(tab.dataset.mode));
  });
}
