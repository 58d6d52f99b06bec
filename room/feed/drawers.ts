/*
 * Binds the headings of two sections so that a click toggles drawer-open, after which
 * applySectionMode is run. Binding is tried several times, and marks on the window and on each
 * section keep listeners from doubling.
 */
import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { applySectionMode } from './rails.ts';

const AFTER_TAB_MS = 80;
const SETTLED_MS = 300;

/** The pinned posts and the clips open and close at their heading. */
export function installDrawers(): void {
  if (window.__KR_SECTION_SNAP_DRAWERS__) return;
  window.__KR_SECTION_SNAP_DRAWERS__ = true;
  whenReady(bindDrawers);
  // A second try, for sections that weren't there at the first.
  setTimeout(bindDrawers, SETTLED_MS);
  document.addEventListener(
    'click',
    ({ target }) => {
      // Listening in the capture phase sees the click even if a tab stops it from bubbling. The
      // delay lets the tab's own handlers run first.
      if ((target as Element).closest('.moonItem[data-mode]')) setTimeout(bindDrawers, AFTER_TAB_MS);
    },
    true,
  );
}

function bindDrawers(): void {
  applySectionMode();
  for (const section of [byId('pinnedSection'), byId('clipsSection')]) {
    if (!section || section.dataset.snapBound) continue;
    section.dataset.snapBound = '1';
    // Closed at the first binding only; later passes skip the section and leave it as the user set
    // it.
    section.classList.remove('drawer-open');
    section.querySelector('.section-head')?.addEventListener('click', (event) => {
      event.preventDefault();
      section.classList.toggle('drawer-open');
      applySectionMode();
    });
  }
}
