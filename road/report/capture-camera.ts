import { isLive } from '../../browser/media/camera.ts';
import { byId } from '../../browser/dom.ts';
import { frameAsJpeg } from '../../browser/media/still.ts';
import { validImage } from './evidence.ts';

const STILL_QUALITY = 0.82;
const FRAME_POLL_MS = 120;
const STILL_POLL_MS = 150;
/** A camera may never answer; a driver asked for permission may take a while. */
const OPENS_WITHIN_MS = 10_000;

let kept: MediaStream | null = null;

export const wait = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms));

/** A video of its own, out of sight, so that a capture never changes what the driver sees. */
function captureVideo(): HTMLVideoElement {
  const known = byId<HTMLVideoElement>('ktBundleCaptureVideo');
  if (known) return known;
  const video = document.createElement('video');
  video.id = 'ktBundleCaptureVideo';
  video.autoplay = video.muted = video.playsInline = true;
  video.style.cssText =
    'position:fixed;left:-2px;top:-2px;width:1px;height:1px;opacity:0;pointer-events:none;z-index:-1';
  document.body.append(video);
  return video;
}

async function show(stream: MediaStream, waitMs: number): Promise<MediaStream> {
  kept = stream;
  const video = captureVideo();
  if (video.srcObject !== stream) video.srcObject = stream;
  video.play().catch(() => {});
  for (const until = Date.now() + waitMs; Date.now() < until && !(video.videoWidth && video.videoHeight); ) {
    await wait(FRAME_POLL_MS);
  }
  return stream;
}

/** Borrows the picture that the page has, else asks the camera's owner; never opens a camera itself. */
export async function ensureCameraReady(): Promise<MediaStream> {
  if (isLive(kept)) return show(kept, 1600);
  const shown = [window.KTState?.cameraStream, byId<HTMLVideoElement>('ktEyeCamera')?.srcObject].find(isLive);
  if (shown) return show(shown, 1800);
  const opening = window.KTCameraBrokerV20?.ensure({ reason: 'bundle-capture-v21', force: true });
  const opened = await Promise.race([opening, wait(OPENS_WITHIN_MS)]);
  if (opened) return show(opened, 2200);
  throw new Error('camera_unavailable');
}

function captureStillNow(): string {
  const video = captureVideo();
  return video.videoWidth && video.videoHeight ? validImage(frameAsJpeg(video, STILL_QUALITY)) : '';
}

/** A still as soon as the camera delivers one worth having, or an empty text when the time is up. */
export async function captureStillWithWarmup(budgetMs = 3000): Promise<string> {
  const until = Date.now() + budgetMs;
  await ensureCameraReady().catch(() => {});
  while (Date.now() < until) {
    const still = captureStillNow();
    if (still) return still;
    await wait(STILL_POLL_MS);
  }
  return '';
}
