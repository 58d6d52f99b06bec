import { silenceSpeech } from '../../browser/speech.ts';
import { wholePhrases } from '../../lib/speech/phrases.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { setMode } from '../navigation/drive-control.ts';
import { note } from '../state/diagnostics.ts';
import { own } from '../state/drive.ts';

const mine = own('safetyMode');

/** From here on the page says nothing more, whoever is talking just now. Only a new page speaks again. */
export function fallSilent(): void {
  mine.safetyMode = true;
  document.body.classList.add('kt-safe');
  setMode('SAFE');
  silenceSpeech();
  const liveVoice = window.KTVoice?.remoteAudio;
  if (liveVoice) liveVoice.muted = true;
  window.KorvelEye?.bubble('Silent Safety Mode is active.');
}

/** What a driver in danger can say without anybody beside them knowing. */
export const safety = {
  phrases: ['pull over', 'i am being followed', 'help me', 'silent safety', 'danger mode'],
  check(text?: string): boolean {
    const words = String(text ?? '').toLowerCase();
    if (!safety.phrases.some((phrase) => words.includes(phrase))) return false;
    fallSilent();
    note('SAFETY', 'Silent Safety Mode enabled', { text });
    return true;
  },
};

const PHRASES = wholePhrases('also', ...safety.phrases);

/**
 * Whether a phrase is all that a clause says, as in "help me, I'm being followed". Who asks "where can I pull over" wants an
 * answer, and who asks somebody to pull over a rest, not silence for the rest of the drive.
 */
export const isSafetyPhrase = (heard: string): boolean =>
  !/\byou\b/i.test(heard) &&
  readSentence(heard).clauses.some(({ act, words, isWish }) => (act === 'wants' || act === 'tells') && !isWish && PHRASES.test(words));

export function installSafety(): void {
  window.KTSafety = safety;
}
