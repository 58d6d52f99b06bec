import { byId } from '../browser/dom.ts';
import { driversChoice, rememberChoice } from '../browser/drivers-choice.ts';
import { kt2 } from '../browser/kt2.ts';
import { isOpenedForEye } from '../browser/map-page.ts';
import { whenReady } from '../browser/page/ready.ts';
import { isRouteStored } from '../browser/records/route-store.ts';
import { labelControls, markSurface, type Surface, tappedControl } from './surface.ts';
import './surface-crossfade.css';

const WARM = { reason: 'v15-keepCameraWarm' };
const BOXES_MS = 12_000;
const NO_PICTURE_MS = 4000;
const RULES: Record<Surface, string> = {
  eye: 'map opacity 1 to 0 while camera opacity 0 to 1',
  map: 'camera opacity 1 to 0 while map opacity 0 to 1',
};

let hidingBoxes: ReturnType<typeof setTimeout> | undefined;

/** The page may only open the camera by itself when the driver lets the Eye watch, or chose the Eye by hand. */
function warmCamera(): void {
  if (!window.ktEyeAwarenessEnabled?.() && !window.KTPowerModeV18?.state.userEyeOptIn) return;
  window.KTCameraBrokerV20?.ensure(WARM).catch((error: unknown) => {
    console.warn('[KT Crossfade V15] broker warm failed', error);
  });
}

/** The detector's boxes are drawn for a while after each switch to the Eye. */
function showBoxes(show: boolean): void {
  clearTimeout(hidingBoxes);
  document.body.classList.toggle('kt-eye-boxes-visible', show);
  if (show) hidingBoxes = setTimeout(() => showBoxes(false), BOXES_MS);
}

function showSurface(mode: string, source: string): void {
  const surface = String(mode).toLowerCase() === 'eye' ? 'eye' : 'map';
  // First, so that the camera and power rules see the surface as it was.
  warmCamera();
  markSurface(surface);
  byId('ktEyeCamera')?.classList.add('active');
  showBoxes(surface === 'eye');
  labelControls();
  kt2().currentSurface = window.KTCurrentSurface = surface;
  console.log('[KT Crossfade Authority V15]', surface, source, RULES[surface]);
}

function onTap(event: Event): void {
  const control = tappedControl(event);
  if (!control) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  // The power gate heard the tap first and has noted what the driver wants.
  showChosen(window.KTPowerModeV18?.state.userEyeOptIn ? 'eye' : 'map', control.id);
}

function showChosen(surface: Surface, source: string): void {
  rememberChoice({ surface, isThroughTurn: surface === 'eye' && isRouteStored() });
  window.KTApplySurfaceBlendV15?.(surface, source);
  if (surface === 'eye') void tellWithoutPicture();
}

function chooseSurface(surface: Surface, source: string): void {
  window.KTPowerModeV18?.noteManualEyeIntent(surface === 'eye');
  showChosen(surface, source);
}

/** The map stays when the camera is refused or missing, and the tap would seem to have done nothing. */
async function tellWithoutPicture(): Promise<void> {
  const camera = window.KTCameraBrokerV20;
  if (!camera || camera.live() || (await camera.ensure(WARM))) return;
  window.ktBubble?.('No camera picture', NO_PICTURE_MS);
}

/** The single owner of the shown surface. */
export function installSurfaceCrossfade(): void {
  whenReady(() => {
    document.body.classList.add('kt-crossfade-v15');
    document.addEventListener('click', onTap, true);
    window.KTApplySurfaceBlendV15 = showSurface;
    kt2().chooseSurface = chooseSurface;
    // Callers of earlier versions know it by these names.
    for (const version of [14, 13, 12, 10, 9, 8] as const) window[`KTApplySurfaceBlendV${version}`] = showSurface;
    window.setView = (view, source = 'setView') => showSurface(view === 'eye' ? 'eye' : 'map', source);
    showSurface('map', 'initial-map-open');
    // On a route its own switch knows what was chosen.
    const isStillChosen = !isRouteStored() && driversChoice()?.surface === 'eye';
    if (isOpenedForEye() || isStillChosen) chooseSurface('eye', 'page-opened');
    console.log('[KT Crossfade Authority V15] installed');
  });
}
