/*
 * Waits for the Eye's name in the driver's speech and hands what follows to eyeCommand. A passive
 * recogniser passes its words on; a complete command runs at once, while the bare name or half a
 * sentence opens a window of time for the rest. When a recogniser ends, a timer starts the next
 * one for as long as listening is enabled. The shared state tells whether that timer may do so: a
 * pause or a missing microphone holds it back. Other parts of the page steer all this through the
 * functions provided on kt2.
 */
import './listener.css';
import { byId } from '../../browser/dom.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { heardAs } from '../../browser/voice/hearing.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { canListen, isListening, listen, type Listener, prepareToHear } from '../../browser/voice/recognition.ts';
import { EYE_KEY } from '../../browser/records/driver-settings.ts';
import { isSpeaking, saidLately } from '../../browser/voice/speech.ts';
import { deviceStore } from '../../browser/storage.ts';
import { NAME_KEY } from '../../lib/driver-profile.ts';
import { isCalledOff } from '../../lib/speech/answers.ts';
import { whoSpoke } from '../../lib/speech/echo.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { continued, isUnfinished } from '../../lib/speech/unfinished.ts';
import { greeting, wokenCommand } from './wake-phrase.ts';

const ENABLED_KEY = 'kt_eye_voice_enabled';
const BUTTON = 'kt-eye-enable-btn';
const RESTART_MS = 400;
const RESUME_MS = 350;
const HAND_OFF_MS = 200;
const FOCUS_MS = 2000;
const START_MS = 400;
const BUTTON_MS = 800;
const GREETING_MS = 600;
/** To say the command after calling the Eye. */
const COMMAND_WINDOW_MS = 8000;
const ONCE_MS = 12_000;
const SAME_RESULT_MS = 1500;

const READY_STATES = ['booting', 'warming_gps', 'warming_mic', 'listening_ready', 'speaking', 'paused', 'unavailable'];

type State = 'idle' | 'listening' | 'command-window' | 'processing' | 'paused' | 'stopped' | 'unavailable';

/**
 * What the driver wants, whereas `state` is what happens right now; a restart needs both to agree.
 */
let enabled = false;
let state: State = 'idle';
let listener: Listener | null = null;
let restarting: ReturnType<typeof setTimeout> | undefined;
let windowClosing: ReturnType<typeof setTimeout> | undefined;
let readyState = 'booting';
/** The first half of a command. */
let begun = '';
let latest = { command: '', at: 0 };

type SpeakLine = (line: string, manner?: { isWanted?: () => boolean }) => void;
/**
 * Silent until installListener hands over the real voice.
 */
let speakLine: SpeakLine = () => {};

const showOnTile = (mode: string) => kt2().eyeWaveform?.setStatus(mode);

/** Only an exact no counts as off. */
function isAllowed(): boolean {
  // Both settings must be exactly false to forbid it: { listen: false } alone still allows
  // listening, as does having no settings.
  const settings = deviceStore.readJson<{ listen?: unknown; wake?: unknown }>(EYE_KEY);
  return settings?.listen !== false || settings.wake !== false;
}

function release(): void {
  clearTimeout(restarting);
  listener?.stop();
  listener = null;
}

function restartIn(ms: number): void {
  // At most one restart is pending; a newer one replaces it.
  clearTimeout(restarting);
  // Checked when the time is up, because a pause or a stop may have come in between.
  if (enabled) restarting = setTimeout(() => enabled && state !== 'unavailable' && state !== 'paused' && hear(), ms);
}

/** A web view has one recogniser: the microphone button, a report and a traffic stop come first. */
function hear(): void {
  release();
  if (!canListen()) {
    state = 'unavailable';
    console.warn('[EyeListen] no speech recognition here');
    return;
  }
  // The Eye's own listener was released above, so somebody else is using the recogniser. It is
  // asked for again a little later.
  if (isListening() || kt2().trafficStopIsActive?.()) {
    restartIn(RESTART_MS);
    return;
  }
  try {
    listener = listen({ isPassive: true, onWords: (words) => words && handle(words), onDrowned, onEnd });
    // A recogniser may be replaced while the window is open, and the window has to survive that.
    if (state !== 'command-window') state = 'listening';
  } catch (error) {
    console.warn('[EyeListen] start failed', error);
    restartIn(RESTART_MS);
  }
}

