/*
 * Runs a loop of single passes over the camera's video: wait, check whether looking is allowed,
 * load the model if need be, detect, publish, draw, and set the next timer. All state lives in the
 * module, so there is one loop and one pass at a time. A pass's results go to the scene memory,
 * the shared fields, an event and a hook. Starting with a video comes first, since without one
 * nothing is watched and no pass runs.
 */
import { announce } from '../../browser/events.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { markPage } from '../../browser/page/page-marks.ts';
import type { VisionDetection } from '../../lib/vision-detection.ts';
import { clearBoxes, drawBoxes, ensureCanvas } from './boxes.ts';
import { type DetectObjects, loadModel } from './model.ts';
import { mayLook, nextDelay, type Watching } from './pace.ts';
import { rememberScene } from './scene-memory.ts';

/** The object detector that watches the rear camera's picture. */
export interface ObjectDetector {
  /** Watches this video from now on; a loop that runs already goes on with it. */
  start(video?: HTMLVideoElement | null): ObjectDetector;
  stop(): void;
  pause(): void;
  /** Goes on with the last video. */
  resume(): void;
  /** Looks at once, whatever the battery; done when what it saw has been published. */
  detectOnce(): Promise<void>;
  draw(): void;
  currentDetections(): VisionDetection[];
  getState(): DetectorState;
}

interface DetectorState {
  running: boolean;
  pendingDetect: boolean;
  detections: number;
  lastDetectionAt: number;
  smoothV16: true;
}

const TAG = '[KT Smooth Vision V16]';
const KEPT = 8;
/**
 * Lower than the 0.55 from which boxes are drawn: a detection at 0.5 is published but not shown.
 */
const KEPT_FROM = 0.45;
const HOOKED = 3;
const PICTURE_WITHIN_MS = 3000;

let watched: HTMLVideoElement | null = null;
let running = false;
let timer: ReturnType<typeof setTimeout> | undefined;
let model: Promise<DetectObjects> | null = null;
/**
 * The pass under way, or null between passes.
 */
let pass: Promise<void> | null = null;
let isPredicting = false;
let detections: VisionDetection[] = [];
let lastDetectionAt = 0;

/**
 * Read afresh for every decision, as the power mode, page classes and route can change between
 * passes. Where no power status exists, the camera counts as allowed and the battery is not
 * spared.
 */
function watching(): Watching {
  const power = window.KTPowerModeV18?.getStatus() ?? kt2().powerMode;
  const { classList } = document.body;
  return {
    isHidden: document.hidden,
    isWanted: power?.userEyeOptIn === true || window.ktEyeAwarenessEnabled?.() === true,
    showsBoxes: classList.contains('kt-surface-eye') && classList.contains('kt-eye-boxes-visible'),
    sparesBattery: power?.lowBattery === true && !power.userEyeOptIn,
    isCameraAllowed: power?.cameraWarmAllowed !== false,
    followsRoute: kt2().ktRouteActive === true || classList.contains('ktRouteActive') || kt2().routeGet?.().active === true,
  };
}

/**
 * Before its first frame a video has no size, and the boxes' scaling divides by that size.
 */
const hasPicture = ({ readyState, videoWidth, videoHeight }: HTMLVideoElement) =>
  readyState >= HTMLMediaElement.HAVE_CURRENT_DATA && videoWidth > 0 && videoHeight > 0;

function draw(): void {
  if (watched && watching().showsBoxes && hasPicture(watched)) drawBoxes(detections, watched);
  else clearBoxes();
}

function schedule(): void {
  // Clearing first keeps it to one timer, however many callers schedule.
  clearTimeout(timer);
  if (running) timer = setTimeout(() => void look(), nextDelay(watching()));
}

/** One pass, after which the next is set. Whoever asks while one runs gets that one. */
function look(isAsked = false): Promise<void> {
  if (!running) {
    clearBoxes();
    return Promise.resolve();
  }
  pass ??= lookOnce(isAsked).finally(() => {
    // Cleared before scheduling, so that the next call begins a new pass instead of getting the
    // finished one. This also happens after a pass that failed or declined to look, which keeps
    // the loop alive.
    pass = null;
    schedule();
  });
  return pass;
}

