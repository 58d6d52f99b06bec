import { silenceSpeech } from '../../browser/speech.ts';
import { setMode } from '../navigation/drive-control.ts';
import { note } from '../state/diagnostics.ts';
import { own } from '../state/drive.ts';
import { spokenWords } from './wake-phrase.ts';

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

const AROUND = /\b(?:(?:hey )?korvel(?: eye)?|please|now)\b/g;

/** Whether a phrase is all that was said. Who asks "where can I pull over" wants an answer, not silence for the rest of the drive. */
export const isSafetyPhrase = (heard: string): boolean => safety.phrases.includes(spokenWords(spokenWords(heard).toLowerCase().replace(AROUND, '')));

export function installSafety(): void {
  window.KTSafety = safety;
}
