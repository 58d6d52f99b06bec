/*
 * Records evidence, a still and if possible a video, and hands it to one of two dialogues, for
 * hazards or for other views. Buttons, voice commands and the kt2 hooks all lead to
 * startBundleCapture, which also stops a capture that is recording. The shared activeCapture goes
 * from null to "starting" to a Recording; stopActiveCapture takes it out, finishes the video and
 * passes the bundle on. Beside the recording, speech recognition listens for a stop word.
 */
import { toDataUrl } from '../browser/data-url.ts';
import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';
import { whenReady } from '../browser/ready.ts';
import { canListen, listen } from '../browser/recognition.ts';
import { captureStillWithWarmup, ensureCameraReady, wait } from './capture-camera.ts';
import { type CaptureBundle, type CaptureKind, isUsable, validImage, validVideo } from './evidence.ts';
import { showBubble, tell } from './page-voice.ts';
import { askCameraIntent, askHazardDetail } from './report-dialogues.ts';
import './capture.css';

const CHUNK_MS = 500;
const DRAIN_MS = 750;
/**
 * A smaller video is dropped: 19,999 bytes give an empty string, 20,000 go on to validVideo.
 */
const LEAST_BYTES = 20_000;
const STOP_WORDS = /\b(?:stop|end recording|finish recording|done recording)\b/;

interface Recording {
  kind: CaptureKind;
  still: string;
  recorder: MediaRecorder | null;
  /**
   * The recorder's listener goes on filling this same array until the last chunk has come, so a
   * copy made earlier would lack the end.
   */
  chunks: Blob[];
  startedAt: number;
}

/** "starting" while camera and still are being prepared, which takes some seconds. */
let activeCapture: Recording | 'starting' | null = null;
let stopListening: (() => void) | null = null;

const shownSurface = () => (document.body.classList.contains('kt-surface-eye') ? 'eye' : 'map');

/** Starts a capture, or stops the one that records. */
async function startBundleCapture(wanted: CaptureKind): Promise<void> {
  const kind = wanted === 'hazard' ? 'hazard' : 'camera';
  // A second tap during the warm-up neither stops nor restarts anything.
  if (activeCapture === 'starting') return;
  try {
    window.KTApplySurfaceBlendV14?.(shownSurface(), 'capture-preserve-surface');
  } catch {
    // What the driver sees stays as it is anyway.
  }
  if (activeCapture) {
    await stopActiveCapture();
    return;
  }
  // Set before the first await, so that a call made while the camera warms up already meets it.
  activeCapture = 'starting';
  try {
    const stream = await ensureCameraReady();
    const still = await bestStill(kind);
    // The still is taken before the recorder starts, and startedAt is read last, so it marks the
    // start of the video and not the tap.
    activeCapture = { kind, still, ...record(stream), startedAt: Date.now() };
  } catch (error) {
    activeCapture = null;
    showBubble('Camera is warming up. Try once more.', 3000);
    console.warn('[KT Bundle Capture] camera start failed', error);
    return;
  }
  showRecording(kind);
  listenForStop();
  const what = kind === 'hazard' ? 'Recording hazard.' : 'Recording.';
  tell(`${what} Say stop or tap stop when you are done.`);
  showBubble(`${what} Say stop or tap Stop.`, 4500);
}

/**
 * Makes up to three attempts: the page's own still service if there is one, then the camera with
 * 1800, then with 2800. The last result is returned as it is, so it may be empty;
 * stopActiveCapture then tries once more.
 */
async function bestStill(kind: CaptureKind): Promise<string> {
  const photo = await window.KTBestEvidenceStillV81A?.capture(`${kind}-evidence`);
  return (photo?.ok && validImage(photo.dataUrl)) || (await captureStillWithWarmup(1800)) || captureStillWithWarmup(2800);
}

/** A phone that can't record video still has its photo. */
function record(stream: MediaStream): Pick<Recording, 'recorder' | 'chunks'> {
  const chunks: Blob[] = [];
  try {
    const mimeType = ['video/webm;codecs=vp8', 'video/webm'].find((type) => MediaRecorder.isTypeSupported(type));
    // When neither type is supported, the options stay empty and the browser picks the format.
    const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {});
    recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size > 0) chunks.push(data);
    });
    // With a time slice the data arrives in pieces about every 500 ms instead of in one at the
    // end.
    recorder.start(CHUNK_MS);
    return { recorder, chunks };
  } catch (error) {
    console.warn('[KT Bundle Capture] video recorder failed; still image only', error);
    return { recorder: null, chunks };
  }
}

function showRecording(kind: CaptureKind): void {
  // Two elements with this id would leave a dead HUD on the page, since removal takes away one.
  byId('ktBundleRecHUD')?.remove();
  const hud = document.createElement('div');
  hud.id = 'ktBundleRecHUD';
  const stop = document.createElement('button');
  stop.id = 'ktBundleStopBtn';
  stop.textContent = 'Stop';
  stop.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    void stopActiveCapture();
  });
  hud.append(kind === 'hazard' ? 'Recording hazard' : 'Recording', stop);
  document.body.append(hud);
}

