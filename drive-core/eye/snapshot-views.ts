/*
 * Adds to the shared views a second tap that leaves Eye View, further names for the same entry
 * functions, marks on the two navigation buttons and a search bar. `installViews` defines
 * `KTEnterEyeView` and `KTEnterMapView`, so the further names can be assigned just after it.
 */
import { pageAddress } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { leaveFor } from '../../browser/page/leave-page.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { installViews, isEyeView, onView } from './views.ts';

const FOCUS_MS = 80;

function showSearchBar(isShown: boolean): void {
  byId('ktSearchBar')!.classList.toggle('kt-open', isShown);
  document.body.classList.toggle('kt-searching', isShown);
  if (isShown) setTimeout(() => byId('ktSearchInput')!.focus(), FOCUS_MS);
}

function wireSearchBar(): void {
  byId('ktNoDestPill')!.addEventListener('click', () => showSearchBar(true));
  byId('ktBtnSearchClose')!.addEventListener('click', () => showSearchBar(false));
  byId<HTMLInputElement>('ktSearchInput')!.addEventListener('keydown', ({ key, currentTarget }) => {
    const q = (currentTarget as HTMLInputElement).value.trim();
    // Spaces alone are trimmed to nothing, and Enter then leads nowhere.
    if (key === 'Enter' && q) void leaveFor(pageAddress('search-v2', { q }));
  });
}

/** Map and Eye View as the drive page's earlier copy has them: a second tap on Eye View leads back to the map. */
export function installSnapshotViews(): void {
  // Has to be registered before `installViews`. Both listen on the document in the capture phase
  // and run in order of registration, so `stopImmediatePropagation` here keeps the other listener
  // from choosing Eye View again.
  document.addEventListener(
    'click',
    (event) => {
      if (!isEyeView() || !(event.target instanceof Element && event.target.closest('[data-target="eye-view"]'))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      window.KTEnterMapView?.();
    },
    true,
  );
  installViews();
  window.KTStartEyeLayer = window.KTStartEyeView = window.KTEnterEyeView;
  window.KTStopEyeLayer = window.KTStopEyeView = window.KTEnterMapView;
  window.KTSetMapEyeView = (view) => void (view === 'eye' ? window.KTEnterEyeView?.() : window.KTEnterMapView?.());
  onView((view) => {
    for (const [target, shown] of [['eye-view', 'eye'], ['korvel-tambo-map', 'map']] as const) {
      document.querySelector(`[data-target="${target}"]`)?.classList.toggle('active', view === shown);
    }
  });
  whenReady(wireSearchBar);
}
