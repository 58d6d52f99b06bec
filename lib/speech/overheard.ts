import { isCalledOff, isPlainYes, readReply } from './answers.ts';
import { phrases } from './phrases.ts';
import { plainWords } from './plain-words.ts';

/** So long after a question a yes still answers it. */
const REPLIES_WITHIN_MS = 5000;
/** "Do you want some gum", "can you pass me the water": nobody says yes to "what road is this". */
const YES_OR_NO = phrases('{greeting}* {aux} not? {subject}', '{greeting}* want some|a|any|to');

/** Whether somebody else in the car waits for a yes or a no now. */
const awaitsAnswer = (said: string) => YES_OR_NO.test(plainWords(said).split(/[,.!?]+ ?/).findLast(Boolean) ?? '');

/**
 * Tells answers to the Eye's question from those that people in the car give each other. An answer belongs to the last
 * question that was asked. Once others talk, and for what can't be taken back, it takes a plain yes or no: "of course" and
 * "go ahead" are also said to them.
 */
export function answersTo({
  isFinal = false,
  isVital = false,
  read = readReply,
}: {
  isFinal?: boolean;
  /** Somebody may be in danger: every yes counts. */
  isVital?: boolean;
  read?: (said: string) => string | null;
}): (words: string, now: number) => boolean {
  let hasOthers = isFinal;
  let othersWaitUntil = 0;
  return (words, now) => {
    const answer = read(words);
    const isTheirs = now < othersWaitUntil;
    othersWaitUntil = !answer && awaitsAnswer(words) ? now + REPLIES_WITHIN_MS : 0;
    hasOthers ||= !answer || isTheirs;
    return answer !== null && !isTheirs && (isVital || !hasOthers || isPlainYes(words) || isCalledOff(words));
  };
}
