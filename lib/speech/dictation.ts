import { readAnswer } from './answers.ts';
import { type Clause, readClauses } from './clauses.ts';
import { onlyPhrases, phrases, wholePhrases, without } from './phrases.ts';
import { plainWords } from './plain-words.ts';
import { callsEye, withoutCall } from './wake-words.ts';

const SENTENCE = /[^.!?]+[.!?]*\s*/g;

const HESITATION = phrases('{hesitating}|{greeting}');
const SENDS = wholePhrases('also', 'send {the}* {written}? off|away|out?');
const DROPS = wholePhrases(
  'also',
  'nevermind',
  'never mind {the}* {written}?',
  'cancel|delete|erase|discard|scratch|abort|undo {the}* {written}?',
  'forget about? {the}* {written}',
  'get rid of {the}* {written}',
  'stop sending|writing {the}* {written}?',
  '{we} {also}* changed my mind',
  '{we} {also}* take {written} back',
);
/** Behind other words it is the bus stop. */
const STOPS = wholePhrases('also', 'stop {the}* {written}?');
const WRITES = wholePhrases('also', 'send|reply|respond|answer|write|text back? {the}* {written}? yet|anymore?');

/** Who still thinks of what to write has written nothing. */
const THINKS = onlyPhrases('um|umm|uh|uhm|er|erm|hm|hmm|ah|oh|so|well', 'let me think|see', 'let us see', 'one|a|just second|moment|sec', 'give me a second|moment|sec');

/** "We had to cancel", "I'll print it and send it": what comes next is part of the message. */
const LEADS_ON =
  /(?:^|[\s'])(?:to|not|never|can|could|will|would|should|must|may|might|shall|do|does|did|t|ll|d|i|you|we|they|he|she|it|who|and|or|if|when|a|an|the|my|your|his|her|our|their|please|just)$/i;
const JOINED = /^(?:and|or|then)\b/i;
const GO_AHEAD = /\b(?:go ahead and|you can)(?= send\b)/gi;
/** Nobody puts more words into an order. */
const LONGEST_ORDER = 9;

/** What somebody says to the phone and not to whom they write; not all of it can be told from a message. */
const MAY_BE_ORDER =
  /\b(?:cancel|delete|erase|discard|abort|never ?mind|scratch that|forget (?:about )?(?:it|that)|changed my mind|(?:not|never) (?:\w+ ){0,3}(?:send|reply|respond|write))\b/i;
/** The same at the end of a message, or when they say nothing else. */
const SECOND_THOUGHT =
  /\b(?:no|nope|nah|nothing|what|what did you say|(?:hold|hang) on(?: an? \w+)?|not (?:right )?(?:now|yet)|do not (?:do|say) (?:it|that)|stop|forget|send|wait|do not)(?: (?:it|that|this|the|my|message|text|reply|please|thanks|sorry|now|off|korvel|eye))*\W*$/i;
/** An answer like any other */
const NO = /^no\W*$/i;
/** "Pardon?" is asked of the phone, and "uh, I don't know" is no answer yet. */
const ASKS_AGAIN = /^(?:(?:um|uh) )?(?:pardon(?: me)?|huh|excuse me|come again|say (?:that|it) again|hello\?)\W*$|^(?:um|uh|hm+),? i do not know\W*$/i;
/** Nobody writes these and nothing else. */
const TELLS_PHONE = /^(?:later|skip(?: it| this)?|(?:be )?quiet|stop talking|repeat(?: (?:it|that|the message))?)\W*$/i;

/** "Mom where is my shoe" comes from the back seat. */
const OF_CHILD = /(?<!\b(?:my|your|his|her|our|their) )\b(?:mom|mommy|mum|mummy|dad|daddy),? (?:where|what|when|why|who|how|can|could|are|is|do|look|he|she|i)\b/i;

type Order = 'send' | 'drop';

function orderOf({ act, words, isWish }: Clause, isAlone: boolean): Order | null {
  const order = without(words, HESITATION);
  if (act === 'forbids') return WRITES.test(order) ? 'drop' : null;
  // "I need to cancel" may be about the dinner.
  if ((!isWish && DROPS.test(order)) || (isAlone && STOPS.test(order))) return 'drop';
  return (act === 'wants' || isWish) && SENDS.test(order) ? 'send' : null;
}

/** The order that a sentence ends on, and what was dictated before it. */
function lastOrder(sentence: string): { order: Order; before: string } | null {
  const starts = [...sentence.matchAll(/[^\s,]+/g)].map(({ index }) => index);
  for (const start of starts.slice(-LONGEST_ORDER)) {
    const before = sentence.slice(0, start).replace(/[\s,]+$/, '');
    const rest = sentence.slice(start);
    const isPart = LEADS_ON.test(before) || (before && JOINED.test(rest));
    const clauses = isPart ? [] : readClauses(rest.replace(GO_AHEAD, ''));
    const order = clauses.length === 1 ? orderOf(clauses[0]!, !before) : null;
    if (order) return { order, before };
  }
  return null;
}

export interface Dictated {
  text: string;
  /** They have said that it may go, or that it may not: then there is no text. */
  isOver: boolean;
}

/** What was dictated so far with the next words, as they come when somebody draws breath. */
export function dictated(before: string, words: string): Dictated {
  if (callsEye(words) && readAnswer(withoutCall(words)) === 'no') return { text: '', isOver: true };
  const sentences = words.match(SENTENCE) ?? [];
  const last = lastOrder(sentences.at(-1) ?? '');
  if (last?.order === 'drop') return { text: '', isOver: true };
  const text = last && `${before} ${sentences.slice(0, -1).join('')}${last.before}`.trim();
  if (text) return { text, isOver: true };
  const isThinking = THINKS.test(words.replace(/[.!?…]+/g, ' '));
  return { text: isThinking ? before : `${before} ${words}`.trim(), isOver: false };
}

/** Whether some of a message may have been meant for the phone, so that its writer should hear it before anybody else. */
export const isDoubtful = (text: string): boolean => {
  const words = plainWords(text);
  return MAY_BE_ORDER.test(words) || OF_CHILD.test(words) || ASKS_AGAIN.test(words) || TELLS_PHONE.test(words) || (SECOND_THOUGHT.test(words) && !NO.test(words));
};
