import { byId } from '../../browser/dom.ts';
import { driversChoice, rememberChoice } from '../../browser/drivers-choice.ts';
import { isOpenedForEye } from '../../browser/map-page.ts';
import { isLive } from '../../browser/media/camera.ts';

/** The page shows the map, or the road as the camera sees it. */
export type DriveView = 'eye' | 'map';

const RESIZE_MS = 100;
const CAMERA: MediaStreamConstraints = { video: { facingMode: { ideal: 'environment' } }, audio: false };

const watchers: Array<(view: DriveView) => void> = [];
/** Told whenever one of the two is entered. */
export const onView = (work: (view: DriveView) => void) => void watchers.push(work);
export const isEyeView = () => document.body.classList.contains('kt-view-eye');

const layer = () => byId<HTMLVideoElement>('ktEyeCameraLayer');

function show(view: DriveView): void {
  const isEye = view === 'eye';
  document.body.classList.toggle('kt-view-eye', isEye);
  document.body.classList.toggle('eye-layer-active', isEye);
  document.body.classList.toggle('kt-view-map', !isEye);
  window.KTRuntime?.write({ view, eyeActive: isEye });
  window.KTRuntime?.syncActiveNav();
  // A map that was hidden doesn't know its size any more.
  setTimeout(() => {
    try {
      window.KTMap?.map?.resize();
    } catch {
      // A map that isn't ready yet draws itself later.
    }
  }, RESIZE_MS);
  for (const watcher of watchers) watcher(view);
}

let stream: MediaStream | null = null;
let asking: Promise<MediaStream> | null = null;

/** One camera for the life of the page; whoever comes while it is being opened waits for it. */
async function cameraStream(): Promise<MediaStream> {
  if (isLive(stream)) return stream;
  asking ??= navigator.mediaDevices.getUserMedia(CAMERA).finally(() => void (asking = null));
  const source = await asking;
  if (source !== stream) watch(source);
  stream = source;
  return stream;
}

const MISSING = "The camera can't be used. Allow it for this page, or drive with the map.";
const tellOfCamera = (text: string) => {
  const notice = byId('ktEyeNotice');
  if (!notice) return;
  notice.textContent = text;
  notice.hidden = !text;
};

/** A call takes the camera away, also from a page that stays in view, and gives it back. */
function watch(source: MediaStream): void {
  for (const track of source.getVideoTracks()) {
    track.addEventListener('mute', () => tellOfCamera(MISSING));
    track.addEventListener('unmute', () => tellOfCamera(''));
    track.addEventListener('ended', showRoad);
  }
}

async function enterEyeView(): Promise<void> {
  if (!layer()) return;
  show('eye');
  tellOfCamera('');
  await showRoad();
}

const ASK_AGAIN_MS = 5000;
let askingAgain: ReturnType<typeof setTimeout> | undefined;

async function showRoad(): Promise<void> {
  const video = layer();
  clearTimeout(askingAgain);
  if (!video || !isEyeView()) return;
  try {
    const source = await cameraStream();
    if (!isEyeView()) return;
    Object.assign(video, { muted: true, playsInline: true });
    if (video.srcObject !== source) video.srcObject = source;
    await video.play();
    tellOfCamera('');
    console.log('[KT] Eye View active v9');
  } catch (error) {
    // Whoever went back to the map meanwhile has only cut the picture off.
    if (!isEyeView()) return;
    console.warn('[KT] Eye View failed v9', error);
    tellOfCamera(MISSING);
    if ((error as Error).name !== 'NotAllowedError') askingAgain = setTimeout(showRoad, ASK_AGAIN_MS);
  }
}

function enterMapView(): void {
  const video = layer();
  video?.pause();
  if (video) video.srcObject = null;
  show('map');
  console.log('[KT] Map View active v9');
}

const viewOf = (event: Event): DriveView | null => {
  const target = event.target instanceof Element && event.target.closest<HTMLElement>('.kt-shell-nav-item, .kt-nav-btn')?.dataset['target'];
  return target === 'eye-view' ? 'eye' : target === 'korvel-tambo-map' ? 'map' : null;
};
const enter = async (view: DriveView) => (view === 'eye' ? enterEyeView() : enterMapView());

/** What the driver chooses is still there after a look at another page. */
function choose(view: DriveView): Promise<void> {
  rememberChoice({ surface: view, isThroughTurn: false });
  return enter(view);
}

/** The same page under a fresh address, which Back leads away from without loading anything. */
function freshen(): void {
  if (!location.pathname.endsWith('/korvel-tambo-map')) location.hash = String(Date.now());
}

/** Takes the bar's Map and Eye View, which lead to other pages elsewhere. Whoever listens first has them. */
export function installViews(): void {
  window.KTEnterEyeView = () => choose('eye');
  window.KTEnterMapView = () => void choose('map');
  const take = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  document.addEventListener(
    'click',
    (event) => {
      const view = viewOf(event);
      if (!view) return;
      take(event);
      freshen();
      void choose(view);
    },
    true,
  );
  // The way back to the map answers to the press itself.
  document.addEventListener(
    'pointerdown',
    (event) => {
      if (viewOf(event) !== 'map' || !isEyeView()) return;
      take(event);
      void choose('map');
    },
    true,
  );
  window.addEventListener('pageshow', () => void (isOpenedForEye() ? choose('eye') : enter(driversChoice()?.surface ?? 'map')));
  // Phones take the camera away from a page that is put aside.
  document.addEventListener('visibilitychange', () => !document.hidden && isEyeView() && void enterEyeView());
}
