/**
 * An urgent line goes before those that wait, and is never dropped. One that would be wrong a few seconds later gives its
 * words anew, or none once there is nothing to say.
 */
export type Speak = (line?: string, manner?: { isUrgent?: boolean; anew?: () => string }) => void;

/** The phone's speech engine. A web view may have none, and then every line is silently lost. */
const engine = () => window.speechSynthesis as SpeechSynthesis | undefined;

/** What the app says is English, whatever language the phone is set to. */
const LANGUAGE = 'en-US';

interface Voicing {
  /** Its words are about this very moment: where a phone call has held it up, it is cut as it begins. */
  isForNow?: boolean;
  rate?: number;
  pitch?: number;
  volume?: number;
  onStart?: () => void;
  /** With every word, where the engine tells of them. */
  onWord?: () => void;
  /** Once, when the line has been said, was cut off by another one, or failed. */
  onEnd?: (wasCut: boolean) => void;
}

/** `wasHeard` only to its last word: a phone without a voice ends lines, too, and so do calls and whoever asks for silence. */
type LineWatcher = (line: string, wasCut: boolean, wasHeard: boolean) => void;
const watchers = new Set<LineWatcher>();
/** Tells of the end of every line, whoever said it. */
export const onLineEnd = (watcher: LineWatcher) => void watchers.add(watcher);

const startWatchers = new Set<(line: string) => void>();
/** Tells when a line begins to be heard. */
export const onLineStart = (watcher: (line: string) => void) => void startWatchers.add(watcher);

const MOST_REMEMBERED = 3;
/** What the phone's microphone may have picked up from its own loudspeaker. */
export const saidLately: string[] = [];

const heldSpeakers = new Set<() => void>();
export const onLinesFree = (speaker: () => void) => void heldSpeakers.add(speaker);

/** Several may want the same at once; it ends with the last of them. */
function hold(): { isOn: () => boolean; begin: () => () => void } {
  const holders = new Set<object>();
  const begin = () => {
    const holder = {};
    holders.add(holder);
    return () => {
      if (holders.delete(holder) && !holders.size) for (const speaker of heldSpeakers) speaker();
    };
  };
  return { isOn: () => holders.size > 0, begin };
}

/** While somebody listens to the driver, lines that can wait do. */
export const { isOn: areLinesHeld, begin: holdLines } = hold();
/** While others mustn't hear the phone, nothing is said at all. */
export const { isOn: isQuiet, begin: keepQuiet } = hold();

/** Some web views forget to report the end of a line that nobody holds on to. Each with what ends it. */
const held = new Map<SpeechSynthesisUtterance, (wasCut: boolean) => void>();
/** Nobody wants to hear these any more. */
const silenced = new WeakSet<SpeechSynthesisUtterance>();

/** Some phones say nothing until a touch on the page has woken their voice, or after a phone call, and don't tell. */
let isAwake = false;
/** A voice that has answered to nothing by then is asleep. */
const ANSWERS_WITHIN_MS = 1500;
let hasAnswered = false;
/** Since a line was lost that way. */
let isAsleep = false;
export const isVoiceAsleep = () => isAsleep;
const wake = () => void sayLine('', { volume: 0 });

const asleepWatchers = new Set<(line: string) => void>();
/** Tells of a line that nobody has heard, since the driver has yet to touch the page. */
export const onVoiceAsleep = (watcher: (line: string) => void) => void asleepWatchers.add(watcher);
const wokenWatchers = new Set<() => void>();
/** Tells when lines are heard again after others were lost, or held up until they were wrong. */
export const onVoiceWoken = (watcher: () => void) => void wokenWatchers.add(watcher);

function fallAsleep(): void {
  isAwake = hasAnswered = false;
  isAsleep = true;
}

function tellAsleep(line: string): void {
  fallAsleep();
  for (const watcher of asleepWatchers) watcher(line);
}

function hearVoice(line: string): void {
  hasAnswered = true;
  if (!line) return;
  isAwake = true;
  isAsleep = false;
}

function tellWoken(): void {
  isAsleep = false;
  for (const watcher of wokenWatchers) watcher();
}

function wakeByTouch(): void {
  if (isAwake) return;
  const unanswered = hasAnswered || !isDone() ? [] : [...held].filter(([{ text }]) => text);
  if (unanswered.length) fallAsleep();
  for (const [, end] of unanswered) end(false);
  wake();
  if (!isAsleep) return;
  tellWoken();
}

let isListening = false;
/** Lets any touch wake the voice, long before there is something to say. */
export function wakeVoiceByTouch(): void {
  if (isListening) return;
  isListening = true;
  // What lies on a map may keep a tap to itself.
  for (const name of ['touchend', 'click', 'keydown']) window.addEventListener(name, wakeByTouch, { capture: true, passive: true });
}

