/*
 * Keeps one rear camera stream for the whole page and hands it to whoever asks. A request goes
 * through ensure, which looks for a live stream, then asks the power mode, and only then opens the
 * camera. Old and new streams alike pass through attach, which publishes them on the page's state
 * objects and feeds the video element, the picture watch and vision; stop takes all this back. A
 * request made before the broker is installed leaves a flag on window, which the installation
 * redeems.
 */
import { hasCameraCapture, isLive, openRearCamera } from '../browser/media/camera.ts';
import { byId } from '../browser/dom.ts';
import { announce } from '../browser/events.ts';
import { kt2 } from '../browser/kt2.ts';
import { checkPicture, watchPicture } from './live-picture.ts';
import type { PowerMode } from '../lib/power-mode.ts';
import { shownSurface } from './surface.ts';

export interface CameraState {
  live: boolean;
  /** The camera has been asked for and hasn't answered yet. */
  starting: boolean;
  /** Who asked last. */
  owner: string;
  /**
   * Date.now() values, 0 until the first start or stop; taking up a stream that is already live
   * doesn't change lastStartAt.
   */
  lastStartAt: number;
  lastStopAt: number;
  power: PowerMode | undefined;
}

export interface CameraBroker {
  /** The rear camera's stream, or null when it is refused, missing or saved for the battery's sake; `force` skips the last. */
  ensure(options?: { reason?: string; force?: boolean }): Promise<MediaStream | null>;
  stop(reason?: string): void;
  attach(stream: MediaStream | null, reason?: string): MediaStream | null;
  live(): boolean;
  getStream(): MediaStream | null;
  getState(): CameraState;
}

const TAG = '[KT Camera Broker V20]';

let held: MediaStream | null = null;
let starting: Promise<MediaStream | null> | null = null;
let lastStartAt = 0;
let lastStopAt = 0;
let owner = 'none';

const eyeVideo = () => byId<HTMLVideoElement>('ktEyeCamera');

/** A live stream, whoever on the page holds it; from then on the broker holds it too. */
function getStream(): MediaStream | null {
  const found = [held, window.S?.cameraStream, window.KTState?.cameraStream, eyeVideo()?.srcObject].find(isLive) ?? null;
  // With nothing live, the ended stream stays held although null is returned, so ask getStream and
  // not held whether the camera runs.
  held = found ?? held;
  return found;
}

function share(stream: MediaStream | null): void {
  held = stream;
  for (const state of [window.S, window.KTState]) if (state) state.cameraStream = stream;
}

function attach(stream: MediaStream | null, reason?: string): MediaStream | null {
  if (!stream) return null;
  // The last named owner stays when no reason is given; only the initial 'none' becomes 'broker'.
  if (reason) owner = reason;
  else if (owner === 'none') owner = 'broker';
  share(stream);
  const video = eyeVideo();
  // On a page without the video element the stream is still shared, but neither the picture watch
  // nor vision starts.
  if (!video) return stream;
  // Setting srcObject makes the element load anew, even for the same stream, so a reuse leaves it
  // alone.
  if (video.srcObject !== stream) video.srcObject = stream;
  video.classList.add('active');
  watchPicture(video, stream);
  video.play().catch(() => {});
  // An error from vision must not leave attach: open would catch it and answer null although the
  // camera is running.
  try {
    window.KTVision?.start(video);
  } catch (error) {
    console.warn(`${TAG} vision start skipped`, error);
  }
  return stream;
}

async function open(reason: string): Promise<MediaStream | null> {
  if (!hasCameraCapture()) {
    console.warn(`${TAG} getUserMedia unavailable`);
    return null;
  }
  try {
    const stream = await openRearCamera();
    lastStartAt = Date.now();
    console.log(`${TAG} camera stream started`, reason);
    return attach(stream, `${reason}:new`);
  } catch (error) {
    console.warn(`${TAG} camera start failed`, error);
    return null;
  }
}

/** Callers that come while the camera starts share that one start. */
async function ensure({ reason = 'unknown', force = false } = {}): Promise<MediaStream | null> {
  const live = getStream();
  // Attached again because the stream may have been found elsewhere, not yet shared or shown. A
  // reason 'x' makes the owner 'x:reuse', after a fresh start 'x:new'.
  if (live) return attach(live, `${reason}:reuse`);
  // Only an explicit false holds the camera back; without a power mode object the comparison is
  // with undefined and the camera opens.
  if (!force && window.KTPowerModeV18?.cameraWarmAllowed() === false) {
    console.log(`${TAG} deferred by power mode`, reason, kt2().powerMode);
    return null;
  }
  // Cleared after failure as well as success, so a refusal doesn't block the next attempt. Whoever
  // joins a start gets its result, and the owner carries the first caller's reason.
  starting ??= open(reason).finally(() => {
    starting = null;
  });
  return starting;
}

function stop(reason = 'unknown'): void {
  const stream = getStream();
  if (!stream) return;
  for (const track of stream.getTracks()) track.stop();
  // Shared state and the video element both have to let go of the stream, since getStream searches
  // them all.
  share(null);
  lastStopAt = Date.now();
  owner = `stopped:${reason}`;
  const video = eyeVideo();
  if (video) {
    video.pause();
    video.srcObject = null;
    video.classList.remove('active');
  }
  checkPicture();
  window.KTVision?.stop();
  console.log(`${TAG} camera stopped`, reason);
}

const getState = (): CameraState => ({
  live: getStream() !== null,
  starting: starting !== null,
  owner,
  lastStartAt,
  lastStopAt,
  power: kt2().powerMode,
});

function stopToSavePower(): void {
  // All three must hold: a low battery, no opt-in by the user, and the map as the surface shown.
  const power = kt2().powerMode;
  if (power?.lowBattery && !power.userEyeOptIn && shownSurface() === 'map') stop('low-battery-map-mode');
}

/** Whoever asks for the camera while the page is still being put together gets it once it has an owner. */
export function installEarlyCameraStart(): void {
  window.__KT_CAMERA_START_PENDING_V22 = false;
  window.startCamera = async () => {
    // For callers that kept this early function after window.startCamera was replaced.
    if (window.KTCameraBrokerV20) return window.KTCameraBrokerV20.ensure({ reason: 'startCamera-v22-shim' });
    window.__KT_CAMERA_START_PENDING_V22 = true;
    console.log('[KT V22 Shim] camera start deferred until broker ready');
    return null;
  };
}

/** The rear camera's one owner: whoever needs its picture asks here. */
export function installCameraBroker(): void {
  const broker: CameraBroker = { ensure, stop, attach, live: () => getStream() !== null, getStream, getState };
  // Set before the announcement, so that listeners find the broker. Should one call startCamera at
  // once, the early version passes it on to this broker.
  window.KTCameraBrokerV20 = broker;
  announce('kt:camera-broker-ready', getState());
  if (window.__KT_CAMERA_START_PENDING_V22) {
    window.__KT_CAMERA_START_PENDING_V22 = false;
    void ensure({ reason: 'pending-startCamera-v22' });
  }
  window.startCamera = () => ensure({ reason: 'legacy-startCamera-call' });
  window.addEventListener('kt:power-mode-change', stopToSavePower);
  console.log('[KT Camera Stream Broker V20] loaded');
}