function onEnd(error?: string): void {
  listener = null;
  // Restarting would only be refused again, so listening is switched off. After this only a start
  // with the reason "user" gets through.
  if (error === 'not-allowed' || error === 'service-not-allowed') {
    enabled = false;
    state = 'unavailable';
    showOnTile('idle');
    kt2().hudShowToast?.('Microphone permission required for Korvel Eye voice');
    return;
  }
  if (state !== 'command-window') state = 'idle';
  restartIn(RESTART_MS);
}

function handle(utterance: string): void {
  if (state === 'command-window') {
    const called = wokenCommand(utterance);
    // The name said once more is no command; the window just stays open.
    if (called === '') return;
    // Joined before the window closes, since closing empties the first half. After "take me to
    // the", the words "emergency room" become the whole request.
    const command = called ?? continued(begun, utterance);
    closeWindow();
    take(command);
    return;
  }
  const command = wokenCommand(utterance);
  if (command === null) return;
  // Words spoken over the passphrase box could be the passphrase, so they aren't passed on as a
  // command. A call for help still gets through, and calling it off closes the message centre.
  if (byId('kt-msg-auth-overlay') && !readSentence(command, true).help) {
    if (isCalledOff(command)) return kt2().msgCenterClose?.();
    console.log('[EyeListen] dropped while a passphrase is asked for');
    return;
  }
  if (command) take(command);
  else {
    openWindow();
    kt2().eyeSpeak?.("I'm listening.");
  }
}

function take(command: string): void {
  // From the window this may happen again: the joined sentence is kept and waits for its next
  // piece.
  if (!isUnfinished(command)) return run(command);
  openWindow();
  begun = command;
}

/** Who calls the Eye by its name while the page speaks means it as well, unless the page has said that name. */
function onDrowned(words: string): void {
  // Who has called it doesn't wait for its "I'm listening".
  if (state === 'command-window' && whoSpoke(words, saidLately) === 'driver') return handle(words);
  // What stands before the name may be the page's own voice, so it is cut off: "turn left Korvel
  // open music" is handled as "Korvel open music".
  const called = words.search(/\bkorvel\b/i);
  if (called >= 0 && whoSpoke('korvel', saidLately) === 'driver') handle(words.slice(called));
}

function openWindow(): void {
  state = 'command-window';
  showOnTile('listening');
  // The time for the command starts only when the page has finished speaking; until then this
  // looks again every RESTART_MS.
  const close = () => {
    if (isSpeaking()) windowClosing = setTimeout(close, RESTART_MS);
    else windowClosing = setTimeout(giveUp, COMMAND_WINDOW_MS);
  };
  const giveUp = () => {
    // Kept aside because closing the window empties it. When nothing more is said, the half
    // sentence runs as it is.
    const command = begun;
    closeWindow();
    if (command) run(command);
  };
  windowClosing = setTimeout(close, RESTART_MS);
}

function closeWindow(): void {
  clearTimeout(windowClosing);
  begun = '';
  // Changes the state only if the window was still open, so a pause or a stop isn't overwritten.
  if (state === 'command-window') state = listener ? 'listening' : 'idle';
}

function run(command: string): void {
  // Some engines give their last result twice.
  if (command === latest.command && Date.now() - latest.at < SAME_RESULT_MS) return;
  latest = { command, at: Date.now() };
  state = 'processing';
  showOnTile('processing');
  const { audioFocus } = kt2();
  audioFocus?.requestFocus('korvel_eye');
  setTimeout(() => {
    // From here on whoever answers tells what they do.
    showOnTile('idle');
    heardAs('called', () => kt2().eyeCommand?.(command));
    // The command may itself have paused or stopped the listening, and that has to stand.
    if (state === 'processing') state = listener ? 'listening' : 'idle';
    setTimeout(() => audioFocus?.releaseFocus('korvel_eye'), FOCUS_MS);
  }, HAND_OFF_MS);
}

function start(reason?: string): void {
  // A tap of the driver's own outweighs the settings, and also an earlier "unavailable" below.
  if (!isAllowed() && reason !== 'user') {
    console.log('[EyeListen] off in the settings');
    return;
  }
  // Remembered for the next page load, which then starts without showing the button.
  deviceStore.writeText(ENABLED_KEY, '1');
  if (state === 'unavailable' && reason !== 'user') return;
  state = 'idle';
  enabled = true;
  prepareToHear();
  hear();
  // Set by hear when there is no recogniser. The cast is needed because TypeScript still takes the
  // state for the "idle" assigned above.
  if ((state as State) === 'unavailable') return;
  setReadyState('listening_ready');
  greet();
}

