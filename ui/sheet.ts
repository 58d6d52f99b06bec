import './sheet.css';

/**
 * Opens a sheet at the foot of the screen. Its ✕ closes it, and so does Back:
 *
 *     <dialog id="mySheet" class="kt-sheet" aria-labelledby="myTitle">
 *       <div>
 *         <header><h2 id="myTitle">Title</h2><button type="button" data-close aria-label="Close">✕</button></header>
 *         …
 *       </div>
 *     </dialog>
 *
 * It closes at a tap beside it, too, unless the bottom bar stays in use: then it holds what the driver is typing.
 */
export function openSheet(sheet: HTMLDialogElement, { keepsBar = false } = {}): void {
  if (sheet.open) return;
  if (keepsBar) sheet.show();
  else sheet.showModal();
  history.pushState({ sheet: sheet.id }, '');

  const whileOpen = new AbortController();
  const { signal } = whileOpen;
  window.addEventListener('popstate', () => sheet.close(), { signal });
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
      // Closed otherwise than by Back, which would now seem to do nothing.
      if (history.state?.sheet === sheet.id) history.back();
    },
    { signal },
  );
}
