import { outside } from '../../browser/page/addresses.ts';
import { toDataUrl } from '../../browser/media/data-url.ts';
import { askAsDriver } from '../../browser/driver-requests.ts';
import { byId } from '../../browser/dom.ts';
import { announce } from '../../browser/events.ts';
import { holdByPage, isHeldByPage } from '../../browser/page/held-by-page.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { safetyRecordings } from '../../browser/records/safety-recordings.ts';
import { emergencyContacts, emergencyEntries } from '../../browser/phone-contacts.ts';
import { say } from '../../browser/voice/page-voice.ts';
import { canListen, isListening, listen, type Listener } from '../../browser/voice/recognition.ts';
import { isSpeaking, keepQuiet, onLineEnd } from '../../browser/voice/speech.ts';
import { deviceStore } from '../../browser/storage.ts';
import { latestPlace } from '../../browser/weak-signal.ts';
import { NAME_KEY } from '../../lib/driver-profile.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { isBeingStopped, needsMoreHelp } from '../../lib/speech/traffic-stop.ts';
import { callsEye } from '../../lib/speech/wake-words.ts';
import { recordSafely, type SafetyRecorder } from './safety-recorder.ts';
import { clearSafetyView, clearViewOfRoad, refreshSafetyPreview, showSafetyBar, showSafetyPreview } from './safety-view.ts';

const POSITION_EVERY_MS = 10_000;
const REPORT_PIECES_EVERY_MS = 8000;
const LISTEN_AGAIN_MS = 400;
const LOOK_MS = 500;
const DRIVING_MPH = 5;
/** Phones without a voice never end a line. */
const ANNOUNCED_WITHIN_MS = 12_000;
/** Since when a stop is on; what a page finds here that has just opened was cut off with the page before. */
const STOP_KEY = 'kt_traffic_stop';
const RECORDING = 'Safety mode active. I am recording. Stay calm.';
const NO_ANSWER_MS = 20_000;
/** Stands for a piece; the recording itself stays on the phone. */
const REFERENCE_LETTERS = 100;

const COERCION_PHRASES = [
  'turn that off',
  'stop recording',
  'delete that',
  'erase that',
  'shut that off',
  'give me your phone',
  'unlock your phone',
  'hand over your phone',
  'put that down',
  'turn off the camera',
  'stop filming',
  'stop the recording',
];

/** Nothing but the rule itself knows who is being stopped. */
const TRIGGERS = [{ test: (heard: string) => isBeingStopped(readSentence(heard)) }];

export interface SafetySession {
  id: string;
  status: 'active';
  startedAt: string;
  events: [];
  /** Made on the phone; the backend knows nothing of it, or not yet. */
  local?: boolean;
}

interface Stop {
  session: SafetySession;
  letGo: () => void;
  /** Done when the backend and the contacts know of it, or can't be told. */
  opening: Promise<void>;
  recorder: SafetyRecorder;
  /** Null until the phone has answered. */
  isRecording: boolean | null;
  listener: Listener | null;
  timers: Array<ReturnType<typeof setInterval>>;
  /** Pieces of which the backend hasn't heard. */
  unreported: { bytes: number; first: Blob | null };
  /** The driver and the officer have been told. */
  isAnnounced: boolean;
  /** Ends the silence in which they talk. */
  endSilence: (() => void) | null;
}

let stop: Stop | null = null;

/** Also when the Eye is muted: whoever is recorded has to know. */
const speak = (line: string) => say(line, ['ktSpeakOnce', 'eyeSpeak', 'voiceSpeak'], { isUrgent: true });
/** Who was told and what was kept may matter later, so each is shown for long enough. */
const toast = (text: string) => kt2().hudShowToast?.(text, true);

function motion() {
  const { currentSpeedMph = 0, activeHeading = 0 } = kt2();
  const { lat, lng, accuracy } = latestPlace() ?? {};
  return { gps: { lat, lng, accuracy }, speed: currentSpeedMph, heading: activeHeading };
}

interface SafetyReply {
  ok?: boolean;
  session?: Partial<SafetySession>;
  /** Whom the service reached. */
  notified?: unknown;
}

/** Nothing here waits for the backend, and none of its failures stops a recording. */
const tell = (what: string, body: object): Promise<SafetyReply | null> =>
  askAsDriver<SafetyReply>(`safety/${what}`, { body, timeoutMs: NO_ANSWER_MS, turn: 'urgent', mustSucceed: true }).catch(() => null);

