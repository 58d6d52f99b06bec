import { deviceStore } from '../../browser/storage.ts';
import { phrases, wholePhrases, without } from '../../lib/speech/phrases.ts';
import { plainWords } from '../../lib/speech/plain-words.ts';
import { readSentence } from '../../lib/speech/sentence.ts';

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

/** Shows for a while that the Eye attends to the driver. */
export function showAttention(): void {
  document.body.classList.add('eye-armed');
  setTimeout(() => document.body.classList.remove('eye-armed'), ARMED_MS);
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
