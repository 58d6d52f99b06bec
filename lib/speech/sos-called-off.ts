import { isFalseAlarm, isTakenBack } from './answers.ts';
import { readSentence } from './sentence.ts';
import { withoutWakeWords } from './wake-words.ts';

const NAMES_SOS = /\b(?:sos|alarm|alert|emergency|mistake)\b/i;
const NAMES_HELP = /\b(?:help|ambulance|911)\b/i;

/** "Cancel the SOS" can't mean anything else, whatever is open. */
export const callsOffSos = (said: string): boolean => NAMES_SOS.test(said) && isFalseAlarm(said);

/** So may "cancel", said alone, and "we don't need help", once nothing else is open. */
export const mayCallOffSos = (said: string): boolean =>
  /^\W*cancel\W*$/.test(withoutWakeWords(said)) || (NAMES_HELP.test(said) && isFalseAlarm(said) && !wantsElse(said));

/** They want something besides, or instead: "never mind, take me to the hospital", "cancel the route" */
export const wantsElse = (said: string): boolean =>
  readSentence(said).clauses.some(({ act, words }) => act === 'wants' && !callsOffSos(words) && !isTakenBack(words));