/** Says who was told, and who wasn't. */
async function notifyContacts(type: string, sessionId: string): Promise<void> {
  const names = emergencyContacts().map(({ name, phones }) => name || phones[0] || '');
  if (names.length === 0) return;
  console.log('[Safety] Notifying contacts:', names.length, type);
  const at = latestPlace();
  const mapLink = at?.lat ? `${outside.webMap}/?q=${at.lat},${at.lng}` : null;
  const reply = await tell('update', { sessionId, event: { type, contacts: names, gps: at ?? {}, mapLink } });
  const reached = Array.isArray(reply?.notified) ? reply.notified.map(String) : [];
  const missed = names.filter((name) => !reached.includes(name));
  const told = [reached.length > 0 && `Contacts notified: ${reached.join(', ')}.`, missed.length > 0 && `Not notified: ${missed.join(', ')}.`];
  toast(told.filter(Boolean).join(' '));
}

async function start(trigger = 'voice'): Promise<SafetySession | undefined> {
  if (stop) {
    console.log('[Safety] Session already active:', stop.session.id);
    return undefined;
  }
  const now = Date.now();
  deviceStore.writeJson(STOP_KEY, now);
  const letGo = holdByPage(STOP_KEY);
  const session: SafetySession = { id: `local_${now}`, status: 'active', startedAt: new Date(now).toISOString(), events: [], local: true };
  // Many phones open one camera at a time, so whoever has it gives it up first.
  announce('kt-traffic-stop', { isActive: true });
  showSafetyBar(() => void end());
  const recorder = recordSafely(now, {
    onStart(stream, hasPicture) {
      const isAgain = stop?.isRecording !== null;
      if (stop) stop.isRecording = true;
      if (isAgain) {
        refreshSafetyPreview(stream);
        return;
      }
      if (hasPicture) showSafetyPreview(stream, () => void end(), () => toast('Recording continues in background.'));
      else toast('Audio recording active — camera unavailable');
      speak(RECORDING);
    },
    onPiece: countPiece,
    onFailure() {
      // One word about it is enough, though every piece may fail.
      if (stop?.session !== session || stop.isRecording === false) return;
      stop.isRecording = false;
      toast('Recording unavailable — GPS and log active');
    },
  });
  stop = {
    session,
    letGo,
    recorder,
    isRecording: null,
    listener: null,
    timers: [
      setInterval(reportPosition, POSITION_EVERY_MS),
      setInterval(() => void reportPieces(), REPORT_PIECES_EVERY_MS),
      setInterval(mindSilence, LOOK_MS),
      setTimeout(() => noteAnnounced(session), ANNOUNCED_WITHIN_MS),
    ],
    unreported: { bytes: 0, first: null },
    isAnnounced: false,
    endSilence: null,
    opening: openSession(session, trigger),
  };
  hearEverything();
  await stop.opening;
  return session;
}

function noteAnnounced(session = stop?.session): void {
  if (stop && stop.session === session) stop.isAnnounced = true;
}

/** Nobody wants a phone that talks beside an officer. Turns are called again once the car drives on. */
function mindSilence(): void {
  if (!stop) return;
  const isStanding = (kt2().currentSpeedMph ?? 0) < DRIVING_MPH;
  clearViewOfRoad(!isStanding);
  if (isStanding && stop.isAnnounced && !isSpeaking()) stop.endSilence ??= keepQuiet();
  else if (!isStanding) {
    stop.endSilence?.();
    stop.endSilence = null;
  }
}

async function openSession(session: SafetySession, trigger: string): Promise<void> {
  const profileName = deviceStore.readText(NAME_KEY) ?? '';
  const reply = await tell('start', { trigger, ...motion(), profileName, contacts: emergencyEntries() });
  if (reply?.session?.id) {
    Object.assign(session, reply.session);
    delete session.local;
    console.log('[Safety] Session started:', session.id);
  } else {
    console.warn('[Safety] Backend unavailable — local session only');
  }
  await notifyContacts('traffic_stop_started', session.id);
}

function reportPosition(): void {
  if (stop) void tell('update', { sessionId: stop.session.id, ...motion() });
}

function countPiece(piece: Blob): void {
  if (!stop) return;
  stop.unreported.bytes += piece.size;
  stop.unreported.first ??= piece;
}

async function reportPieces(): Promise<void> {
  if (!stop || stop.session.local || !stop.unreported.first) return;
  const { session, unreported } = stop;
  stop.unreported = { bytes: 0, first: null };
  const reference = await toDataUrl(unreported.first!.slice(0, REFERENCE_LETTERS, unreported.first!.type)).catch(() => '');
  const event = { type: 'audio_chunk', size: unreported.bytes };
  void tell('update', { sessionId: session.id, audioChunk: reference.slice(0, REFERENCE_LETTERS), event });
}

