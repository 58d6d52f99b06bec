import { kt2 } from '../browser/kt2.ts';
import { areLinesHeld, cancelSpeech, isSpeaking, onLineEnd, onLineStart, saidLately, sayLine } from '../browser/voice/speech.ts';
import { isSosStarting } from './shown.ts';

const LOOK_AGAIN_MS = 150;
/** Some engines forget that they have finished. */
const MOST_PATIENCE_MS = 20_000;
const MOST_REPEATS = 2;
const RESUME_AFTER_MS = 400;
const CHARACTER_MS = 65;
/** Of a line that was cut off so late, the driver has heard what matters. */
const MOSTLY_SAID = 0.7;

/** What is true for some seconds only is worded when it is said. */
export type Words = string | (() => string);
export const wordsNow = (words: Words): string => (typeof words === 'string' ? words : words());

interface Hooks {
  /** The driver begins to hear it. */
  onBegin?: () => void;
  /** They have heard it whole. */
  onSaid?: () => void;
  /** Somebody may be in danger: a muted Eye says it, too, and nothing pushes it aside. */
  isVital?: boolean;
  /** It tells nothing worth hearing twice. */
  isAside?: boolean;
  /** Nobody asks what has been answered by then. */
  isWanted?: () => boolean;
}

interface Line extends Hooks {
  text: Words;
  repeats: number;
}

let waiting: Line[] = [];
let waitingSince = 0;
const isDue = ({ isWanted }: Hooks) => isWanted?.() !== false;
/** While an SOS counts down, nothing else is worth a word. */
const mustBeSilent = () => kt2()._eyeMuted || isSosStarting();
const keepVital = () => void (waiting = waiting.filter((line) => line.isVital && isDue(line)));
let timer: ReturnType<typeof setTimeout> | undefined;
/** The line being said, and the words in which the page's voice passed it on. */
let current: (Line & { spokenAs: string; since: number }) | null = null;
let latest = { text: '', spokenAs: '', since: 0 };
const REMEMBERED_MS = 30_000;

/** What the Eye has just said, if nobody else has spoken since. */
export const latestWords = (): string => (latest.spokenAs === saidLately.at(-1) && Date.now() - latest.since < REMEMBERED_MS ? latest.text : '');

/**
 * Says something to the driver as a passenger would: not into a turn's announcement, and again when one cut it off.
 * What still waited is stale by then and gives way.
 */
export function speak(text: Words, hooks?: Hooks): void {
  if (!text || (mustBeSilent() && !hooks?.isVital)) return;
  keepVital();
  speakNext(text, hooks);
}

/** The same behind what is waiting already. */
export function speakNext(text: Words, hooks?: Hooks): void {
  if (!text || (mustBeSilent() && !hooks?.isVital)) return;
  if (!waiting.length) waitingSince = Date.now();
  const line = { text, ...hooks, repeats: 0 };
  if (line.isVital) waiting.unshift(line);
  else waiting.push(line);
  sayNext();
}

/** Events have overtaken what the Eye still wanted to say, and what it would say again. */
export function dropWaiting(): void {
  keepVital();
  if (current && !current.isVital) current.repeats = MOST_REPEATS;
}

/** The driver wants to talk: the Eye ends its own line, and nobody else's. */
export function hush(): void {
  keepVital();
  const isOwn = current !== null && saidLately.at(-1) === current.spokenAs;
  current = null;
  if (isOwn && isSpeaking()) cancelSpeech();
}

function sayNext(): void {
  clearTimeout(timer);
  waiting = waiting.filter(isDue);
  if (!waiting.length) return;
  const isPatient = Date.now() - waitingSince < MOST_PATIENCE_MS;
  if (isPatient && (isSpeaking() || areLinesHeld())) {
    timer = setTimeout(sayNext, LOOK_AGAIN_MS);
    return;
  }
  utter(waiting.shift()!);
  waitingSince = Date.now();
  if (waiting.length) sayNext();
}

function utter(line: Line): void {
  const text = wordsNow(line.text);
  const shared = kt2();
  line.onBegin?.();
  shared.eyeListenPause?.('speaking');
  showOnTile('speaking');
  if (shared.voiceSpeak) {
    try {
      shared._lastSpokenText = undefined;
      current = { ...line, spokenAs: text, since: Date.now() };
      shared.voiceSpeak(text);
      // The page rounds distances before it speaks.
      current.spokenAs = shared._lastSpokenText ?? text;
      // Behind a turn's call, that is what they have missed.
      const before = latest.spokenAs === saidLately.at(-2) ? latest.text : '';
      latest = { text: line.isAside ? before : text, spokenAs: current.spokenAs, since: current.since };
      clearTimeout(shared._eyeSpeechHoldTimer);
      shared._eyeSpeechHoldTimer = setTimeout(listenAgain, Math.max(1400, Math.min(9000, CHARACTER_MS * text.length)));
      return;
    } catch (error) {
      console.warn('[Korvel Eye] voice failed', error);
    }
  }
  cancelSpeech();
  current = { ...line, spokenAs: text, since: Date.now() };
  if (!sayLine(text, { onEnd: listenAgain })) {
    current = null;
    listenAgain();
  }
}

function listenAgain(): void {
  showOnTile('idle');
  setTimeout(() => kt2().eyeListenResume?.(), RESUME_AFTER_MS);
}

/** What the Eye does, for those who see its tile. At rest that is for the tile to know: it may be listening. */
export function showOnTile(mode: 'idle' | 'listening' | 'processing' | 'speaking'): void {
  const tile = kt2().eyeWaveform;
  tile?.setStatus(mode);
  tile?.setEyeGlowState?.(mode);
}

export function installVoiceWatch(): void {
  onLineStart((line) => {
    // What the Eye had to say of the way is over with it; a question still wants its answer.
    if (line.startsWith('You have arrived')) waiting = waiting.filter(({ onSaid }) => onSaid);
  });
  onLineEnd((heard, wasCut) => {
    if (!current || heard !== current.spokenAs) return;
    const line = current;
    current = null;
    const isHeard = !wasCut || Date.now() - line.since > MOSTLY_SAID * CHARACTER_MS * heard.length;
    // What is worded anew was of the next turn, and so is what cut it off.
    const isWorthIt = line.isVital || ((!line.isAside || line.onSaid) && line.repeats < MOST_REPEATS && !waiting.length && typeof line.text === 'string');
    if (isHeard) line.onSaid?.();
    else if (isWorthIt) {
      waiting.unshift({ ...line, repeats: line.repeats + 1 });
      waitingSince = Date.now();
    }
    // Whoever cut it off begins to speak in this moment.
    timer = setTimeout(sayNext, LOOK_AGAIN_MS);
  });
}
