import { cancelSpeech, sayLine, warmSpeech } from '../../browser/voice/speech.ts';
import { installVoiceNotice } from '../../ui/voice-notice.ts';
import { note } from '../state/diagnostics.ts';
import { drive, type ReadonlyDrive } from '../state/drive.ts';

export type SpeechCategory = 'NAV' | 'ARRIVAL' | 'REROUTE' | 'HAZARD' | 'EYE';

const PRI: Record<string, number> = { NAV: 10, ARRIVAL: 9, REROUTE: 8, HAZARD: 7, EYE: 5 };
/** Ms between two lines of a kind. */
const COOL: Record<string, number> = { NAV: 4500, ARRIVAL: 9000, REROUTE: 50_000, HAZARD: 6000, EYE: 2500 };
const SAME_LINE_MS = 9000;
const SHORTEST_MS = 2000;
const CHARACTER_MS = 80;

interface Options {
  /** Goes before what is being said, and may repeat it. */
  force?: boolean;
  /** Somebody has asked for it: it may repeat what was said, ends an earlier answer, and comes after a turn instead of never. */
  isAsked?: boolean;
}

interface Said {
  _lastAt: Record<string, number>;
  _lastText: Record<string, string>;
  _activeOwner: string | null;
  _activeUntil: number;
}

/** How important the line is that is being said; without one, less than any. */
function saying({ _activeOwner, _activeUntil, _lastAt }: Said, now: number): number {
  const isTaken = _activeOwner !== null && _activeUntil > now && (_lastAt[_activeOwner] ?? 0) <= now;
  return isTaken ? (PRI[_activeOwner!] ?? 0) : Number.NEGATIVE_INFINITY;
}

/** Whether nothing more important is being said. */
const isFree = (category: string, said: Said, now: number) => (PRI[category] ?? 0) >= saying(said, now);

/** Whether a line of this kind, or a more important one, is yet to be heard out. */
export const isBeingSaid = (category: SpeechCategory): boolean => saying(speech, Date.now()) >= PRI[category]!;

/** Whether a line may be said now. */
export function mayBeSaid(
  text: string | undefined,
  category: string,
  { force, isAsked }: Options,
  { safetyMode, audioEnabled, eyeMuted }: Pick<ReadonlyDrive, 'safetyMode' | 'audioEnabled' | 'eyeMuted'>,
  said: Said,
  now: number,
): text is string {
  if (!text?.trim() || safetyMode) return false;
  if (category !== 'HAZARD' && (!audioEnabled || eyeMuted)) return false;
  if (force || isAsked) return true;
  // The phone's clock may be put back.
  const since = Math.abs(now - (said._lastAt[category] ?? Number.NEGATIVE_INFINITY));
  const isSame = said._lastText[category] === text;
  // That there is no new way, and then that there is one, are both news.
  const mayFollow = category === 'REROUTE' && !isSame;
  if ((since < (COOL[category] ?? 0) && !mayFollow) || (since < SAME_LINE_MS && isSame)) return false;
  return isFree(category, said, now);
}

function sayNavigation(text: string): void {
  cancelSpeech();
  if (!sayLine(text, { rate: 0.98, pitch: 0.88, isForNow: true })) note('SPEECH', 'Local NAV speech failed', { text });
}

/** Answers that wait for a turn to be called, one of each kind. */
const waiting = new Map<string, ReturnType<typeof setTimeout>>();

function say(text?: string, category = 'NAV', options: Options = {}): boolean {
  const now = Date.now();
  if (options.isAsked) {
    // Whoever has asked anew waits for that answer alone.
    clearTimeout(waiting.get(category));
    if (!isFree(category, speech, now)) {
      waiting.set(category, setTimeout(() => say(text, category, options), speech._activeUntil - now));
      return true;
    }
  }
  if (!mayBeSaid(text, category, options, drive, speech, now)) return false;
  speech._lastAt[category] = now;
  speech._lastText[category] = text;
  speech._activeOwner = category;
  speech._activeUntil = now + Math.max(SHORTEST_MS, text.length * CHARACTER_MS);
  if (category !== 'NAV' && window.KorvelEye) window.KorvelEye._rawSpeak(text);
  else sayNavigation(text);
  note('SPEECH', category, { text: text.slice(0, 80) });
  return true;
}

const sayAs = (category: SpeechCategory) => (text?: string, options?: Options) => say(text, category, options);

/** Every line that this page speaks goes through here. */
export const speech = {
  PRI,
  COOL,
  _lastAt: {} as Record<string, number>,
  _lastText: {} as Record<string, string>,
  _activeOwner: null as string | null,
  _activeUntil: 0,
  say,
  nav: sayAs('NAV'),
  arrival: sayAs('ARRIVAL'),
  reroute: sayAs('REROUTE'),
  hazard: sayAs('HAZARD'),
  eye: sayAs('EYE'),
  reset(): void {
    Object.assign(speech, { _lastAt: {}, _lastText: {}, _activeOwner: null, _activeUntil: 0 });
  },
};

export function installSpeech(): void {
  warmSpeech();
  installVoiceNotice();
  window.KTSpeech = speech;
}
