import {
  areLinesHeld,
  cancelSpeech,
  isQuiet,
  isSpeaking,
  isVoiceAsleep,
  onLineEnd,
  onLinesFree,
  onVoiceWoken,
  resumeSpeech,
  sayLine,
  type Speak,
  warmSpeech,
} from '../browser/voice/speech.ts';
import { kt2 } from '../browser/kt2.ts';
import { installVoiceNotice } from '../ui/voice-notice.ts';

const RATE = 1.05;
/** Engines that pause by themselves stall on long lines. */
const KEEP_AWAKE_MS = 8000;
/** What can't be worded anew is true for so long. */
const LASTS_MS = 15_000;
const MOST_LOST = 5;

const no = () => false;

/** Says one line; false when it can't, else it reports the end, and whether the line was cut off. */
type Say = (line: string, onEnd: (wasCut?: boolean) => void, isUrgent: boolean) => boolean;

interface Waiting {
  line: string;
  isUrgent: boolean;
  /** The same in the words that are true by now; empty when there is nothing left to say. */
  anew?: () => string;
  wasCut?: boolean;
  since: number;
}

const wordsNow = ({ line, anew, since }: Waiting) => (anew ? anew() : Date.now() - since < LASTS_MS ? line : '');

/**
 * One line after the other, with at most two waiting: the oldest, and the newest. What a burst of announcements
 * brings in between would be stale by the time it is heard. Urgent lines are all heard, before the others. Lines that
 * somebody cut off come back when they are urgent or can be worded anew; then they wait like all others. Of what comes
 * up in a silence only the latter are still true after it. What a voice that was asleep has lost is said once it wakes, as
 * far as it is still due.
 */
export function speechQueue(
  say: Say,
  { mustWait = no, isSilenced = no, isAsleep = no }: Partial<Record<'mustWait' | 'isSilenced' | 'isAsleep', () => boolean>> = {},
): Speak {
  const urgent: Waiting[] = [];
  let lost: Waiting[] = [];
  let waiting: Waiting[] = [];
  let talking = false;

  const findLost = () => {
    if (!lost.length || isAsleep()) return;
    // Several calls of one turn have the same words by now.
    const due = new Map(lost.map((one) => [wordsNow(one), { ...one, wasCut: true }]));
    lost = [];
    due.delete('');
    urgent.unshift(...due.values());
  };
  const takeNext = () => {
    findLost();
    const index = urgent.findIndex(({ wasCut }) => !wasCut || !mustWait());
    if (index >= 0) return urgent.splice(index, 1)[0];
    return mustWait() ? undefined : waiting.shift();
  };
  const sayNext = (fresh?: Waiting) => {
    if (talking || isSilenced()) return;
    const next = takeNext();
    if (!next) return;
    const line = next === fresh || !(next.isUrgent || next.anew) ? next.line : wordsNow(next);
    if (!line) {
      sayNext();
      return;
    }
    const end = (wasCut?: boolean) => {
      talking = false;
      if (isAsleep()) lost = [...lost.slice(1 - MOST_LOST), next];
      else if (wasCut && (next.isUrgent || next.anew)) urgent.unshift({ ...next, wasCut });
      sayNext();
    };
    talking = say(line, end, next.isUrgent && !next.wasCut);
  };

  return (line, { isUrgent = false, anew } = {}) => {
    const fresh = line && (anew || !isSilenced()) ? { line, isUrgent, anew, since: Date.now() } : undefined;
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
  const isSaid = sayLine(line, { rate: RATE, isForNow: true, onEnd: end });
  if (!isSaid) clearInterval(keepAwake);
  return isSaid;
}

export function installSpeechQueue(): void {
  warmSpeech();
  const speak = speechQueue(sayAwake, { mustWait: () => areLinesHeld() || isSpeaking(), isSilenced: isQuiet, isAsleep: isVoiceAsleep });
  onLinesFree(() => speak());
  onLineEnd(() => speak());
  onVoiceWoken(() => speak());
  installVoiceNotice();
  window.ktSpeak = window.ktSpeakOnce = kt2().voiceSpeak = speak;
}