/**
 * Keeps listening for as long as the recording lasts, by calling itself again after each end of
 * the recogniser. One left from before is stopped first.
 */
function listenForStop(): void {
  stopListening?.();
  stopListening = null;
  if (!canListen()) return;
  try {
    stopListening = listen({
      onWords: (words) => {
        if (STOP_WORDS.test(words.toLowerCase())) void stopActiveCapture();
      },
      // Engines give up after some silence; a recording may take longer.
      onEnd: () => setTimeout(() => activeCapture && activeCapture !== 'starting' && listenForStop(), 250),
    });
  } catch {
    // The Stop button is there.
  }
}

async function stopActiveCapture(): Promise<void> {
  const recording = activeCapture;
  if (!recording || recording === 'starting') return;
  // Cleared before anything is awaited: the button, the recogniser and a voice command may report
  // the same stop, and the later ones then find nothing to do. It also has to precede
  // stopListening, because the recogniser's onEnd starts a new one as long as a recording is
  // active.
  activeCapture = null;
  byId('ktBundleRecHUD')?.remove();
  stopListening?.();
  stopListening = null;

  const bundle: CaptureBundle = {
    image: recording.still,
    video: await finishVideo(recording),
    kind: recording.kind,
    startedAt: recording.startedAt,
    stoppedAt: Date.now(),
  };
  // An unusable bundle gets one more still before it is given up.
  if (!isUsable(bundle)) bundle.image = await captureStillWithWarmup(2500);
  // Comes after the extra still, which may need the camera. In Eye the camera is left running even
  // when the battery is low.
  if (kt2().powerMode?.lowBattery && shownSurface() === 'map') {
    window.KTCameraBrokerV20?.stop('bundle-capture-finished-low-power-v21');
  }
  if (!isUsable(bundle)) {
    showBubble('Camera evidence was not ready. Try again.', 4000);
    return;
  }
  if (bundle.kind === 'hazard') askHazardDetail(bundle);
  else askCameraIntent(bundle);
}

/**
 * Gives the video as a data URL, or an empty string when there is no recorder, too little data or
 * a failed conversion.
 */
async function finishVideo({ recorder, chunks }: Recording): Promise<string> {
  if (!recorder) return '';
  if (recorder.state !== 'inactive') {
    // stop() delivers the remaining data in a later event, hence the wait; a Blob built at once
    // would miss the last piece.
    recorder.stop();
    await wait(DRAIN_MS);
  }
  // "video/webm;codecs=vp8" becomes "video/webm"; an empty type falls back to the same.
  const type = recorder.mimeType.split(';')[0] || 'video/webm';
  const video = new Blob(chunks, { type });
  return video.size >= LEAST_BYTES ? validVideo(await toDataUrl(video).catch(() => '')) : '';
}

/**
 * The first match wins, so the hazard phrases must stay on top: "take a picture of this hazard"
 * also contains "take a picture" and would otherwise start a camera capture.
 */
const COMMANDS: Array<[RegExp, CaptureKind]> = [
  [/\b(?:record|take a picture of|capture|report) this hazard\b/, 'hazard'],
  [/\b(?:record this view|record this|take a picture|take a photo|capture this view|capture this)\b/, 'camera'],
];

function onVoiceCommand(event: Event): void {
  const words = String((event as CustomEvent<{ text?: string }>).detail?.text ?? '').toLowerCase().trim();
  // Stop words count only while something records. Otherwise the words are compared with the
  // commands, and an event that fits none is left untouched for other listeners.
  if (activeCapture && activeCapture !== 'starting' && STOP_WORDS.test(words)) {
    event.preventDefault();
    void stopActiveCapture();
    return;
  }
  const command = COMMANDS.find(([phrases]) => phrases.test(words));
  if (!command) return;
  event.preventDefault();
  void startBundleCapture(command[1]);
}

/** Photo and video for reports and posts, started by two buttons, by voice or by other modules. */
export function installCapture(): void {
  document.addEventListener('kt:voice-command', onVoiceCommand);
  whenReady(() => {
    kt2().hazardOpen = () => void startBundleCapture('hazard');
    kt2().cameraOpen = () => void startBundleCapture('camera');
    for (const [id, kind] of [
      ['ktHazardBtn', 'hazard'],
      ['ktCameraBtn', 'camera'],
    ] as const) {
      // Listening in the capture phase and stopping the event there keeps later click handlers, on
      // the button or above it, from acting on the same tap.
      byId(id)?.addEventListener(
        'click',
        (event) => {
          event.preventDefault();
          event.stopImmediatePropagation();
          void startBundleCapture(kind);
        },
        true,
      );
    }
    console.log('[KT BUNDLE CAPTURE V4] hidden buffer capture loaded; map layer untouched');
  });
}
