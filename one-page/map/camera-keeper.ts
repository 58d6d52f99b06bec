import { kt2 } from '../../browser/kt2.ts';
import { shellMap } from '../../browser/map/shell-map.ts';

const SETTLE_MS = 80;
/** A screen may take a moment to be laid out. */
const AFTER_SWITCH_MS = [120, 500];
const AFTER_TAP_MS = 300;
const MAP_SCREENS = ['map', 'ar', 'scr-map', 'scr-ar'];

function save(): void {
  const { getSmoothPosition, displayPosition, gpsPosition } = kt2();
  const map = shellMap(['KT_V2_MAP', 'KT2.map']);
  const at = getSmoothPosition?.() ?? displayPosition ?? gpsPosition;
  if (!map || !at?.lat || !at.lng) return;
  kt2().lastMapCamera = { center: [at.lng, at.lat], zoom: map.getZoom(), pitch: map.getPitch(), bearing: map.getBearing(), ts: Date.now() };
}

/** The chase camera knows best where to go. */
function restore(): void {
  setTimeout(() => {
    const { navCam, mapRecenter } = kt2();
    if (navCam?.recenter) navCam.recenter();
    else mapRecenter?.();
  }, SETTLE_MS);
}

/** A press that may lead to the map or to the camera's view; a recentered map harms nobody who goes elsewhere. */
function leadsToMap(target: EventTarget | null): boolean {
  const pressed = target instanceof Element ? target.closest<HTMLElement>('[data-action], nav button, .kt-nav-item') : null;
  if (!pressed) return false;
  return /map|ar drive/i.test(pressed.textContent ?? '') || /map|ar/i.test(pressed.dataset['action'] ?? '');
}

/** Whoever comes back to the map finds themselves on it. */
export function installCameraKeeper(): void {
  const shared = kt2();
  const show = shared.showScreen;
  if (show && !show.isKept) {
    const kept: typeof show = (name, ...more) => {
      save();
      const result = show.call(shared, name, ...more);
      if (MAP_SCREENS.includes(name)) for (const delay of AFTER_SWITCH_MS) setTimeout(restore, delay);
      return result;
    };
    shared.showScreen = Object.assign(kept, { isKept: true });
  }
  document.addEventListener(
    'click',
    ({ target }) => {
      if (!leadsToMap(target)) return;
      save();
      setTimeout(restore, AFTER_TAP_MS);
    },
    true,
  );
  console.log('[KT2] Map/AR state keeper active');
}
