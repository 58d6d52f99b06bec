import {
  areLinesHeld,
  cancelSpeech,
  isQuiet,
  isSpeaking,
  onLineEnd,
  onLinesFree,
  onVoiceAsleep,
  resumeSpeech,
  sayLine,
  type Speak,
  warmSpeech,
} from '../browser/speech.ts';
import { kt2 } from '../browser/kt2.ts';
import { showToast } from '../ui/toast.ts';

const RATE = 1.05;
/** Engines that pause by themselves stall on long lines. */
const KEEP_AWAKE_MS = 8000;
/** Long enough for a glance; the speed limit lies below it. */
const NOTICE_MS = 4000;

/** Says one line; false when it can't, else it reports the end, and whether the line was cut off. */
type Say = (line: string, onEnd: (wasCut?: boolean) => void, isUrgent: boolean) => boolean;

interface Waiting {
  line: string;
  isUrgent: boolean;
  /** The same in the words that are true by now; empty when there is nothing left to say. */
  anew?: () => string;
  wasCut?: boolean;
}

/**
 * One line after the other, with at most two waiting: the oldest, and the newest. What a burst of announcements
 * brings in between would be stale by the time it is heard. Urgent lines are all heard, before the others. Lines that
 * somebody cut off come back when they are urgent or can be worded anew; then they wait like all others. Of what comes
 * up in a silence only the latter are still true after it.
 */
export function speechQueue(say: Say, mustWait: () => boolean = () => false, isSilenced: () => boolean = () => false): Speak {
  const urgent: Waiting[] = [];
  let waiting: Waiting[] = [];
  let talking = false;

  const takeNext = () => {
    const index = urgent.findIndex(({ wasCut }) => !wasCut || !mustWait());
    if (index >= 0) return urgent.splice(index, 1)[0];
    return mustWait() ? undefined : waiting.shift();
  };
  const sayNext = (fresh?: Waiting) => {
    if (talking || isSilenced()) return;
    const next = takeNext();
    if (!next) return;
    const line = next.anew && next !== fresh ? next.anew() : next.line;
    if (!line) {
      sayNext();
      return;
    }
    const end = (wasCut?: boolean) => {
      talking = false;
      if (wasCut && (next.isUrgent || next.anew)) urgent.unshift({ ...next, wasCut });
      sayNext();
    };
    talking = say(line, end, next.isUrgent && !next.wasCut);
  };

  return (line, { isUrgent = false, anew } = {}) => {
    const fresh = line && (anew || !isSilenced()) ? { line, isUrgent, anew } : undefined;
    if (fresh && isUrgent) urgent.push(fresh);
    else if (fresh) waiting = [...waiting.slice(0, 1), fresh];
    sayNext(fresh);
  };
}

function sayAwake(line: string, onEnd: (wasCut?: boolean) => void, isUrgent: boolean): boolean {
  // The queue is silent now, so this is somebody else's line, and a turn can't wait for its end.
  if (isUrgent && isSpeaking()) cancelSpeech();
  const keepAwake = setInterval(() => {
    if (isSpeaking()) resumeSpeech();
  }, KEEP_AWAKE_MS);
  const end = (wasCut: boolean) => {
    clearInterval(keepAwake);
    onEnd(wasCut);
  };
  const isSaid = sayLine(line, { rate: RATE, onEnd: end });
  if (!isSaid) clearInterval(keepAwake);
  return isSaid;
}

export function installSpeechQueue(): void {
  warmSpeech();
  const speak = speechQueue(sayAwake, () => areLinesHeld() || isSpeaking(), isQuiet);
  onLinesFree(() => speak());
  onLineEnd(() => speak());
  onVoiceAsleep(() => showToast('Tap the screen to hear directions.', { ms: NOTICE_MS }));
  window.ktSpeak = window.ktSpeakOnce = kt2().voiceSpeak = speak;
}
