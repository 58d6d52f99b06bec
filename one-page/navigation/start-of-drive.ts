import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';

const TRY_AGAIN_MS = 500;
const AFTER_CANCEL_MS = 50;
const MAP_SETTLES_MS = 250;

const shownScreen = () => document.querySelector<HTMLElement>('.kt-screen.active')?.dataset['screen'] ?? 'map';

/** What belongs to a drive shows on the map alone. */
function keepOffOtherScreens(): void {
  const surface = byId('kt-eta-surface');
  const end = byId('kt-inline-end-drive');
  if (shownScreen() !== 'map') {
    for (const element of [surface, end]) if (element) element.style.display = 'none';
  } else if (document.body.classList.contains('kt-route-active')) {
    for (const element of [surface, end]) if (element) element.style.display = '';
  }
}

function showMap(): void {
  byId('kt-route-picker')?.classList.remove('active');
  document.body.classList.remove('kt-route-picker-active');
  kt2().screenShow?.('map');
  setTimeout(() => {
    kt2().mapRecenter?.();
    keepOffOtherScreens();
  }, MAP_SETTLES_MS);
}

/** Follows the search controller's own start, which may be refused. What is said then belongs to the voice prompts. */
function wrapStart(): boolean {
  const shared = kt2();
  const start = shared.searchStartDrive;
  if (!start || shared.__finalStartDrivePatched) return Boolean(start);
  shared.__finalStartDrivePatched = true;
  shared.searchStartDrive = async (...args) => {
    const hasStarted = await start(...args);
    if (hasStarted === true) showMap();
    return hasStarted;
  };
  return true;
}

/** A drive begins on the map, with the driver in view. */
export function installStartOfDrive(): void {
  const tryToWrap = () => {
    if (!wrapStart()) setTimeout(tryToWrap, TRY_AGAIN_MS);
  };
  tryToWrap();
  document.addEventListener(
    'click',
    ({ target }) => {
      if (target instanceof Element && target.closest('#kt-rp-cancel')) setTimeout(keepOffOtherScreens, AFTER_CANCEL_MS);
    },
    true,
  );
  window.addEventListener('kt-screen-change', keepOffOtherScreens);
}