function stop(): void {
  enabled = false;
  closeWindow();
  release();
  // Comes after closeWindow, which would otherwise put its own state in place of this one.
  state = 'stopped';
  showOnTile('idle');
}

function pause(reason = 'speech'): void {
  // An open window isn't interrupted: the driver has called and is about to speak.
  if (!enabled || state === 'command-window') return;
  console.log('[EyeListen] paused:', reason);
  release();
  state = 'paused';
}

function resume(): void {
  if (!enabled || state === 'unavailable' || state === 'command-window') return;
  state = 'idle';
  restartIn(RESUME_MS);
}

/** Hears one utterance for whoever asks; an empty text when there was none. */
function listenOnce(onAnswer: (words: string) => void): void {
  // Frees the recogniser for the one that is opened below.
  pause('listenOnce');
  let isAnswered = false;
  let once: Listener | undefined;
  const answer = (words: string) => {
    if (isAnswered) return;
    // Words, the recogniser's end and the timeout can each answer, and only the first may. It is
    // set before the stop, so an end caused by that can't answer a second time.
    isAnswered = true;
    clearTimeout(giveUp);
    once?.stop();
    showOnTile('idle');
    onAnswer(words);
    setTimeout(resume, HAND_OFF_MS);
  };
  // Must stand before the early answers below, because answer clears this timer and would fail if
  // it weren't declared yet.
  const giveUp = setTimeout(() => answer(''), ONCE_MS);
  if (!canListen()) {
    answer('');
    return;
  }
  try {
    once = listen({ onWords: (words) => words && answer(words), onEnd: () => answer('') });
    showOnTile('listening');
  } catch {
    answer('');
  }
}

function setReadyState(next: string): void {
  // An unknown name is ignored and the former state stays.
  if (!READY_STATES.includes(next)) return;
  const shared = kt2();
  readyState = shared.eyeReadyState = next;
  if (next !== 'listening_ready') return;
  showOnTile('listening');
  const ready = shared._onEyeReady;
  // Taken away before it is called, so it runs once, and a callback that sets a new one doesn't
  // lose it.
  shared._onEyeReady = undefined;
  ready?.();
}

function greet(): void {
  const shared = kt2();
  // Asked here and again when the time is up: two quick starts would both pass here, but only one
  // greets.
  if (shared._greetedThisSession) return;
  const line = greeting(deviceStore.readText(NAME_KEY)?.trim() ?? '', new Date().getHours(), Math.random());
  setTimeout(() => {
    // By now the phone may have refused the microphone.
    if (!enabled || shared._greetedThisSession) return;
    shared._greetedThisSession = true;
    // An officer at the window is greeted by nobody, nor by what was cut off as they came.
    speakLine(line, { isWanted: () => !shared.trafficStopIsActive?.() });
  }, GREETING_MS);
}

/** Phones listen only after a tap; the first one is asked for here. */
function offerVoice(): void {
  if (byId(BUTTON) || !canListen()) return;
  const button = Object.assign(document.createElement('button'), { id: BUTTON, textContent: '👁️ Enable Korvel Eye Voice' });
  button.addEventListener('click', () => {
    // Removed before the start, so a second tap can't start it again.
    button.remove();
    start('user');
  });
  document.body.append(button);
}

/** The driver wakes the Eye by its name, hands free. */
export function installListener(speak: SpeakLine): void {
  speakLine = speak;
  provide({
    eyeSpeak: (line = '') => speak(line),
    eyeListenStart: start,
    eyeListenStop: stop,
    // Switching on this way gives no reason, so the settings still have their say.
    eyeListenToggle: () => (enabled ? stop() : start()),
    eyeListenPause: pause,
    eyeListenResume: resume,
    eyeListenOnce: listenOnce,
    eyeListeningStatus: () => ({ enabled, state, available: canListen() }),
    eyeSetReadyState: setReadyState,
    eyeGetReadyState: () => readyState,
  });
  whenReady(() => {
    setReadyState('warming_mic');
    // Without an earlier start on this device the driver has to tap the button first. Otherwise
    // listening starts by itself, unless the settings forbid it.
    if (deviceStore.readText(ENABLED_KEY) !== '1') setTimeout(offerVoice, BUTTON_MS);
    else if (isAllowed()) setTimeout(start, START_MS);
    else setReadyState('paused');
  });
}
