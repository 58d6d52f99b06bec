/*
 * Takes a picture of the road at intervals, measures its light and has the backend describe what
 * it shows. Each tick first looks for a reason to skip; otherwise it draws a reduced frame, passes
 * the light to the camera governor and sends the frame with position and route. A usable answer is
 * stored in the shared vision state and then fused with the fix. The busy flag keeps ticks from
 * overlapping.
 */
import { isLive } from '../../browser/media/camera.ts';
import { askJson } from '../../browser/requests.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import type { SceneContext } from '../state/scene.ts';
import type { Light } from './governor.ts';
import { cameraPicture } from './manager.ts';
import { fuseScene } from './scene-fusion.ts';

const EVERY_MS = 5500;
const FIRST_MS = 2200;
/**
 * Longer than the interval between ticks, so a slow answer makes some of them skip. If one asked
 * at 5.5 s takes 12 s, those at 11 and 16.5 s are skipped and the next asks at 22 s.
 */
const ANSWERED_MS = 14_000;
const WIDEST_PX = 480;
const PATCH_PX = 96;
const QUALITY = 0.62;
const GLARE = 235;
const LOW_LIGHT = 38;

const { vision } = own('vision');
const say = (message: string, data?: object) => note('VISION', message, data);

/** The light in a patch of pixels, as an eye weighs their colours. */
export function lightOf(pixels: ArrayLike<number>): Required<Light> & { lowLight: boolean } {
  // Each pixel takes four values: red, green, blue and an opacity that isn't weighed.
  const count = pixels.length / 4;
  let sum = 0;
  let glaring = 0;
  for (let i = 0; i < pixels.length; i += 4) {
    // The weights add up to 1, so the result stays between 0 and 255 like the colours.
    const luma = 0.2126 * pixels[i]! + 0.7152 * pixels[i + 1]! + 0.0722 * pixels[i + 2]!;
    sum += luma;
    if (luma > GLARE) glaring += 1;
  }
  const avgLuma = sum / count;
  return { avgLuma, glareRatio: glaring / count, lowLight: avgLuma < LOW_LIGHT };
}

function measure(canvas: HTMLCanvasElement, context: CanvasRenderingContext2D): ReturnType<typeof lightOf> {
  try {
    const [width, height] = [Math.min(PATCH_PX, canvas.width), Math.min(PATCH_PX, canvas.height)];
    // The patch sits in the middle: in a canvas 480 wide it starts at (480 - 96) / 2 = 192.
    const light = lightOf(context.getImageData((canvas.width - width) >> 1, (canvas.height - height) >> 1, width, height).data);
    // Not waited for. The frame is already drawn, so a switch of camera can't disturb the picture
    // being sent.
    void window.KTCameraGovernor?.autoEvaluate(light);
    return light;
  } catch (error) {
    say('Low-light sample failed', { error: String(error) });
    return { avgLuma: null, glareRatio: 0, lowLight: false };
  }
}

/** Why there is nothing to look at just now. */
function obstacle(video: HTMLVideoElement | null): [message: string, data?: object] | null {
  // Comes before any drawing, so without the driver's yes no frame is taken, measured or sent.
  if (!vision.enabled) return ['Skipped: vision disabled'];
  if (vision.busy) return ['Skipped: vision busy'];
  if (!drive.arActive) return ['Skipped: AR not active'];
  if (!video) return ['Skipped: camera element missing'];
  const { videoWidth, videoHeight, readyState, srcObject } = video;
  // A camera that was taken away leaves its last picture behind.
  return isLive(srcObject) && videoWidth && videoHeight ? null : ['Skipped: camera has no frame yet', { videoWidth, videoHeight, readyState }];
}

interface SceneReply {
  ok?: boolean;
  context?: SceneContext;
  error?: string;
  detail?: string;
}

async function askAbout(video: HTMLVideoElement): Promise<void> {
  // A frame of 1920 by 1080 is scaled by 0.25 to 480 by 270; a narrower one than 480 is never
  // enlarged.
  const scale = Math.min(1, WIDEST_PX / video.videoWidth);
  const canvas = Object.assign(document.createElement('canvas'), {
    width: Math.round(video.videoWidth * scale),
    height: Math.round(video.videoHeight * scale),
  });
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.drawImage(video, 0, 0, canvas.width, canvas.height);
  const light = measure(canvas, context);
  const imageBase64 = canvas.toDataURL('image/jpeg', QUALITY);
  const { gps, route, navigating } = drive;
  const { width, height } = canvas;
  const cameraMode = window.KTCameraGovernor?.mode ?? 'unknown';
  say('Sending frame to OpenAI', { width, height, bytes: imageBase64.length, ...light, cameraMode, hasRoute: Boolean(route), navigating });

  // Stays 0 if no status is ever reported, which the note below then counts as no success.
  let status = 0;
  const reply = await askJson<SceneReply>('/api/kt-eye-context-direct', {
    body: {
      imageBase64,
      gps,
      route: route ? { dest: route.dest, summary: route.summary, hasRoute: true } : { hasRoute: false },
      speedMph: gps.speedMph,
      headingDeg: gps.heading,
    },
    timeoutMs: ANSWERED_MS,
    onStatus: (told) => (status = told),
  });
  say('Context route response', { success: status >= 200 && status < 300, ok: reply.ok, error: reply.error, detail: reply.detail });
  if (reply.ok && reply.context) {
    // Must be stored before fusing, which reads the scene from the shared state and not from an
    // argument.
    Object.assign(vision, { last: reply.context, lastAt: Date.now() });
    fuseScene();
    say('Context received', reply.context);
  } else {
    say('Context response failed', reply);
  }
}

async function tick(): Promise<void> {
  const video = cameraPicture();
  const reason = obstacle(video);
  if (reason) {
    say(...reason);
    // A dead camera is woken here for a later tick, but not while vision is turned off.
    if (vision.enabled && !isLive(video?.srcObject)) void window.KTAR?.resumeCamera();
    return;
  }
  // Set before the first wait, so no other tick can slip in between the check and the flag.
  vision.busy = true;
  try {
    await askAbout(video!);
  } catch (error) {
    const { name, message } = error as Error;
    say('Vision tick failed', { error: message, name });
  } finally {
    // Cleared after failures too; otherwise one lost request would make all later ticks skip.
    vision.busy = false;
    say('Vision tick finished');
  }
}

let timer: ReturnType<typeof setInterval> | undefined;

/** Has the backend read a picture of the road every few seconds. */
export function startVision(): void {
  // A second call would leave two intervals running.
  if (timer) return;
  timer = setInterval(tick, EVERY_MS);
  setTimeout(tick, FIRST_MS);
  say('Vision awareness started');
}
