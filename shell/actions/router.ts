/*
 * Sends each click that bubbles up to the document to the handler that `ACTIONS` holds for the
 * nearest `data-action`, and fills the shared object with members such handlers can call. Those
 * members look up the camera, the screens and the hazard sheet when called, so these may be
 * installed later.
 */
import { kt2 } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';
import { installSos } from '../sos/trigger.ts';
import { locatePlace } from './saved-place.ts';
import { installScreens } from './screens.ts';
import { ACTIONS } from './table.ts';
import { installTransportMode } from './transport-mode.ts';

function onClick(event: MouseEvent): void {
  const element = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-action]') : null;
  if (!element) return;
  const name = element.dataset['action'] ?? '';
  const act = ACTIONS.get(name);
  // An unknown name returns before the click is stopped, so links and other listeners still get
  // it.
  if (!act) {
    console.warn('[Action] No handler for:', name);
    return;
  }
  event.preventDefault();
  event.stopPropagation();
  act(element);
  console.log('[Action]', name);
}

function filterDrives(category: string): void {
  for (const drive of document.querySelectorAll<HTMLElement>('.kt-drive-grid > *')) {
    // A drive without a category counts as "all", so it shows under "all" and disappears under any
    // other filter.
    drive.style.display = category === 'all' || (drive.dataset['category'] || 'all') === category ? '' : 'none';
  }
}

/** Until the settings take over. */
const keepPreference = (key: string, value?: unknown) => void deviceStore.writeJson(`kt_pref_${key}`, value);

/** Lets every tap on an element with a `data-action` do what the table says, through members that later modules may replace. */
export function installActions(): void {
  document.addEventListener('click', onClick);
  installTransportMode();
  installScreens();
  installSos();
  const shared = kt2();
  shared.mapRecenter = () => kt2().navCam?.recenter?.();
  shared.searchCancel = () => kt2().screenShow?.('map');
  shared.hazardShowSheet = () => kt2().hazardOpen?.();
  shared.odFilter = filterDrives;
  shared.locatePlace = locatePlace;
  // Only fills a gap: a function that is already there stays, whichever module came first.
  shared.prefToggle ??= keepPreference;
  shared.prefSet ??= keepPreference;
  console.log('[ActionRouter] Loaded. Handlers:', ACTIONS.size);
}
