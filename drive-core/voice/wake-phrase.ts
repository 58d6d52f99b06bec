import { byId } from '../../browser/dom.ts';
import { deviceStore } from '../../browser/storage.ts';
import { phrases, wholePhrases, without } from '../../lib/speech/phrases.ts';
import { plainWords } from '../../lib/speech/plain-words.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { callsEye, withoutCall } from '../../lib/speech/wake-words.ts';
import { eyeState } from '../eye/eye-state.ts';
import { note } from '../state/diagnostics.ts';

const NAME_KEY = 'ktPilotName';
const ARMED_MS = 8500;

/** What the Eye calls the driver. */
export const pilotName = (): string | null => deviceStore.readText(NAME_KEY) || null;
export const keepPilotName = (name: string): boolean => deviceStore.writeText(NAME_KEY, name);
export const forgetPilotName = (): void => deviceStore.remove(NAME_KEY);

export function greeting(): string {
  const name = pilotName();
  return `I'm here${name ? `, ${name}` : ''}.`;
}

/** Whoever names the "Korvel Route" and nothing else wants that. */
export const WAKE = /^\s*(?:hey[\s,]+)?korvel(?!\s+(?:route|way)\W*$)(?:\s*eye)?[\s,.!?:;-]*/i;
const ROUTE_ALONE = /\bkorvel\s+(?:route|way)\W*$/i;

export const isWake = (heard: string): boolean => WAKE.test(heard) || (callsEye(heard) && !ROUTE_ALONE.test(heard));
export const stripWake = (heard: string): string => (WAKE.test(heard) ? heard.replace(WAKE, '').trim() : withoutCall(heard));

/** Shows for a while that the Eye attends to the driver who has called it. */
export function attend(heard: object): void {
  eyeState.listen();
  const eye = byId('eyePresence');
  document.body.classList.add('eye-armed');
  eye?.classList.add('listening');
  setTimeout(() => {
    document.body.classList.remove('eye-armed');
    eye?.classList.remove('listening');
  }, ARMED_MS);
  note('VOICE', 'Wake phrase heard', heard);
}

/** The words alone: what writes speech down adds commas and full stops that nobody has spoken. */
export const spokenWords = (text: string): string =>
  text
    .replaceAll('’', "'")
    .replace(/[.,!?;:]+(?=\s|$)/g, '')
    .replace(/\s+/g, ' ')
    .trim();

const AROUND = phrases('{around}');

/**
 * Whether one of the phrases is what somebody wants, and not only among their words. Who has called the Eye may also put
 * it as a wish; "we should end the route soon" is said to others.
 */
export function says(text: string, spoken: readonly string[], isCalled = false): boolean {
  const phrase = wholePhrases('around', ...spoken);
  const clauses = readSentence(text).clauses.filter(({ act, isWish }) => isCalled || (act !== 'tells' && !isWish));
  const wanted = clauses.map(({ act, words }) => (act === 'forbids' ? `do not ${words}` : words));
  return [plainWords(spokenWords(text)), ...wanted].some((words) => phrase.test(words) || phrase.test(without(words, AROUND)));
}