/** An engine that is asleep, or was interrupted by a phone call, may never report the end of a line. */
const LOOK_EVERY_MS = 1000;
const LOOK_FOR_END_MS = 2000;
/** Until a line can have been said, the engine's own word for it counts for nothing: some never say that they speak. */
const CHARACTER_MS = 80;
/** A figure is longer to say than to write. */
const DIGIT_MS = 240;
const timeFor = (line: string) => LOOK_FOR_END_MS + line.length * CHARACTER_MS + (line.match(/\d/g)?.length ?? 0) * DIGIT_MS;
/** After a phone call an engine may claim to speak for ever, or go on in the middle of a line whose moment has passed. */
const FAR_TOO_LONG = 1.5;
/** What begins so long after its turn came was worded for another place. */
const LATE_MS = 3000;
/** Some engines always take their time, and would never be heard. */
let wasLate = false;
const isDone = () => !engine()?.speaking && !engine()?.pending;

let isAsked = false;

/** Hands a line to the engine, behind those it already has. False when nothing will be heard. */
export function sayLine(line: string, { rate = 1, pitch = 1, volume = 1, isForNow = false, onStart, onWord, onEnd }: Voicing = {}): boolean {
  if (isQuiet()) return false;
  // Nobody hears this, but an engine that is awake tells of its end at once.
  if (line && !isAsked) wake();
  isAsked = true;
  try {
    const utterance = new SpeechSynthesisUtterance(line);
    Object.assign(utterance, { lang: LANGUAGE, rate, pitch, volume });
    let isBegun = false;
    const end = (wasCut: boolean, wasHeard = false) => {
      clearInterval(looking);
      clearTimeout(listening);
      if (!held.delete(utterance)) return;
      const isMissed = wasCut && !silenced.has(utterance);
      onEnd?.(isMissed);
      for (const watcher of watchers) watcher(line, isMissed, wasHeard && !silenced.has(utterance));
    };
    const giveUp = () => {
      if (line && !isBegun) tellAsleep(line);
      end(false);
    };
    const cut = () => {
      cancelSpeech();
      end(true);
    };
    const handedAt = Date.now();
    let isNextSince = Infinity;
    const look = () => {
      const now = Date.now();
      const [next] = held.keys();
      if (next === utterance) isNextSince = Math.min(isNextSince, now);
      if (now - handedAt >= timeFor(line) && isDone()) giveUp();
      else if (now - isNextSince >= FAR_TOO_LONG * timeFor(line)) cut();
    };
    const looking = setInterval(look, LOOK_EVERY_MS);
    const listening = setTimeout(() => line && !hasAnswered && isDone() && giveUp(), ANSWERS_WITHIN_MS);
    utterance.addEventListener('start', () => {
      isBegun = true;
      hearVoice(line);
      wasLate = isForNow && !wasLate && Date.now() - isNextSince >= LATE_MS;
      if (wasLate) {
        cut();
        tellWoken();
        return;
      }
      onStart?.();
      for (const watcher of startWatchers) watcher(line);
    });
    if (onWord) utterance.addEventListener('boundary', ({ name }) => (!name || name === 'word') && onWord());
    utterance.addEventListener('end', () => {
      // Not every engine tells of a start.
      hearVoice(line);
      end(false, true);
    });
    utterance.addEventListener('error', ({ error }) => {
      if (error === 'not-allowed') giveUp();
      else end(error === 'interrupted' || error === 'canceled');
    });
    engine()!.speak(utterance);
    if (line) saidLately.splice(0, saidLately.length, ...saidLately.slice(1 - MOST_REMEMBERED), line);
    held.set(utterance, end);
    return true;
  } catch {
    return false;
  }
}

/** Silences the line being said and all that wait, whoever they came from. */
export const cancelSpeech = () => engine()?.cancel();
/** The same for good: nobody repeats what was cut off. */
export function silenceSpeech(): void {
  for (const utterance of held.keys()) silenced.add(utterance);
  cancelSpeech();
}
export const resumeSpeech = () => engine()?.resume();
/** An engine that claims to speak when all lines have ended is wrong. */
export const isSpeaking = () => held.size > 0 && (engine()?.speaking ?? false);

/** The first lines of a page come late or not at all unless the engine has been woken before. */
export function warmSpeech(): void {
  wakeVoiceByTouch();
  wake();
  const voices = engine();
  if (voices?.getVoices().length === 0) voices.addEventListener('voiceschanged', wake, { once: true });
}
