import { toDataUrl } from '../../browser/media/data-url.ts';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { markPage } from '../../browser/page/page-marks.ts';
import { showBubble, tell } from '../../browser/voice/page-voice.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { canListen, isListening, listen, type Listener } from '../../browser/voice/recognition.ts';
import { notePlace, type ReportPlace } from '../../browser/records/seen-place.ts';
import { captureStillWithWarmup, ensureCameraReady, wait } from './capture-camera.ts';
import { type CaptureBundle, type CaptureKind, isUsable, mostVideoBytes, validImage, validVideo } from './evidence.ts';
import { askCameraIntent, askHazardDetail } from './report-dialogues.ts';
import { coverFromSecondTap } from './second-tap.ts';
import './capture.css';

const CHUNK_MS = 500;
const DRAIN_MS = 750;
const LEAST_BYTES = 20_000;
/** Some cameras never hand over their photo. */
const PHOTO_WITHIN_MS = 3000;
/** Engines give up after some silence; a recording may take longer. */
const LISTEN_AGAIN_MS = 250;
const LISTEN_AFTER_FAILURE_MS = 2000;
/** All talk in the car is heard meanwhile, and what was deleted is gone: "never mind" is said to anybody. */
const DROP_WORDS = /^\W*(?:no\W+)*(?:cancel|delete)(?: (?:it|that|this|(?:the )?recording))?\W*$/;
const STOP_WORDS = /\b(?:stop|end recording|finish recording|done recording)\b/;

interface Recording {
  kind: CaptureKind;
  still: string;
  recorder: MediaRecorder | null;
  chunks: Blob[];
  startedAt: number;
  place: () => ReportPlace;
}

let activeCapture: Recording | null = null;
/** Camera and still are being prepared, or the recording put together: a tap in these seconds is a second tap. */
let isBusy = false;
let stopListener: Listener | null = null;

const shownSurface = () => (document.body.classList.contains('kt-surface-eye') ? 'eye' : 'map');

/** Starts a capture, or stops the one that records. */
async function startBundleCapture(wanted: CaptureKind): Promise<void> {
  const kind = wanted === 'hazard' ? 'hazard' : 'camera';
  if (isBusy) return;
  try {
    window.KTApplySurfaceBlendV14?.(shownSurface(), 'capture-preserve-surface');
  } catch {
    // What the driver sees stays as it is anyway.
  }
  if (activeCapture) {
    await stopActiveCapture();
    return;
  }
  isBusy = true;
  // The camera takes its time, and the driver goes on.
  const place = notePlace();
  try {
    const stream = await ensureCameraReady();
    const still = await bestStill(kind);
    activeCapture = { kind, still, ...record(stream, mostVideoBytes(still)), startedAt: Date.now(), place };
  } catch (error) {
    showBubble('Camera is warming up. Try once more.', 3000);
    console.warn('[KT Bundle Capture] camera start failed', error);
    closeCamera();
    return;
  } finally {
    isBusy = false;
  }
  showRecording(kind);
  listenForStop();
  const what = kind === 'hazard' ? 'Recording hazard.' : 'Recording.';
  tell(`${what} Say stop or tap stop when you are done.`);
  showBubble(`${what} Say stop or tap Stop.`, 4500);
}

async function bestStill(kind: CaptureKind): Promise<string> {
  const taking = window.KTBestEvidenceStillV81A?.capture(`${kind}-evidence`);
  const photo = await Promise.race([taking, wait(PHOTO_WITHIN_MS)]);
  return (photo?.ok && validImage(photo.dataUrl)) || (await captureStillWithWarmup(1800)) || captureStillWithWarmup(2800);
}

/** A phone that can't record video still has its photo. */
function record(stream: MediaStream, mostBytes: number): Pick<Recording, 'recorder' | 'chunks'> {
  const chunks: Blob[] = [];
  let bytes = 0;
  try {
    const mimeType = ['video/webm;codecs=vp8', 'video/webm'].find((type) => MediaRecorder.isTypeSupported(type));
    const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {});
    recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size > 0) chunks.push(data);
      bytes += data.size;
      // A longer one could never be sent.
      if (bytes + data.size > mostBytes && activeCapture?.recorder === recorder) void stopActiveCapture();
    });
    // Without a camera there is nothing more to record, and what there is is worth asking about.
    recorder.addEventListener('stop', () => activeCapture?.recorder === recorder && void stopActiveCapture());
    recorder.start(CHUNK_MS);
    return { recorder, chunks };
  } catch (error) {
    console.warn('[KT Bundle Capture] video recorder failed; still image only', error);
    return { recorder: null, chunks };
  }
}

function showRecording(kind: CaptureKind): void {
  byId('ktBundleRecHUD')?.remove();
  const hud = document.createElement('div');
  hud.id = 'ktBundleRecHUD';
  const stop = document.createElement('button');
  stop.id = 'ktBundleStopBtn';
  stop.textContent = 'Stop';
  stop.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    coverFromSecondTap();
    void stopActiveCapture();
  });
  hud.append(kind === 'hazard' ? 'Recording hazard' : 'Recording', stop);
  byId('ktKorvelBubble')?.before(hud);
}

