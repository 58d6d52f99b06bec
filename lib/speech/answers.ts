import { plainWords } from './plain-words.ts';
import { onlyPhrases } from './phrases.ts';

/** Stops what is about to happen; a thank you doesn't. */
const CALL_OFF = ['no|nope|nah|nevermind|cancel|stop', 'do not', 'never mind', 'forget|cancel|stop it|that', 'do not {deed} {that}?'];
const NO = [...CALL_OFF, 'not now|really|yet|today', 'not right now', 'no need', 'maybe later', 'later|skip|pass|dismiss|wrong', 'skip it|that', 'it|that is|was fine|good|okay|ok|wrong', '{we} am|are fine|good|okay|ok|alright', '{we} am|are not {refusing}'];
const YES = [
  'yes|yeah|yep|yup|sure|okay|ok|right|correct|exactly|definitely|absolutely|affirmative',
  'of course', 'go ahead', 'go for it', 'why not', 'let us', 'sounds good', 'that? would be great|good|nice|lovely', '{we} do|am|would|are|could', 'that|it is right|correct|it',
  '{deed} {that}?', 'take|bring {me} there', 'take|bring {me} to {that}',
];
const AROUND = ['thanks|please|then|so|now|korvel|eye', 'thank you', 'hey korvel'];

const CALLED_OFF = onlyPhrases(...CALL_OFF, ...AROUND);
const DECLINED = onlyPhrases(...NO, ...AROUND);
const AGREED = onlyPhrases(...YES, ...AROUND);
const POLITE = onlyPhrases(...AROUND);

const wordsOf = (said: string) => plainWords(said).replace(/[^\w\s']+/g, ' ').trim();

/** The driver takes back what they asked for, or were asked. A thank you takes nothing back. */
export const isCalledOff = (said: string): boolean => CALLED_OFF.test(wordsOf(said)) && !POLITE.test(wordsOf(said));

/** What somebody answers who has been asked for a yes or a no; null when they speak of something else. */
export function readAnswer(said: string): 'yes' | 'no' | null {
  const words = wordsOf(said);
  if (DECLINED.test(words)) return 'no';
  return AGREED.test(words) ? 'yes' : null;
}
