import { onlyPhrases } from './phrases.ts';
import { plainWords } from './plain-words.ts';
import { readSentence } from './sentence.ts';
import { isSettled } from './trouble.ts';
import { rows, signsIn } from './trouble-signs.ts';

/** Said around an answer, and none by themselves. */
const AROUND = [
  'thanks|please|then|so|now|korvel|eye|oh|uh|um|uhm|ah|er|oops|whoops|sorry|wait|hey|well|actually|listen|look|really|god|gosh|dear',
  'thank you',
  'my god',
];
/** Who agrees also urges, … */
const URGING = [
  'hurry up?',
  'quick|quickly|fast',
  'go there?',
  'and avoid {the}* tolls|traffic|highways',
  'let us {also}* stop|rest|go there|here?',
  '{we} {also}* want|need|like to stop|rest|go there|here?',
  'but not … …?',
];
/** … and who takes something back asks for it, or begins with a yes. */
const ASKING = ['yes|yeah|yep|okay|ok|alright', 'of course', 'can|could|would|will you', '{we} {also}* want|need|said|say to?', '{we} would like to'];
const CALL_OFF = [
  'nevermind|cancel',
  'never mind',
  'forget|cancel it|that',
  'no|nope|nah|stop',
  'stop it|that',
  'do not {deed}? {that}?',
];
const FALSE_ALARM = [
  ...CALL_OFF,
  'canceled|cancelled|abort',
  'cancel|stop|end|abort|undo {the}* emergency? it|that|this|sos|alarm|alert|emergency|call|countdown|message',
  // "Don't call the police" may be said by whom the driver fears.
  'do not {also}* call|ring|alert|notify|tell|send|get|start {the}* emergency? ambulance|911|999|sos|alarm|alert|call|anyone|anybody|them|it|that|help',
  'do not {also}* call|ring|alert|notify|send',
  'no ambulance|sos|alarm|alert|call',
  'turn|switch|call it|that off',
  'turn|switch {the}* sos|alarm|alert off',
  'turn|switch|call off {the}* sos|alarm|alert|ambulance',
  'stop sending|trying {the}* it|that|sos|alarm|alert?',
  '{we} {also}* take it|that back',
  '{we} did|do not {also}* say|call help|sos|that|for? help?',
  'it|that is|was {also}* nothing',
  'nothing {also}* happened|is wrong?',
  'it|that|this? is|was? {also}* {the}* false alarm',
  'it|that|this? is|was? {also}* {the}* mistake|joke',
  'it|that|this is|was {also}* on? {the}* radio|tv|movie|film|show|song|music|kids|game|video|toy|doll|prank',
  '{we} did|do not {also}* mean it|that',
  '{we} did|do not {also}* mean to {also}* call|do|say|start|press|ask {that}?',
  '{we} did|do not {also}* need|want {that}|{the}* help|{rescue}? anymore?',
  '{we}? am|was|are|were? {also}* kidding|joking|playing|laughing|pretending|singing {also}* around? too? hard|much?',
  // Others are comforted: "she's okay, it's okay"
  '{we}|everybody|everyone am|is|are|will all? {also}* be? all? fine|good|okay|ok|alright|right|safe',
  'nobody is|was|got hurt|injured',
  'no one is|was|got hurt|injured',
  'there? is? no|not {the}* emergency',
  'but no|not {the}* sos',
  'no help|{rescue} is? {needed}',
  '{the}* help|{rescue} is|are? not {needed}',
  'it|that? was? by mistake|accident',
];
const NO = [
  ...CALL_OFF,
  'nuh|uh uh',
  'not right? now|really|yet|today',
  'no need',
  'maybe? later',
  'skip|pass|dismiss|wrong {that}?',
  'it|that is|was fine|good|okay|ok|wrong',
  'yes|yeah|no? {we} am|are {also}* fine|good|okay|ok|alright',
  '{we} am|are not {refusing}',
  '{we} do|would|did not {also}* want|need|think? {that}|any|to|help?',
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
  'yes|yeah that one?',
  'please hurry|do? up?',
  'okay|ok|alright|right|correct|exactly|definitely|absolutely|mhm|mmhmm',
  'uh|mm|mmm|hm huh|hmm|hm|mm',
  '{we} {also}* guess|think|suppose|believe|hope so',
  'of course',
  'go ahead',
  'go for it',
  'why not',
  'let us go|do? {that}?',
  'good|great idea',
  'that? would be {also}* very? great|good|nice|lovely|kind|wonderful|perfect|helpful',
  '{we} would {also}* like|love that|it|to',
  '{we} do|would',
  'you can|may|should',
  'that|it is right|correct',
  // "Check, please" is said to a waiter.
  'do|report|save|reply|respond|start|send|find',
  '{deed} {that}',
  'take|bring {me} to? {that}',
  'if|when it|that|one|there is {also}* one? on|along {the}* way|route',
  'sure thing',
  'the nearest|closest one?',
];

