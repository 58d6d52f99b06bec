import { whenReady } from '../browser/page/ready.ts';
import './sheet.css';

/** The sheet that the present entry of the phone's history stands for. */
const sheetOfEntry = () => (history.state as { sheet?: string } | null)?.sheet;

/** What was open when the page was left. As it loads, it may open that again. */
let before = sheetOfEntry();

/** An entry outlives its sheet when the page is loaded anew, and Back would seem to do nothing. Forward leads past it. */
function leaveDeadEntry(isForward = false): void {
  const id = sheetOfEntry();
  if (!id || (document.getElementById(id) as HTMLDialogElement | null)?.open) return;
  if (isForward && window.navigation?.canGoForward) history.forward();
  else history.back();
}
whenReady(() => {
  before = undefined;
  leaveDeadEntry();
});
let last = sheetOfEntry();
window.addEventListener('popstate', () => {
  // Within a page only Forward leads from no sheet to one.
  const isForward = !last;
  last = sheetOfEntry();
  leaveDeadEntry(isForward);
});

/**
 * Opens a sheet at the foot of the screen. Its ✕ closes it, and so do Back and Escape:
 *
 *     <dialog id="mySheet" class="kt-sheet" aria-labelledby="myTitle">
 *       <div>
 *         <header><h2 id="myTitle">Title</h2><button type="button" data-close aria-label="Close">✕</button></header>
 *         …
 *       </div>
 *     </dialog>
 *
 * It closes at a tap beside it, too, unless the bottom bar stays in use: then it holds what the driver is typing.
 * Nothing else is in use meanwhile, by keyboard and screen reader neither.
 */
export function openSheet(sheet: HTMLDialogElement, { keepsBar = false } = {}): void {
  if (sheet.open) return;
  const opener = document.activeElement;
  const free = keepsBar ? holdBehind(sheet) : () => {};
  if (keepsBar) sheet.show();
  else sheet.showModal();
  // The web view remembers how far it was scrolled before it was closed.
  sheet.firstElementChild?.scrollTo(0, 0);
  if (before !== sheet.id) history.pushState({ sheet: sheet.id }, '');

  const whileOpen = new AbortController();
  const { signal } = whileOpen;
  window.addEventListener('popstate', () => sheet.close(), { signal });
  if (keepsBar) window.addEventListener('keydown', ({ key, isComposing }) => key === 'Escape' && !isComposing && sheet.close(), { signal });
  sheet.addEventListener(
    'click',
    ({ target }) => {
      const isBeside = target === sheet && !keepsBar;
      if (isBeside || (target as Element).closest('[data-close]')) sheet.close();
    },
    { signal },
  );
  sheet.addEventListener(
    'close',
    () => {
      whileOpen.abort();
      free();
      // The phone couldn't while it was out of use.
      if (keepsBar) (opener as HTMLElement | null)?.focus({ preventScroll: true });
      // Closed otherwise than by Back, which would now seem to do nothing.
      if (sheetOfEntry() === sheet.id) history.back();
    },
    { signal },
  );
}

/** Takes all but the bar, the notices and what is marked `data-stays` out of use, until the function that it gives is called. */
function holdBehind(sheet: HTMLElement): () => void {
  const behind = [...document.body.children].filter(
    (element): element is HTMLElement =>
      element instanceof HTMLElement &&
      !element.inert &&
      !element.contains(sheet) &&
      !element.matches('.kt-shell-nav, #ktToast, [data-stays]'),
  );
  for (const element of behind) element.inert = true;
  return () => {
    for (const element of behind) element.inert = false;
  };
}
