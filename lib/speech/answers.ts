import { onlyPhrases } from './phrases.ts';
import { plainWords } from './plain-words.ts';

/** Between the words of an answer. */
const AROUND = ['thanks|please|then|so|now|korvel|eye', 'thank you', 'hey korvel'];
const CALL_OFF = [
  'no? nevermind|cancel',
  'no? never mind',
  'no? forget|cancel it|that',
  'no|nope|nah|stop',
  'do not',
  'stop it|that',
  'do not {deed} {that}?',
];
const FALSE_ALARM = [
  ...CALL_OFF,
  'cancel|stop|end|abort|undo {the}* sos|alarm|alert|emergency|call|countdown',
  'it|that|this? is|was? {also}* {the}* false alarm',
  'it|that|this? is|was? {also}* {the}* mistake|accident',
  '{we} did|do not {also}* mean|need it|that|to|help',
  '{we} am|are {also}* fine|good|okay|ok|alright',
  'no|not {the}* emergency',
  'by mistake|accident',
];
const NO = [
  ...CALL_OFF,
  'not now|really|yet|today',
  'not right now',
  'no need',
  'maybe? later',
  'skip|pass|dismiss|wrong {that}?',
  'it|that is|was fine|good|okay|ok|wrong',
  '{we} am|are fine|good|okay|ok|alright',
  '{we} am|are not {refusing}',
];
const PLAIN_YES = [
  'yes|yeah|yep|yup|sure',
  'reply|respond',
  'send it|that',
  'yes|yeah|yep|yup|sure {we}? would? like|love|want? to reply|respond',
  'yes|yeah|yep|yup|sure {deed} {that}?',
  'yes|yeah|yep|yup|sure take|bring {me} to? {that}',
];
const YES = [
  ...PLAIN_YES,
  'okay|ok|right|correct|exactly|definitely|absolutely',
  'of course',
  'go ahead',
  'go for it',
  'why not',
  'let us',
  'sounds good',
  'that? would be great|good|nice',
  '{we} do|am|would',
  'that|it is right|correct',
  '{deed} {that}?',
  'take|bring {me} to? {that}',
];

const anyThanks = onlyPhrases(...AROUND);
const says = (...rows: string[]) => {
  const phrase = onlyPhrases(...rows, ...AROUND);
  return (words: string) => phrase.test(words) && !anyThanks.test(words);
};
const [callsOff, callsFalse, declines, agrees, agreesPlainly] = [
  says(...CALL_OFF),
  says(...FALSE_ALARM),
  says(...NO),
  says(...YES),
  says(...PLAIN_YES),
];

const wordsOf = (said: string) =>
  plainWords(said)
    .replace(/[^\w\s']+/g, ' ')
    .trim();

/** The driver stops what is about to happen. A thank you doesn't. */
export const isCalledOff = (said: string): boolean => callsOff(wordsOf(said));

/** Nobody needs the help that is being called. */
export const isFalseAlarm = (said: string): boolean => callsFalse(wordsOf(said));

/** What somebody answers who has been asked for a yes or a no; null when they speak of something else. */
export function readAnswer(said: string): 'yes' | 'no' | null {
  const words = wordsOf(said);
  if (declines(words) || anyThanks.test(words)) return 'no';
  return agrees(words) ? 'yes' : null;
}

/** For what can't be taken back: "okay" and "right" are also said to others in the car. */
export const isPlainYes = (said: string): boolean => agreesPlainly(wordsOf(said));
