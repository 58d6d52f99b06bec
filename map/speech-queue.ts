import { isSpeaking, resumeSpeech, sayLine, warmSpeech } from '../browser/speech.ts';
import { kt2 } from '../browser/kt2.ts';

const RATE = 1.05;
/** Engines that pause by themselves stall on long lines. */
const KEEP_AWAKE_MS = 8000;

/** Says one line; false when it can't, else it reports the end. */
type Say = (line: string, onEnd: () => void) => boolean;

/**
 * One line after the other, with at most two waiting: the oldest, and the newest. What a burst of announcements
 * brings in between would be stale by the time it is heard.
 */
export function speechQueue(say: Say): (line?: string) => void {
  let waiting: string[] = [];
  let talking = false;

  const sayNext = () => {
    const line = talking ? undefined : waiting.shift();
    if (!line) return;
    talking = say(line, () => {
      talking = false;
      sayNext();
    });
  };

  return (line) => {
    if (!line) return;
    waiting = [...(waiting.length < 2 ? waiting : waiting.slice(0, 1)), line];
    sayNext();
  };
}

function sayAwake(line: string, onEnd: () => void): boolean {
  const keepAwake = setInterval(() => {
    if (isSpeaking()) resumeSpeech();
  }, KEEP_AWAKE_MS);
  const end = () => {
    clearInterval(keepAwake);
    onEnd();
  };
  const isSaid = sayLine(line, { rate: RATE, onEnd: end });
  if (!isSaid) clearInterval(keepAwake);
  return isSaid;
}

export function installSpeechQueue(): void {
  warmSpeech();
  window.ktSpeak = window.ktSpeakOnce = kt2().voiceSpeak = speechQueue(sayAwake);
}
