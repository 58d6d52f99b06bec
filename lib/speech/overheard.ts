import { isCalledOff, isPlainYes, readHelpReply, readReply, wantsHelp } from './answers.ts';
import { phrases } from './phrases.ts';
import { plainWords } from './plain-words.ts';
import { readSentence } from './sentence.ts';
import { readHelp } from './trouble.ts';

const NOW = phrases('…* {ongoing}');
/** "My wife's collapsed" */
const IS_DONE = /'s \w+ed\b/i;
const PAST = phrases('…* {past}');
const ENDS_PAST = /\w{2}(?<!e)ed\b/i;
const isOver = (words: string) => !NOW.test(words) && !IS_DONE.test(words) && (PAST.test(words) || ENDS_PAST.test(words));
/** "I broke my arm in third grade": what has just happened here is told without another time or place. */
const SETTING = phrases('there was|were', '…* {setting}');
const PLACE = phrases('…* in|at|on|over|from|to|during …');
const HERE = phrases('…* in|at|on|over|from|to {the}* {obstacle}|{machine}|{part}|{body}|{lonely}|{dose}|{victim}', '…* in front');
/** "You should call the police if it happens again" is advice for another time. */
const NOT_YET = phrases('…* {anotherDay}', 'you should', '…* call|phone|ring the doctor');
const isStory = (words: string) => NOT_YET.test(words) || (isOver(words) && (SETTING.test(words) || (PLACE.test(words) && !HERE.test(words))));

/**
 * Whether somebody may need help whose words were meant for others: people in a car tell each other of much that is over.
 * Of those they say when or where it was.
 */
export function mayNeedHelp(said: string): boolean {
  const { help, clauses } = readSentence(said);
  return help === 'called' || (help === 'likely' && clauses.some((clause) => readHelp(clause) && !isStory(clause.words)));
}

const SAYS_YES = /\b(?:yes|yeah|yep|yup)\b|\bplease (?:hurry|be quick|quick)\b|\bhurry(?: up)? please\b/i;
/** "My wife does" */
const FOR_OTHERS = phrases('my|our {person} does|do');
const BEGINS_NO = /^\W*(?:no|nope|nah)\b/i;

/**
 * An answer to whether they need help, where that was asked for overheard words: a yes that goes on about something else
 * is meant for others, too, and so is what neither begins with a no nor tells of trouble.
 */
export function readOverheardReply(said: string): ReturnType<typeof readHelpReply> | null {
  const words = said.replace(/[.!?]+/g, ' ');
  if ((SAYS_YES.test(words) && wantsHelp.test(words)) || FOR_OTHERS.after(words) === '') return 'yes';
  const reply = readHelpReply(said);
  return reply === 'no' || mayNeedHelp(said) || BEGINS_NO.test(said) ? reply : null;
}

/** So long after a question a yes still answers it. */
const REPLIES_WITHIN_MS = 5000;
const BARE_YES = /^\W*(?:(?:yes|yeah|yep|yup|sure)\b\W*)+$/i;
/** "Do you want some gum", "can you pass me the water": nobody says yes to "what road is this". */
const YES_OR_NO = phrases('{greeting}* …? {aux} not? {subject}', '{greeting}* …? want some|a|any|to');
const WHICH = phrases('{greeting}* {wh}');
/** "I need to pee, mommy", "look mom" */
const ASKS_PARENT = /(?<!\b(?:my|your|his|her|our|their) )\b(?:mom|mommy|mama|mum|mummy|dad|daddy|papa)\b/i;

/** Whether somebody else in the car waits for a yes or a no now. */
function awaitsAnswer(said: string): boolean {
  const last = plainWords(said).split(/[,.!?]+ ?/).findLast(Boolean) ?? '';
  return ASKS_PARENT.test(said) || (!WHICH.test(last) && (YES_OR_NO.test(last) || /\?\W*$/.test(said)));
}

/**
 * Tells answers to the Eye's question from those that people in the car give each other. An answer belongs to the last
 * question that was asked. Once others talk, and for what can't be taken back, it takes a plain yes or no: "of course" and
 * "go ahead" are also said to them.
 */
export function answersTo({
  isFinal = false,
  isVital = false,
  isSent = false,
  read = readReply,
}: {
  isFinal?: boolean;
  /** Somebody may be in danger: every yes counts. */
  isVital?: boolean;
  /** What they say next goes to somebody else: behind any talk a bare yes may answer that. */
  isSent?: boolean;
  read?: (said: string) => string | null;
}): (words: string, now: number) => boolean {
  let hasOthers = isFinal;
  let othersWaitUntil = 0;
  let isAsked = false;
  return (words, now) => {
    const answer = read(words);
    // A cry is nobody's answer.
    const isTheirs = answer !== 'unclear' && now < othersWaitUntil && (isAsked || BARE_YES.test(words));
    isAsked = !answer && awaitsAnswer(words);
    othersWaitUntil = isAsked || (!answer && isSent) ? now + REPLIES_WITHIN_MS : 0;
    hasOthers ||= !answer || isTheirs;
    return answer !== null && !isTheirs && (isVital || !hasOthers || isPlainYes(words) || isCalledOff(words));
  };
}