/** They accept an offer, but for what can't be taken back others may say so of anything. */
const PRAISE = ['that? is|sounds? {also}* very? perfect|great|lovely|brilliant|cool|good|nice|fine|awesome|excellent|wonderful|amazing|fantastic'];

type Says = (words: string) => boolean;
const says = (rows: string[], ...around: string[]): Says => {
  const phrase = onlyPhrases(...rows, ...AROUND, ...around);
  const idle = onlyPhrases(...AROUND, ...around);
  const own = onlyPhrases(...rows);
  return (words: string) => phrase.test(words) && (!idle.test(words) || own.test(words));
};
const [callsOff, callsFalse, declines, agrees, accepts, agreesPlainly] = [
  says(CALL_OFF),
  says(FALSE_ALARM, ...ASKING),
  says(NO),
  says(YES, ...URGING),
  says([...YES, ...PRAISE], ...URGING),
  says(PLAIN_YES),
];

const wordsOf = (said: string) =>
  plainWords(said)
    .replace(/[^\w']+/g, ' ')
    .replace(/\bany more\b/gi, 'anymore')
    .trim();

/** The driver stops what is about to happen. A thank you doesn't. */
export const isCalledOff = (said: string): boolean => callsOff(wordsOf(said));

/** The same for what has begun, in words that are about nothing else: not "cancel the route". */
export const isTakenBack = (said: string): boolean => callsFalse(wordsOf(said));

/** What takes back whatever else is said with it, unless it is forbidden or about something else. */
const TAKES_BACK = /\b(?:cancel(?! (?:aloud|(?:the|my|our|your|his|her) (?!sos|alarm|alert|call|emergency|countdown)))|false alarm)\b/i;
const KEEPS =
  /\b(?:not|never|nobody|dare)(?: (?:you|dare|let|him|her|it|them|anyone|anybody|want|need|going|ever|please|to|me|us|even|try|just|an?|the))* (?:cancel|stop|end|abort|false alarm)\b|\bis no false alarm\b|\bno[,.!]+ (?:an? )?(?:ambulance|sos|help|emergency)\b/i;

/** "No!" and "stop!" may be cried at an attacker: they count when they are said once and alone. */
const BARE = onlyPhrases('no|nope|nah|do|not|it|that|oh|please|god|my|hey|wait', 'stop {also}*', ...ASKING);
const ONCE = /^(?:(?:uh|um|wait|hey|korvel|yes|yeah|okay|ok|of course) )*(?:no|nope|nah|stop(?: it| that)?|(?:do )?not)(?: korvel)?$/i;
const isCried = (words: string) => BARE.test(words) && !ONCE.test(words);

/**
 * Nobody needs the help that is being called. Whoever still tells of trouble does: an alert too many is explained by a call,
 * one too few may cost a life.
 */
export function isFalseAlarm(said: string): boolean {
  const words = wordsOf(said);
  if (KEEPS.test(plainWords(said)) || isCried(words)) return false;
  if (callsFalse(words)) return true;
  const isRegretted = TAKES_BACK.test(words) || (!INSISTS.test(words) && plainWords(said).split(NEXT_PART).some(takesBack));
  return isRegretted && !readSentence(said).help;
}

/** "It's nothing, I only dropped my phone": a reason changes nothing, unless it is one to come. */
const NEXT_PART = /[,.;!?]+ ?| (?=(?:i|it|we|that|because) )/i;
/** "I'm okay, it's my husband" */
const INSISTS = /\b(?:but|hurry|anyway|still|please|it is (?:not me|my|our|him|her|them|he|she)|(?:he|she|they|my \w+) (?:is|are) not)\b/i;
const takesBack = (part: string) => callsFalse(part) && !BARE.test(part);

const onlyAround = onlyPhrases(...AROUND);
const isThanks = (words: string) => /\bthank/i.test(words) && onlyAround.test(words);

/** What is said and nothing else, if it answers a yes or a no; null when they speak of something else. */
export function readAnswer(said: string): 'yes' | 'no' | null {
  const words = wordsOf(said);
  if (declines(words) || isThanks(words)) return 'no';
  return agrees(words) ? 'yes' : null;
}

const BEGINS = '^(?:(?:oh|uh|um|well|hell|heck|god|my|okay|ok|please|actually|korvel|hey) )*';
const BEGINS_NO = new RegExp(`${BEGINS}(?:(?:yes|yeah) )?(?:no|nope|nah)\\b(?! (?:one|idea|problem|doubt|wonder|matter|worries|kidding)\\b)`, 'i');
const BEGINS_YES = new RegExp(`${BEGINS}(?:yes|yeah|yep|yup)\\b`, 'i');
/** "Absolutely not", but not "he did not" */
const ENDS_NO = /^(?:\w+ ){0,3}?(?:(?<!\b(?:is|are|was|were|has|have|had|did|does|can|could|will|or|why) )not|no|nope|nah|no way)$/i;

/** The same of somebody who has just been asked: their first and last words decide, whatever reasons they give. */
export function readReply(said: string): 'yes' | 'no' | null {
  const words = wordsOf(said);
  const answer = readAnswer(said);
  if (answer || !(BEGINS_NO.test(words) || ENDS_NO.test(words))) return answer ?? (accepts(words) ? 'yes' : null);
  return readSentence(said).help ? null : 'no';
}

const REFUSAL = [
  ...FALSE_ALARM,
  'nuh|uh uh',
  'no need|way',
  'not right? now|really|yet|today',
  'of? course|absolutely|definitely|certainly|probably|hell|heck not|no',
  '{we} do not {also}* want|need? anything|anyone|anybody?',
  'that is {also}* fine|okay|ok|alright',
];
/** What is said behind a no by whoever needs no help: nothing is wrong, it is small, or others or they themselves see to it. */
const REASONS = [
  'do not worry',
  'all good|fine',
  '{the}* {sufferer}|it|that|this|everything {is} {also}* all? {unharmed}|breathing|awake',
  'it {is}|went out|over|done',
  'it|that|this {is} just|only my|our {person}',
  'call|get {the}* tow truck',
  '{we}? {is}? {also}* {slight}',
  '{we} {is} almost|nearly|already home|there|back',
  '{we} can|will|know how? to? {also}* handle|manage|fix|change|do {that}? {the}* {machine}|{part}? myself|ourselves?',
  '{we} got|have it|everything|this under control',
  '{we} {also}* have|got|found|took|used {the}* {remedy}|{medicine}',
  '{sufferer} {also}* put|got|coughed|spit|spat it out|up',
  '{sufferer} {also}|already* called',
  'my|our {relative} {is} {also}* coming|on|here the|his|her|their? way?',
];
/** "Just a scratch", but not "just a knife" */
const SMALL = ['it|that|this? {is}? just|only a|an|some … …?', 'it|that|this {is} just|only …'];
const GRAVE = rows('{sufferer}|{victim}|{harm}|{weapon}|{core}|{body}|{sore}|{stricken}|{symptom}|{ablaze}|{stuck}|{rescue}|{helper}|{medicine}|worse|dark');
const GOES_ON = /\b(?:just|only) \w+ing$/i;
const [refuses, isReason, isSmall] = [REFUSAL, [...REFUSAL, ...REASONS], [...REFUSAL, ...REASONS, ...SMALL]].map((all) => says(all, ...ASKING)) as [Says, Says, Says];

/** "No, no!" and "stop it!" are cried at somebody else. */
export function isCry(said: string): boolean {
  const words = wordsOf(said);
  return /\bstop(?: it| that)?$/i.test(words) || isCried(words);
}
const LEADING_NO = /^(?:(?:no|nope|nah) )+/i;

/** Whether somebody says nothing but that they need no help. */
function needsNone(words: string): boolean {
  if (isCry(words) || KEEPS.test(words)) return false;
  if (refuses(words) || isThanks(words)) return true;
  return BEGINS_NO.test(words) && (isReason(words) || (isSmall(words) && !GOES_ON.test(words) && !signsIn(words.replace(LEADING_NO, '')).has(GRAVE)));
}

/** A yes to help, and nothing else: "yes, my mommy", "yes, send an ambulance" */
export const wantsHelp = onlyPhrases(
  'yes|yeah|yep|yup',
  'please|korvel|eye|oh|uh|um|my|god|now|hurry|quick|quickly',
  'of course',
  'sure|okay|definitely|absolutely',
  'thank you',
  '{we} do',
  'do|start|send|call|get|help {that}|him|her|me|us|someone|somebody?',
  'for? {the}* {rescue}',
  'for|my|our {the}* {person}',
);

/** "My wife does", "not me, my wife", "no, for my wife", "no wait yes", "please hurry" */
const OTHER_YES = [
  /\b(?:(?:he|she|they|my \w+) (?:does|do)|not (?:for )?me (?:but )?(?:(?:for )?my \w+|him|her|them|he|she)|no (?:it is )?for (?:my \w+|him|her|them))$/i,
  /\bno\b.*\b(?:yes|yeah)(?: please)?$/i,
  /^(?:(?:please|oh|god|just) )*(?:hurry|quick|quickly)(?: up)?(?: please)?$/i,
];
/** Said of trouble by whoever has none. */
const IS_PLAY = /\b(?:yeah right|(?:just|only) (?:an?|my|our|some)|laugh\w*|joking|kidding|playing|movie|game|show|tv)\b/i;

/**
 * The same where somebody may need help. Only who says nothing but that they need none, or what they want instead, has
 * refused it: a no may be a cry, and whoever says anything else is asked again.
 */
export function readHelpReply(said: string): 'yes' | 'no' | 'unclear' {
  const words = wordsOf(said);
  const { help, clauses, route } = readSentence(said);
  if (/\bnot?(?: an)? sos\b/i.test(words) && isFalseAlarm(said)) return 'no';
  if (help === 'called' || OTHER_YES.some((yes) => yes.test(words))) return 'yes';
  // "Somebody already called 911"
  if (clauses.some(isSettled) && clauses.every((clause) => isSettled(clause) || refuses(wordsOf(clause.words)))) return 'no';
  if (!help && needsNone(words)) return 'no';
  // "No, I need a tow truck"
  if (BEGINS_NO.test(words)) return !help && (route?.isPlain || route?.isSearch) ? 'no' : 'unclear';
  // Who only repeats what is wrong has answered, too.
  const isYes = help || agrees(words) || (BEGINS_YES.test(words) && wantsHelp.test(words));
  return isYes && !IS_PLAY.test(words) ? 'yes' : 'unclear';
}

/** For what can't be taken back: "okay" and "right" are also said to others in the car. */
export const isPlainYes = (said: string): boolean => agreesPlainly(wordsOf(said));
