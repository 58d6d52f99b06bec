import { readClauses } from './clauses.ts';
import { phrases, wholePhrases } from './phrases.ts';

const BEGUN = wholePhrases(
  'the',
  '{lead} {me}? {to}',
  '{go} {to}',
  '{way} to',
  '{lead} {me}? {to} {the}* {near}',
  '{go} {to} {the}* {near}',
  '{find}|report {me}? for?',
  '{find} {me}? for? {the}* {near}',
);

const TO_PLACE = phrases('{lead} {me}? {to}', '{go} {to}', '{way} to');

/** "Call …", but "don't call" is all that somebody has to say. */
const CALLS = /^\W*(?:(?:please|oh|god|quick|korvel|eye|hey)\W+)*(?:call|phone|send|get)(?: me| an?| the)?\W*$/i;

/** Drivers look at the road in the middle of a sentence, and the engine takes that for its end. */
export const isUnfinished = (said: string): boolean => CALLS.test(said) || BEGUN.test(readClauses(said).at(-1)?.words ?? '');

/** The same of a way, of which only the place is missing. */
export const lacksPlace = (said: string): boolean => isUnfinished(said) && TO_PLACE.test(readClauses(said).at(-1)!.words);

const NEW_SENTENCE = phrases('{lead} {me}', 'go|drive|navigate home', 'help me', '{we} need|want', 'call|get {rescue}', 'sos|mayday');

/** The second half of a sentence with its first, unless the driver has begun anew. */
export const continued = (begun: string, words: string): string => (NEW_SENTENCE.test(words) ? words : `${begun} ${words}`.trim());
