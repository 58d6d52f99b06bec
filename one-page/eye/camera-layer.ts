/*
 * Shows the rear camera's picture instead of the map and keeps its stream alive as long as
 * somebody wants to see it. Switching the layer on sets the body classes, remembers the choice and
 * opens the camera; hiding it takes only the view away. Whether the camera is opened again after a
 * lost track, a hidden page or a traffic stop hangs on two shared values, the wish to see it and
 * the current stream. While a traffic stop is active no new stream is opened.
 */
import './camera-layer.css';
import { isLive } from '../../browser/media/camera.ts';
import { byId } from '../../browser/dom.ts';
import { driversChoice, rememberChoice } from '../../browser/drivers-choice.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { isOpenedForEye } from '../../browser/map-page.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { markNavItem } from '../../ui/nav-mark.ts';

/**
 * The sizes and the facing are wishes: a device that can't meet them gives what it has instead of
 * failing.
 */
const CAMERA: MediaStreamConstraints = { video: { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } }, audio: false };
const RESTART_MS = 800;
const VISIBLE_AGAIN_MS = 600;
const HEALTH_MS = 20_000;
const HUD_AGAIN_MS = [50, 300, 900];
const LAYER = 'kt-ar-layer-active';
const LIVE = 'kt-ar-camera-live';
const EARLIER_LAYERS = ['kt-screen-ar', 'kt-ar-active', 'kt-ui-ar', 'kt-ar-view'];

let stream: MediaStream | null = null;
/** Somebody wants to see the camera; without that it is left alone. */
let isWanted = false;
let isStarting = false;
let health: ReturnType<typeof setInterval> | undefined;

function theVideo(): HTMLVideoElement {
  const known = byId<HTMLVideoElement>('kt-eye-camera-feed');
  if (known) return known;
  // Phones let a video start by itself only if it is muted, and play it within the page only if it
  // is inline.
  const video = Object.assign(document.createElement('video'), { id: 'kt-eye-camera-feed', autoplay: true, muted: true, playsInline: true });
  // A live stream isn't a picture yet: the width stays 0 until the first metadata is there.
  const checkPicture = () => document.body.classList.toggle(LIVE, isLive(video.srcObject) && video.videoWidth > 0);
  for (const event of ['loadedmetadata', 'playing', 'emptied']) video.addEventListener(event, checkPicture);
  document.body.prepend(video);
  return video;
}

function drop(): void {
  // Stopping a track from code fires no "ended" event, so this doesn't set off the restart that
  // start hooks to it.
  for (const track of stream?.getTracks() ?? []) track.stop();
  stream = null;
  document.body.classList.remove(LIVE);
}

async function start(): Promise<MediaStream | null> {
  // Null has three meanings: another start is under way, a traffic stop has the camera, or opening
  // failed.
  if (isLive(stream)) return stream;
  // The recording of a traffic stop has the camera.
  if (isStarting || kt2().trafficStopIsActive?.()) return null;
  drop();
  isStarting = true;
  try {
    const opened = await navigator.mediaDevices.getUserMedia(CAMERA);
    // Asked again because a traffic stop may begin while the permission prompt is open. These
    // tracks aren't in `stream` yet, so drop couldn't have stopped them.
    if (kt2().trafficStopIsActive?.()) {
      for (const track of opened.getTracks()) track.stop();
      return null;
    }
    stream = opened;
    for (const track of opened.getTracks()) {
      track.addEventListener('ended', () => {
        console.warn('[AR Camera] a track ended');
        drop();
        // The wish is checked when the time is up, not now, since the layer may be gone by then.
        setTimeout(() => isWanted && void start(), RESTART_MS);
      });
    }
    const video = theVideo();
    video.srcObject = opened;
    await video.play().catch((error: unknown) => console.warn('[AR Camera] play refused', error));
    provide({ eyeCameraStream: opened, eyeCameraVideo: video });
    return opened;
  } catch (error) {
    console.warn('[AR Camera] start failed', error);
    kt2().hudShowToast?.('Camera permission denied or unavailable');
    return null;
  } finally {
    // Also reached by the early return above; if the flag stayed set, later starts would give up
    // at once.
    isStarting = false;
  }
}

const isChosen = () => driversChoice()?.surface === 'eye';

async function layerOn(): Promise<void> {
  isWanted = true;
  rememberChoice({ surface: 'eye', isThroughTurn: false });
  // The map stays the active screen underneath, so it is there as soon as the layer goes.
  for (const screen of document.querySelectorAll<HTMLElement>('.kt-screen')) screen.classList.toggle('active', screen.dataset['screen'] === 'map');
  document.body.classList.remove(...EARLIER_LAYERS);
  document.body.classList.add(LAYER);
  markNavItem('ar');
  // One timer serves all later visits to the layer. It runs on after hiding, but does nothing
  // while the camera isn't wanted.
  health ??= setInterval(() => isWanted && !isLive(stream) && void start(), HEALTH_MS);
  for (const delay of HUD_AGAIN_MS) setTimeout(() => kt2().applyHudOwnership?.(), delay);
  // Null may just mean that an earlier call is still opening the camera, which is why isStarting
  // is looked at before the layer is taken away.
  const opened = await start();
  kt2().arUpdateGuidance?.();
  // Without a picture the driver keeps the map.
  if (!opened && !isStarting && document.body.classList.contains(LAYER)) layerOff();
}

/** The stream runs on: the Eye keeps its camera, and the view comes back at once. */
function hideLayer(): void {
  isWanted = false;
  document.body.classList.remove(LAYER, 'kt-ar-view', 'kt-ui-ar');
  markNavItem('map');
}

function layerOff(): void {
  // Unlike hideLayer alone, this gives up the remembered choice, so coming back to the map won't
  // bring the camera again.
  if (isChosen()) rememberChoice({ surface: 'map', isThroughTurn: false });
  hideLayer();
}

const toggle = () => (document.body.classList.contains(LAYER) ? layerOff() : void layerOn());

/** The camera's picture in place of the map, below the same instruments. */
export function installCameraLayer(): void {
  const shared = kt2();
  // Taken before the wrapper is provided under the same name; read later, it could be the wrapper
  // itself.
  const show = shared.screenShow;
  provide({
    eyeCameraStart: start,
    arStart: layerOn,
    arStop: layerOff,
    arToggle: toggle,
    toggleArLayer: toggle,
    arUpdateGuidance: () => {},
    screenShow(name: string, isBack?: boolean) {
      if (name === 'ar') return void layerOn();
      // Only hides, and so keeps the choice: from the Eye to another screen and back, the camera
      // returns. Going to the map without isBack ends in layerOff.
      if (document.body.classList.contains(LAYER)) hideLayer();
      show?.(name, isBack);
      if (name !== 'map') return;
      // Back from a look at another screen the driver finds what they had chosen.
      if (isBack && isChosen()) void layerOn();
      else layerOff();
    },
  });
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState !== 'visible') return;
    setTimeout(() => isWanted && !isLive(stream) && void start(), VISIBLE_AGAIN_MS);
  });
  window.addEventListener('kt-traffic-stop', ({ detail }) => {
    // The wish outlives the drop, so the camera comes back when the stop is over.
    if (detail.isActive) drop();
    else if (isWanted) void start();
  });
  whenReady(() => (isOpenedForEye() || isChosen()) && void layerOn());
  console.log('[AR Camera] waits for the driver');
}
