/*
 * Keeps the camera picture running and draws the arrow over it while the eye view is shown.
 * Setting up sizes the overlay, starts drawing if the view calls for it and then wakes the camera
 * through the shared manager. Drawing is a loop that asks for its own next frame and ends itself
 * when the view changes; a later change back starts it again. Camera failures are noted and not
 * thrown, so callers needn't catch them.
 */
import { isLive } from '../../browser/media/camera.ts';
import { byId } from '../../browser/dom.ts';
import { isEyeView, onView } from '../eye/views.ts';
import { note } from '../state/diagnostics.ts';
import { own } from '../state/drive.ts';
import { attach, cameraPicture } from './manager.ts';

const rear = { facingMode: { ideal: 'environment' } };
/** From the best picture down to any. */
const CHAIN: MediaStreamConstraints[] = [
  { video: { ...rear, width: { ideal: 1920 }, height: { ideal: 1080 }, frameRate: { ideal: 30 } }, audio: false },
  { video: { ...rear, width: { ideal: 1280 }, height: { ideal: 720 } }, audio: false },
  { video: { facingMode: 'environment' }, audio: false },
  { video: true, audio: false },
];

const say = (message: string, data?: object) => note('AR', message, data);
const overlay = () => byId<HTMLCanvasElement>('arCanvas');

let isDrawing = false;
let isArrowAsked = false;

/** The road as the camera sees it, with the arrow over it. */
export const roadView = {
  async init(): Promise<void> {
    roadView.size();
    window.addEventListener('resize', roadView.size);
    // Whoever drives by the map needs neither the arrow nor what draws it.
    onView((view) => view === 'eye' && void beginDrawing());
    if (isEyeView()) void beginDrawing();
    await roadView.wakeCamera();
  },
  // The canvas gets one pixel for each pixel of the screen: 400 by 800 at a ratio of 3 becomes
  // 1200 by 2400. Setting the size also wipes it.
  size(): void {
    const canvas = overlay()!;
    canvas.width = innerWidth * devicePixelRatio;
    canvas.height = innerHeight * devicePixelRatio;
  },
  async wakeCamera(): Promise<void> {
    try {
      const video = cameraPicture()!;
      // Looks at the picture itself, so a stream that the governor put there counts as live too.
      if (isLive(video.srcObject)) {
        await video.play().catch(() => {});
        say('Camera already live');
        return;
      }
      const stream = await window.KTCameraManager?.acquire(CHAIN, 'ar_wake');
      if (!stream) throw new Error('camera_unavailable');
      // The manager has already attached this stream, so here it is merely played once more.
      await attach(video, stream).catch((error: unknown) => say('Camera play retry needed', { error: String(error) }));
      say('Camera live');
    } catch (error) {
      say('Camera failed', { error: String(error) });
    }
  },
  async resumeCamera(): Promise<void> {
    try {
      const video = cameraPicture()!;
      if (isLive(video.srcObject)) {
        await video.play().catch(() => {});
        say('Camera resumed from existing stream');
        return;
      }
      say('Camera stream missing/stale; rewaking');
      await roadView.wakeCamera();
    } catch (error) {
      say('Camera resume failed', { error: String(error) });
    }
  },
  draw(): void {
    isDrawing = isEyeView();
    if (!isDrawing) {
      // Nobody keeps it up to date until the road is looked at again.
      own('stableHeading').stableHeading = null;
      return;
    }
    const arrow = window.KT3DRenderer;
    const canvas = overlay();
    // Until the renderer is ready the overlay is wiped each frame, so nothing old stays over the
    // road.
    if (arrow?.ready) arrow.frame();
    else canvas?.getContext('2d')?.clearRect(0, 0, canvas.width, canvas.height);
    requestAnimationFrame(roadView.draw);
  },
};

async function beginDrawing(): Promise<void> {
  if (!isArrowAsked) {
    // Set before waiting, so a second call during the wait doesn't ask for the renderer again.
    isArrowAsked = true;
    await window.KT3DRenderer?.init();
  }
  // A loop may have started during the wait; a second one would draw each frame twice.
  if (!isDrawing) roadView.draw();
}

export function installRoadView(): void {
  window.KTAR = roadView;
}
