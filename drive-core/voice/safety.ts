import { silenceSpeech } from '../../browser/voice/speech.ts';
import { phrases, wholePhrases } from '../../lib/speech/phrases.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { rows, signsIn } from '../../lib/speech/trouble-signs.ts';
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

export function enterSafetyMode(text?: string): true {
  fallSilent();
  note('SAFETY', 'Silent Safety Mode enabled', { text });
  return true;
}

/** What a driver in danger can say without anybody beside them knowing. */
export const safety = {
  phrases: ['pull over', 'i am being followed', 'help me', 'silent safety', 'danger mode'],
  check(text?: string): boolean {
    const words = String(text ?? '').toLowerCase();
    return safety.phrases.some((phrase) => words.includes(phrase)) && enterSafetyMode(text);
  },
};

const PHRASES = wholePhrases('also', ...safety.phrases);
/** These mean nothing else, however they are asked for. */
const NAMES = /\b(?:silent safety|danger mode)\b/i;
const ENDS = /\b(?:off|stop|end|exit|leave|disable|deactivate|not|no)\b/i;
const CRY = /\bhelp (?:me|us)\b/i;
const CRY_TO = wholePhrases('also', '{addressed}|{hesitating} {addressed}|{hesitating}* help me|us');
const FOLLOWED = phrases('{we} {is} {also}* being followed|chased|stalked|threatened|kidnapped|robbed');
/** Children say "he's hitting me", and friends follow in their own car: only a stranger is a threat. */
const STRANGER = 'someone|somebody|stranger|man|guy';
const THREATS = rows(`${STRANGER} ongoing follow|chase me|us`, `${STRANGER} ongoing|go {violence} me|us`, `${STRANGER} {weapon}`);
/** "Help me, I think I'm having a heart attack": silence would leave them alone. */
const ILL = /\b(?:heart attack|stroke|seizure|allergic|anaphyla\w+|asthma|diabetic|insulin|in labou?r|chest pains?|faint(?:ing|ed)?|dizzy)\b/i;
/** Somebody at the wheel is asked for a rest. */
const ASKS_DRIVER = /\b(?:can|could|would|will) you\b/i;

/**
 * Whether somebody wants silence, or is in danger from others. Who asks "where can I pull over" wants an answer, and who
 * asks somebody to pull over a rest, not silence for the rest of the drive.
 */
export function isSafetyPhrase(heard: string): boolean {
  const { clauses, help, isCompany } = readSentence(heard);
  const said = clauses.filter(({ act }) => act !== 'forbids');
  if (said.some(({ words }) => NAMES.test(words) && !ENDS.test(words))) return true;
  if (ILL.test(heard)) return false;
  if (said.some(({ words }) => (help === 'called' && CRY.test(words)) || CRY_TO.test(words))) return true;
  if (isCompany || ASKS_DRIVER.test(heard)) return false;
  const told = said.filter(({ act, isWish }) => act !== 'asks' && !isWish);
  return told.some(({ words }) => PHRASES.test(words) || FOLLOWED.test(words) || (help !== null && signsIn(words).has(THREATS)));
}

export function installSafety(): void {
  window.KTSafety = safety;
}
