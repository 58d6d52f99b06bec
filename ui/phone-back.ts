import { isShown } from '../browser/dom.ts';
import { mapPage } from '../browser/map-page.ts';
import { barePath } from '../browser/page/addresses.ts';
import { isAnsweringTouch } from '../browser/page/last-touch.ts';
import { isAddressOfAnotherPage, keepHere, openPageOfAddress } from '../browser/page/page-address.ts';
import { isDriveUnderWay } from '../browser/records/route-store.ts';
import { tabStore } from '../browser/storage.ts';

/** Something that lies over the page, and what the phone's Back does to it. */
export interface Layer {
  isOpen: () => boolean;
  close: () => void;
}

/** Panels mark the control that closes them with `data-back`; the last one is in front. */
export const panelCloser = (controls = '[data-back]') => [...document.querySelectorAll<HTMLElement>(controls)].findLast(isShown);

const panels: Layer = { isOpen: () => panelCloser() !== undefined, close: () => panelCloser()?.click() };

interface Entry {
  held?: string;
  /** How many entries of this kind lie between the page's own and what comes after this one. */
  above?: number;
  /** Added in answer to a touch. */
  isFirm?: boolean;
  sheet?: string;
}
const HELD = 'kt-held';
const entry = () => (history.state ?? {}) as Entry;
const heldBy = () => (entry().held === HELD ? (entry().above ?? 1) : 0);

/**
 * Set while a page holds Back. Its entry alone isn't enough: browsers pass over one that was added without a touch, and a
 * second Back comes before the first one's driver is led forward again.
 */
const HOLDS = 'kt_holds_back';

/** Whoever opened the app with this page has none before it that could lead them on: a second Back must stay here, too. */
const ENTRIES = 2;

/** Whatever page Back reaches then leads on into the drive. */
const isHeldByDrive = () => tabStore.readText(HOLDS) !== null && isDriveUnderWay();

// Before all others that listen for Back.
window.addEventListener('popstate', (event) => {
  if (!isAddressOfAnotherPage()) return;
  event.stopImmediatePropagation();
  // A page that was loaded again in the map's place may have led here itself.
  if (isHeldByDrive() && barePath(location.pathname) !== mapPage()) history.forward();
  else openPageOfAddress();
});

/**
 * The phone's Back closes what is in front, and leaves the page only once nothing is open: panels first, then the page's
 * own layers in this order. The same entries of the phone's history stand for all of them. Escape closes panels, too.
 *
 * Browsers pass over entries that a page adds without a touch. So they are added once, as firmly as can be, and who
 * comes back from them while something is still open is led forward to it again.
 */
export function installPhoneBack(layers: Layer[]): void {
  const front = () => [panels, ...layers].find(({ isOpen }) => isOpen());
  // The sheet that was open when the page was loaded again isn't open any more.
  if (entry().sheet) history.replaceState({ held: HELD }, '');
  /** A link within the page leaves the entry, too, and asks for nothing. */
  let last = { address: location.href, heldBy: heldBy() };
  /** On the way to another entry, which takes a moment. */
  let isMoving = false;
  /** Until then the page's parts look in its entry how they were left, and what was open may open again. */
  let isShown = false;

  const move = (by: number) => {
    isMoving = true;
    history.go(by);
  };
  const refresh = () => {
    if (isMoving) return;
    const isOpen = front() !== undefined;
    // A sheet has an entry of its own above this one.
    const isMissing = !heldBy() && !entry().sheet;
    const canBeFirm = heldBy() > 0 && !entry().isFirm && isAnsweringTouch();
    if (isOpen && (isMissing || canBeFirm)) {
      for (let i = 0; i < ENTRIES; i += 1) history.pushState({ held: HELD, above: heldBy() + 1, isFirm: isAnsweringTouch() }, '');
    } else if (!isOpen && isShown && heldBy()) move(-heldBy());
    last = { address: location.href, heldBy: heldBy() };
    if (last.heldBy) {
      keepHere();
      tabStore.writeText(HOLDS, '1');
      // A drive that goes on holds Back again once the page has put it together.
    } else if (!isDriveUnderWay()) tabStore.remove(HOLDS);
  };

  window.addEventListener('popstate', () => {
    const left = last.heldBy - heldBy();
    const isAsked = left > 0 && last.address === location.href && !entry().sheet && !isMoving;
    isMoving = false;
    if (isAsked) {
      front()?.close();
      if (front()) return move(left);
    }
    refresh();
  });
  // After all others that hear of it.
  const show = () => {
    isShown = true;
    refresh();
  };
  window.addEventListener('pageshow', () => setTimeout(show), { once: true });
  const observer = new MutationObserver(refresh);
  observer.observe(document.body, { attributeFilter: ['class'], childList: true });
  // Panels that are always there may open by a word.
  for (const panel of document.querySelectorAll('section:has([data-back])'))
    observer.observe(panel, { attributeFilter: ['class', 'style', 'hidden'], subtree: true });
  document.addEventListener('keydown', ({ key, isComposing }) => {
    // A dialogue above sees to it by itself.
    if (key === 'Escape' && !isComposing && !document.querySelector('dialog:modal')) panelCloser()?.click();
  });
  // Menus open by a tap, which they may keep to themselves.
  document.addEventListener('click', () => setTimeout(refresh), true);
}

/** For the pages around the map. */
export function leadBackToDrive(): void {
  const [page] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  if (page?.type === 'back_forward' && isHeldByDrive()) history.forward();
  else tabStore.remove(HOLDS);
  // Back leads to the map from here, and a second one may come before that page is there to hold it.
  const { referrer } = document;
  if (referrer && barePath(new URL(referrer).pathname) === mapPage())
    window.addEventListener('pagehide', () => isDriveUnderWay() && tabStore.writeText(HOLDS, '1'));
}
