import {
  areLinesHeld,
  cancelSpeech,
  isSpeaking,
  onLinesFree,
  resumeSpeech,
  sayLine,
  type Speak,
  warmSpeech,
} from '../browser/speech.ts';
import { kt2 } from '../browser/kt2.ts';

const RATE = 1.05;
/** Engines that pause by themselves stall on long lines. */
const KEEP_AWAKE_MS = 8000;

/** Says one line; false when it can't, else it reports the end, and whether the line was cut off. */
type Say = (line: string, onEnd: (wasCut?: boolean) => void, isUrgent: boolean) => boolean;

/**
 * One line after the other, with at most two waiting: the oldest, and the newest. What a burst of announcements
 * brings in between would be stale by the time it is heard. Urgent lines are all heard, before the others, and again
 * when somebody cuts them off.
 */
export function speechQueue(say: Say, mustWait: () => boolean = () => false): Speak {
  const urgent: string[] = [];
  let waiting: string[] = [];
  let talking = false;

  const sayNext = () => {
    if (talking) return;
    const isUrgent = urgent.length > 0;
    const line = urgent.shift() ?? (mustWait() ? undefined : waiting.shift());
    if (!line) return;
    talking = say(line, (wasCut) => {
      talking = false;
      if (isUrgent && wasCut) urgent.unshift(line);
      sayNext();
    }, isUrgent);
  };

  return (line, { isUrgent = false } = {}) => {
    if (line && isUrgent) urgent.push(line);
    else if (line) waiting = [...waiting.slice(0, 1), line];
    sayNext();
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
  const speak = speechQueue(sayAwake, areLinesHeld);
  onLinesFree(() => speak());
  window.ktSpeak = window.ktSpeakOnce = kt2().voiceSpeak = speak;
}