function listenForStop(): void {
  stopListener?.stop();
  stopListener = null;
  if (!canListen()) return;
  if (isListening()) {
    // The driver talks to the Eye, which hands a "stop" on.
    setTimeout(() => activeCapture && listenForStop(), LISTEN_AFTER_FAILURE_MS);
    return;
  }
  try {
    stopListener = listen({
      onWords: (words) => {
        endRecording(words.toLowerCase());
      },
      onEnd: (error) => {
        // Trying again would only ask the driver for the microphone again.
        if (error === 'not-allowed' || error === 'service-not-allowed') return;
        const isQuiet = !error || error === 'no-speech';
        setTimeout(() => activeCapture && listenForStop(), isQuiet ? LISTEN_AGAIN_MS : LISTEN_AFTER_FAILURE_MS);
      },
    });
  } catch {
    // The Stop button is there.
  }
}

function endRecording(words: string): void {
  if (DROP_WORDS.test(words)) dropActiveCapture();
  else if (STOP_WORDS.test(words)) void stopActiveCapture();
}

function takeActiveCapture(): Recording | null {
  const recording = activeCapture;
  activeCapture = null;
  byId('ktBundleRecHUD')?.remove();
  stopListener?.stop();
  stopListener = null;
  return recording;
}

/** The driver wants none of it, and no question about it either. */
function dropActiveCapture(): void {
  const recording = takeActiveCapture();
  if (recording?.recorder?.state === 'recording') recording.recorder.stop();
  closeCamera();
  tell('Deleted.');
  showBubble('Deleted.', 2200);
}

async function stopActiveCapture(): Promise<void> {
  const recording = takeActiveCapture();
  if (!recording) return;

  isBusy = true;
  const bundle = await bundleOf(recording).finally(() => {
    isBusy = false;
  });
  if (!isUsable(bundle)) {
    showBubble('Camera evidence was not ready. Try again.', 4000);
    return;
  }
  if (bundle.kind === 'hazard') askHazardDetail(bundle);
  else askCameraIntent(bundle);
}

async function bundleOf(recording: Recording): Promise<CaptureBundle> {
  const bundle: CaptureBundle = {
    image: recording.still,
    video: await finishVideo(recording),
    kind: recording.kind,
    startedAt: recording.startedAt,
    place: recording.place,
    stoppedAt: Date.now(),
  };
  if (!isUsable(bundle)) bundle.image = await captureStillWithWarmup(2500);
  closeCamera();
  return bundle;
}

/** On the map the camera stays open only for an Eye that may watch. */
function closeCamera(): void {
  if (shownSurface() === 'eye') return;
  const { lowBattery } = kt2().powerMode ?? {};
  const isWanted = window.ktEyeAwarenessEnabled?.() || window.KTPowerModeV18?.state.userEyeOptIn;
  if (lowBattery) window.KTCameraBrokerV20?.stop('bundle-capture-finished-low-power-v21');
  else if (!isWanted) window.KTCameraBrokerV20?.stop('bundle-capture-finished');
}

async function finishVideo({ recorder, chunks }: Recording): Promise<string> {
  if (!recorder) return '';
  if (recorder.state !== 'inactive') {
    recorder.stop();
    await wait(DRAIN_MS);
  }
  const type = recorder.mimeType.split(';')[0] || 'video/webm';
  const video = new Blob(chunks, { type });
  return video.size >= LEAST_BYTES ? validVideo(await toDataUrl(video).catch(() => '')) : '';
}

const COMMANDS: Array<[RegExp, CaptureKind]> = [
  [/\b(?:record|take a picture of|capture|report) this hazard\b/, 'hazard'],
  [/\b(?:record this view|record this|take a picture|take a photo|capture this view|capture this)\b/, 'camera'],
];

function onVoiceCommand(event: Event): void {
  const words = String((event as CustomEvent<{ text?: string }>).detail?.text ?? '').toLowerCase().trim();
  if (activeCapture && (STOP_WORDS.test(words) || DROP_WORDS.test(words))) {
    event.preventDefault();
    endRecording(words);
    return;
  }
  const command = COMMANDS.find(([phrases]) => phrases.test(words));
  if (!command) return;
  event.preventDefault();
  void startBundleCapture(command[1]);
}

/** Photo and video for reports and posts, started by two buttons, by voice or by other modules. */
export function installCapture(): void {
  markPage('KT_CAPTURE_BUNDLE_FLOW_V4');
  document.addEventListener('kt:voice-command', onVoiceCommand);
  whenReady(() => {
    kt2().hazardOpen = () => void startBundleCapture('hazard');
    kt2().cameraOpen = () => void startBundleCapture('camera');
    for (const [id, kind] of [
      ['ktHazardBtn', 'hazard'],
      ['ktCameraBtn', 'camera'],
    ] as const) {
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
