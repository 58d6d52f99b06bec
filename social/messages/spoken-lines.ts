import { tell } from '../../browser/voice/page-voice.ts';
import { isSpeaking, onLineEnd, onLineStart, saidLately, silenceSpeech } from '../../browser/voice/speech.ts';
import { secondsFor } from './turn-ahead.ts';

/** A voice that fails or sleeps ends its lines, too. */
interface Said {
  isOver: boolean;
  isHeard: boolean;
}

let toldAt = -Infinity;

let saying: { start: string; hasBegun: boolean; end: (said: Said) => void } | null = null;

/** Says a line in its turn. Where there is no voice at all, it counts as heard, and the phone listens after it. */
export function speak(line: string): Promise<Said> {
  if (!('speechSynthesis' in window)) return Promise.resolve({ isOver: true, isHeard: true });
  return new Promise((resolve) => {
    const end = (said: Said) => {
      clearTimeout(limit);
      saying = null;
      toldAt = Date.now();
      resolve(said);
    };
    // The page's voice may drop a line, and some engines forget to report its end.
    const limit = setTimeout(() => end({ isOver: false, isHeard: false }), 2 * secondsFor(line) * 1000);
    // The page's voice may round distances in a line, so the first sentence has to tell which it is.
    saying = { start: line.split(/[.?]/)[0]!, hasBegun: false, end };
    tell(line);
  });
}
const isBeingSaid = (line: string) => saying !== null && line.startsWith(saying.start);

/** One of these lines is being heard. */
export const isBeingHeard = () => isSpeaking() && isBeingSaid(saidLately.at(-1) ?? '');
export const wasHeardWithin = (ms: number) => saying !== null || Date.now() - toldAt < ms;

/** The driver has had enough of it. */
export function endLine(): void {
  if (!isBeingHeard()) return;
  saying!.end({ isOver: true, isHeard: false });
  silenceSpeech();
}

export function watchLines(): void {
  onLineEnd((line, wasCut, wasHeard) => {
    // Not every engine tells of both ends of a line.
    if (isBeingSaid(line)) saying!.end({ isOver: !wasCut, isHeard: wasHeard || (saying!.hasBegun && !wasCut) });
  });
  onLineStart((line) => {
    if (isBeingSaid(line)) saying!.hasBegun = true;
  });
}