async function lookOnce(isAsked: boolean): Promise<void> {
  // Only a requested pass waits for the camera; a timed one without a picture just ends and leaves
  // it to the next.
  if (isAsked) await firstPicture();
  if (!watched || !hasPicture(watched)) return;
  if (!isAsked && !mayLook(watching())) {
    clearBoxes();
    return;
  }
  const detect = await ensureModel();
  // Loading the model may have taken a while, and the video can have lost its picture meanwhile.
  if (!detect || !hasPicture(watched)) return;
  isPredicting = true;
  try {
    const found = await detect(watched);
    // Set before publishing, which passes this time on to the scene memory and the shared fields.
    lastDetectionAt = Date.now();
    publish(found);
    draw();
  } catch (error) {
    console.warn(`${TAG} pass failed`, error);
  } finally {
    isPredicting = false;
  }
}

/** A camera that has just been opened takes a moment. */
async function firstPicture(): Promise<void> {
  const video = watched;
  if (!video || hasPicture(video)) return;
  await new Promise((resolve) => {
    video.addEventListener('loadeddata', resolve, { once: true });
    // The wait ends here even if the video never loads; the caller then checks the picture again.
    setTimeout(resolve, PICTURE_WITHIN_MS);
  });
}

/** A load that failed is forgotten, so that the next pass tries again. */
async function ensureModel(): Promise<DetectObjects | null> {
  // Taken before the load is begun, so that the log line appears once for each load and not on
  // every pass.
  const isFirst = !model;
  model ??= loadModel();
  try {
    const detect = await model;
    if (isFirst) console.log(`${TAG} model loaded`);
    return detect;
  } catch (error) {
    console.warn(`${TAG} no model`, error);
    model = null;
    return null;
  }
}

/** No listener's fault keeps the others from hearing of it. */
function guarded(work: () => void): void {
  try {
    work();
  } catch (error) {
    console.warn(TAG, error);
  }
}

function publish(found: VisionDetection[]): void {
  // Weak detections are dropped before the cut to eight, so they take no places. A pass that found
  // nothing still publishes its empty list, which clears the former one.
  detections = found
    .filter(({ score }) => (score || 0) >= KEPT_FROM)
    .slice(0, KEPT)
    .map(({ class: name, score, bbox }) => ({ class: name, score, bbox }));
  // Memory and shared fields are filled before the event goes out, so its listeners find this pass
  // there and not the one before.
  rememberScene(detections, lastDetectionAt);
  provide({ lastVisionDetections: detections, lastVisionAt: lastDetectionAt });
  guarded(() => announce('kt:vision:detections', { detections, source: 'smooth_vision_v16', ts: Date.now() }));
  for (const { class: name, score, bbox } of detections.slice(0, HOOKED)) {
    guarded(() => kt2().eyeVisionHook?.(name, score, { bbox, model: 'coco-ssd', smoothV16: true }));
  }
}

function stop(): void {
  // A pass already under way runs to its end, but schedule then sets no further timer.
  running = false;
  clearTimeout(timer);
  clearBoxes();
}

const detector: ObjectDetector = {
  start(video) {
    // Without a video nothing changes, which also makes resuming harmless before the first start.
    if (!video) return detector;
    ensureCanvas();
    watched = video;
    if (running) {
      draw();
      return detector;
    }
    running = true;
    schedule();
    return detector;
  },
  stop,
  pause: stop,
  resume: () => void detector.start(watched),
  detectOnce: () => look(true),
  draw,
  // A copy of the list, so that callers who sort or cut it don't change what is drawn; the entries
  // themselves are shared.
  currentDetections: () => [...detections],
  getState: () => ({ running, pendingDetect: isPredicting, detections: detections.length, lastDetectionAt, smoothV16: true }),
};

/** Offers the detector to the camera's owner. Nothing of the model is loaded before a pass needs it. */
export function installDetector(): void {
  markPage('KT_SMOOTH_VISION_AUTHORITY_V16', 'KT_SMOOTH_VISION_COOLDOWN_V19');
  window.KTVisionController = window.KTVision = detector;
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) clearBoxes();
    // The waiting timer was set for the former visibility, so the delay is worked out again.
    schedule();
  });
  window.addEventListener('kt:surface-changed', draw);
}