const ENDS = /^(?:stop|end|finish|exit|turn off) (?:the |this )?(?:recording|filming|video|camera|session|safety mode|traffic stop)$/i;
const isToEnd = (words: string) => readSentence(words, true).clauses.some((clause) => clause.act === 'wants' && ENDS.test(clause.words));

/** What is said to an officer matters, and who calls the Eye is heard by it. By its name only the driver ends the recording. */
function takeWords(words: string): void {
  if (callsEye(words) && isToEnd(words)) return void end();
  // An SOS that counts down is called off by anybody's "cancel".
  const isForEye = callsEye(words) || (byId('kt-sos-cancel') !== null && kt2().isEyeCommand?.(words));
  if (!checkCoercion(words) && isForEye) kt2().eyeCommand?.(words);
}

/** Nobody says the wake word to an officer, so every utterance is listened to while the stop lasts. */
function hearEverything(): void {
  if (!stop || !canListen()) return;
  const current = stop;
  const again = () => {
    current.listener = null;
    setTimeout(() => stop === current && hearEverything(), LISTEN_AGAIN_MS);
  };
  // The Eye has asked something, and waits for the answer.
  if (isListening()) return again();
  try {
    current.listener = listen({ onWords: takeWords, onEnd: again });
  } catch {
    again();
  }
}

function checkCoercion(transcript?: string): boolean {
  const heard = (transcript ?? '').toLowerCase();
  const phrase = stop && COERCION_PHRASES.find((words) => heard.includes(words));
  if (!stop || !phrase) return false;
  const { session, isRecording } = stop;
  console.warn('[Safety] COERCION DETECTED:', phrase);
  void tell('coercion', { sessionId: session.id, phrase, gps: latestPlace() ?? {} });
  if (isRecording) toast('Evidence secured on this phone.');
  void notifyContacts('coercion_detected', session.id);
  document.body.classList.add('kt-discrete-mode');
  console.log('[Safety] Discrete mode — recording continues silently');
  return true;
}

const tellEnd = (isRecorded: boolean) => toast(isRecorded ? 'Safety session ended. Your recording is in Settings.' : 'Safety session ended.');

/** Silently: the officer may still stand there. */
async function tellLostStop(): Promise<void> {
  const startedAt = deviceStore.readJson<number>(STOP_KEY);
  // Another tab may be recording.
  if (startedAt === null || (await isHeldByPage(STOP_KEY))) return;
  deviceStore.remove(STOP_KEY);
  const recordings = await safetyRecordings().catch(() => []);
  tellEnd(recordings.some((recording) => recording.startedAt >= startedAt));
}

/** At once; the backend hears of it afterwards. */
async function end(reason = 'user_ended'): Promise<void> {
  if (!stop) return;
  const { session, letGo, opening, recorder, isRecording, listener, timers, endSilence } = stop;
  stop = null;
  letGo();
  deviceStore.remove(STOP_KEY);
  endSilence?.();
  recorder.stop();
  listener?.stop();
  for (const timer of timers) clearInterval(timer);
  clearSafetyView();
  announce('kt-traffic-stop', { isActive: false });
  speak('Safety mode ended. Stay safe.');
  tellEnd(isRecording === true);
  console.log('[Safety] Session ended:', session.id);
  await opening;
  await tell('end', { sessionId: session.id, reason });
  await notifyContacts('traffic_stop_ended', session.id);
}

/** Wraps the Eye's text entry last of all, or "there is police behind me" would become a hazard report. */
function wrapCommands(): void {
  const shared = kt2();
  const handle = shared.eyeCommand;
  shared.eyeCommand = (text) => {
    const heard = (text ?? '').toLowerCase();
    checkCoercion(heard);
    const isStopped = shared._trafficStopTriggerPatterns?.some((pattern) => pattern.test(heard));
    if (!isStopped) return handle?.(text) ?? false;
    const isHurt = needsMoreHelp(readSentence(heard));
    if (!stop) {
      if (!isHurt) speak('Safety mode activating. Stay calm.');
      void shared.trafficStopStart?.('voice');
    }
    return isHurt ? (handle?.(text) ?? false) : true;
  };
}

/** Records and reports while the driver is stopped by the police. */
export function installTrafficStop(): void {
  provide({
    trafficStopStart: start,
    trafficStopCheckCoercion: checkCoercion,
    trafficStopEnd: end,
    trafficStopIsActive: () => stop !== null,
    _trafficStopTriggerPatterns: TRIGGERS,
  });
  wrapCommands();
  void tellLostStop();
  onLineEnd((line) => line === RECORDING && noteAnnounced());
  console.log('[Traffic Stop] Controller loaded');
}
