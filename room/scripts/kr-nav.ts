/*
 * Appends a navigation bar to the body as soon as the script runs, and marks the item that
 * `getActiveId` finds for the current path. `setBadge` and `toast` are then offered to other
 * scripts on `window.KRNav`. Both work through element ids: the bar's markup gives each badge its
 * own, and the toast's lets a new message find the one before it.
 */
import { byId } from '../../browser/dom.ts';
import { getActiveId, NAV_ITEMS } from '../platform-pages.ts';

const ID = 'kr-unified-nav';
const TOAST_ID = 'kr-nav-toast';
const STYLES_ID = 'kr-nav-styles';
const TOAST_MS = 2200;
/**
 * Longer than the 0.25s transition in the styles. If that grows past this, the toast is removed in
 * the middle of its fade.
 */
const FADE_MS = 300;

const STYLES = `
.kr-toast {
  position: fixed; z-index: 10001; left: 50%; bottom: calc(var(--kr-nav-height, 64px) + env(safe-area-inset-bottom, 0px) + 12px);
  padding: 12px 18px; border-radius: 999px; background: #7b18ff; color: #fff; font-weight: 700;
  box-sizing: border-box; max-width: calc(100vw - 24px); overflow: hidden; text-overflow: ellipsis; white-space: nowrap;
  opacity: 0; transform: translate(-50%, 12px); transition: opacity 0.25s, transform 0.25s; pointer-events: none;
}
.kr-toast--visible { opacity: 1; transform: translate(-50%, 0); }`;

/** A second copy of this script on a page does nothing. */
if (!byId(ID)) {
  const active = getActiveId(location.pathname);
  // Nothing here waits for the page to be ready, so the body must exist when the script runs.
  document.body.append(navigation(active));
  addStyles();
  // Assigning into an object that is already there keeps whatever another script has put on it.
  window.KRNav = Object.assign(window.KRNav ?? {}, { setBadge, toast });
  console.log('[KR Nav] v2. Active:', active ?? 'none');
}

function navigation(active: string | undefined): HTMLElement {
  const nav = document.createElement('nav');
  Object.assign(nav, { id: ID, className: 'kr-bottom-nav', role: 'navigation', ariaLabel: 'Main navigation' });
  // For the active item the inserted text closes the class attribute itself and opens
  // `aria-current`, whose closing quote is the one that follows in the template. Leave that quote
  // in place when changing either part.
  nav.innerHTML = NAV_ITEMS.map(
    ({ id, label, glyph, path }) => `
      <a class="kr-nav-item${id === active ? ' active" aria-current="page' : ''}" href="${path}" data-nav-id="${id}">
        <span class="nav-icon" aria-hidden="true">${glyph}</span><span class="nav-label">${label}</span>
        <span class="nav-badge" id="nav-badge-${id}" hidden>0</span>
      </a>`,
  ).join('');
  return nav;
}

function addStyles(): void {
  if (byId(STYLES_ID)) return;
  const style = document.createElement('style');
  style.id = STYLES_ID;
  style.textContent = STYLES;
  document.head.append(style);
}

/**
 * An id without a badge is ignored. A count that is missing, not a number or below 1 becomes 0 and
 * hides the badge; 5 shows as 5, and 120 as 99+.
 */
function setBadge(navId: string, count?: number): void {
  const badge = byId(`nav-badge-${navId}`);
  if (!badge) return;
  const shown = Number(count) >= 1 ? Number(count) : 0;
  badge.textContent = shown > 99 ? '99+' : String(shown);
  badge.hidden = shown === 0;
}

function toast(text: string, duration?: number): void {
  // One toast shows at a time. The timers of a removed one still run, but they hold their own
  // element and not the id, so they leave its successor alone.
  byId(TOAST_ID)?.remove();
  const element = document.createElement('div');
  Object.assign(element, { id: TOAST_ID, className: 'kr-toast', textContent: text });
  document.body.append(element);
  // Laid out once before it changes, or it wouldn't fade in.
  element.getBoundingClientRect();
  element.classList.add('kr-toast--visible');
  setTimeout(() => {
    element.classList.remove('kr-toast--visible');
    setTimeout(() => element.remove(), FADE_MS);
  }, duration || TOAST_MS);
}
