import { plainWords } from './plain-words.ts';
import { onlyPhrases, phrases } from './phrases.ts';

export interface Clause {
  /** What the speaker does with it. "Can you open the map" wants something, as "open the map" does. */
  act: 'wants' | 'asks' | 'forbids' | 'tells';
  /** Without greeting and politeness: "open the map". */
  words: string;
  /** They say what they would like, and leave it to the listener: "I want to go home", "let's go home", "can we go home". */
  isWish: boolean;
  /** They say please. */
  isPolite?: boolean;
}

const HESITATION = onlyPhrases('{hesitating}');
const GREETING = phrases('{greeting}');
const GREETINGS = phrases('{greeting}*');
/** "Car is on fire" calls nobody, and "no help is coming" says no to nothing. */
const AS_IT_STANDS = /^car (?:mode|has|will|does|did|(?:is|was) (?!there\b|it\b|this\b|that\b))|^no (?:one|(?:help|ambulance|police|doctor) (?:is|are|has|came|here))\b/i;
const POLITE_END =
  /(?:[\s,]+(?:please|thanks|thank you|(?:hey )?korvel(?: eye)?)|, ?(?:okay|ok)| (?<!\b(?:my|our|an?|the|to|for|oh|your|his|her) )(?:dear|darling|sweetheart|buddy|mate|pal|dude))$/i;
const PLEASE = /\bplease\b/i;
const IF_YOU_CAN =
  /[\s,]+(?:(?:(?:if|as (?:fast|quickly|soon) as) )?(?:possible|you (?:can|could|would|do not mind))|if (?:that|it) is (?:okay|ok|all right|alright|fine|not too much (?:trouble|to ask)))$/i;
/** "Take me home, would you" */
const ASKED_AFTER = /(?<!\b(?:wh\w+|how|if|that|and|or|but|so|as|than)),? (?:would|will|could|can)(?: not)? you$/i;

const CAN_YOU = phrases(
  'can|could|would|will you|somebody|someone|anybody|anyone {also}*',
  '{we} {also}* want|need|like you to',
  '{we} would {also}* like|love|prefer you to',
  'why do not you',
  'would|do you mind',
  'would|is it be? possible for? you? to',
  'do you think you can|could',
  '{we} am|are|was|were? {also}* wondering|wonder|hoping|hope if? you can|could|would',
  '{we} would {also}* be? {grateful} it? if you can|could|would',
  'it would be {kind} if you can|could|would',
  'if you can|could|would',
  'can|could|would|will? you? {courteous}',
  '{may} {we} ask you to',
  '{we} would like to ask you to',
  'go ahead and',
);
const HELP_ME = phrases('help {me} to?');
const HELP = phrases('help');
const SENSE = phrases('{sense}');
const DO = phrases('{go}|{fetch}|report');
const LOOK_FOR = phrases('{find}');

const TELL_ME = phrases(
  'tell|show|give|inform|explain {me}?',
  'do you {also}* know|see?',
  '{we} {also}* want|need|would like|love? to know',
  '{we} am|are|was|were? {also}* wonder|wondering',
  'find out',
  'see|check',
  'let {me} know|see|check',
  'any idea',
);
/** "Do you know a good restaurant?" */
const KNOW_OF = phrases('do you {also}* know|have|see of?', 'any chance|idea if? there is');
const SHOW_WHERE = /^show (?:me|us) where (?!(?:he|she|it|they|that|this|you|I|we) )(.+) (?:is|are)$/i;
const THING = phrases('{the}', '{quick}* {way}');
/** "The fastest way home" */
const WAY_ALONE = phrases('the|a {quick}* {way} home|{to}');
const ASKING = phrases('{asking}');
const QUESTION = phrases('{wh}', '{aux} not? {subject}', 'is|are|was|were|does|did|has', 'any|anything|anybody|anyone');

const FORBIDS = phrases(
  'do not|never {also}* want|need|have? you? to?',
  '{we} {also}* do|did|would not {also}* want|need|have|like you? to?',
  'there? is? no need to|for?',
  'no {rescue}|{harm}|{accident}',
);
/** "No help needed", "no, no help, thanks"; but "no, help!" and "no no help" are cries. */
const NEEDS_NONE =
  /^(?:(?:oh|okay|ok|hey|well|korvel|eye|yes|yeah|no|nope|nah|thanks|thank you)[\s,]+)*no (?:more )?(?:help|assistance|ambulance|police|doctor|sos) (?:(?:is|was) )?(?:needed|required|necessary|wanted)\b|^(?:(?:oh|okay|ok|no|nope|nah), )*no help(?:,? (?:thanks|thank you))?$/i;
/** "No, gas" doesn't do without it. */
const NO_PAUSE = /^no, /i;
const WISHES = phrases(
  'let us|me',
  'why do not we',
  '{we} {also}* {want} {also}* {me}? to',
  'need|want|got|have {also}* to',
  '{the}? {relative} {also}* wants|want|needs|need to',
  '{we} {also}* must|should',
  '{we} had better',
  'it? is? time to',
  '{we} am|are|was|were {also}* {seeking} to',
  '{we}? am|are? {also}* ready to',
);
const TO = phrases('{to}');
const MAY_WE = phrases('{may} {we} {also}*');

/** Whoever tells of something begins with it; who wants something done begins with that. */
const TELLS = phrases(
  '{subject}',
  'need|want|looking|searching|trying|craving|going',
  '{joining}',
  '{fine}* {place} {place}* {is}',
  '… is|are|was|were|has|have|had|will|would|can|could|did|does|said|says',
);

/** A dot behind these ends no sentence. */
const SENTENCE = /(?:(?<=\b(?:st|mt|dr|ft|ave|rd|blvd|mr|mrs|ms))\.|\.(?=\w)|[^.!?;:])+[.!?;:]*/gi;

const NEW_SUBJECT = phrases(
  '{joining}* please? {pronoun} …',
  '{joining}* let us|me',
  '{joining}* please',
  '{place} {way}|{near}',
  '{the}? {near} {place}',
  'any|anything|anywhere',
  'the …? … {aux}',
  '{joining}* what|where|how',
  '{joining}* which {place}|{somewhere}|{way}|one',
  '{joining}* {aux} not? {subject}',
  '{asking} {aux}',
  'if|because|when',
);
const NEW_DEED = phrases('{greeting}* {joining}* {also}* {lead}|{find}|{fetch}|{go}|{order}|avoid');
const CAN_YOU_ANEW = phrases('can|could|would|will you …', 'where is|are|can', 'what is {the}* {near}|{quick}', 'how do {we} {go}');
/** "Take me home I am tired": some engines write no pauses. */
const TELLS_MORE = phrases('i|we|he|she|they|it|there {aux}|need|want|just', '{my} {relative} {aux}');
/** "Before we go home I want to stop at the bank" */
const CONDITION = phrases('before|after|when|if|while|since|because|as {pronoun} …');
const WANTS_MORE = phrases('{we} {also}* {want}');
/** Nothing else is put so, unless the words before it lead there: "I want you to take me home" */
const LEAD_HOME = phrases('{lead} {me} back? home|there|{to}');
const ASKS_SOMEBODY =
  /(?:^|\s)(?:\w+ly|to|and|or|not|always|never|also|please|just|then|really|can|could|will|would|should|might|must|do|does|did|let|let us|you|he|she|they|it|i|we|who|that|him|her|them|which|people|korvel|eye|car|hey|ok|okay|(?:my|our) \w*(?:wife|husband|son|daughter|mom|mum|dad|mother|father|brother|sister|friend|boss|uncle|aunt))$/i;
/** "I forgot my bag I need to go home" */
const HAS_TO_GO = phrases('{we} {also}* need|have|got to {go} back? home|{to}');
const TOLD = phrases('{we} … …');
const LEAD_ME = phrases('stop|end|cancel {the}* route|navigation', 'find|locate|show {me}? {the}|{near}|{goods}|{place}');
/** Its end is looked at first, once. */
const STATE = /^(?!.* (?:to|will|can|could|would|and|or|you|not|always|please)$).*\b(?:am|is|are|was|have|has|needs?|wants?)\b.* \S+$/i;
/** "On the way home find a bakery" */
const OPENING = /^(?:on|before|after|without|avoiding|while) \S+ ?.*(?<! (?:to|and|or|not|always|please|the|my|we|i|you|can|could|will))$/i;
const DEED = phrases('{greeting}* {lead}|{find}|{go}|help|call|stop {me}?');
const LEADS_ON =
  /(?:^|[\s,])(?:who|what|where|when|why|which|how|if|and|but|so|or|of|to|me|us|know|as|far|fast|long|much|many|please|hey|korvel|eye|car|wonder|wondering)$/i;

/** Where somebody begins anew within a sentence: behind a pause, a joining word, or nothing but their last word. */
function beginsAnew(before: string, rest: string): boolean {
  if (before.endsWith(',')) return NEW_SUBJECT.test(rest) || NEW_DEED.test(rest);
  if (WANTS_MORE.test(rest) && CONDITION.test(before)) return true;
  if (TELLS_MORE.test(rest) && DEED.test(before))
    return !/\b(?:somewhere|place|if|whether|that|who|what|where|when|which|how|because)$/i.test(before);
  if (LEAD_ME.test(rest) && (STATE.test(before) || OPENING.test(before))) return true;
  if (/^\w+ (?:me|us)\b/i.test(rest) && LEAD_HOME.test(rest)) return before !== '' && !ASKS_SOMEBODY.test(before);
  if (/^(?:i|we) /i.test(rest) && HAS_TO_GO.test(rest)) return TOLD.test(before) && !LEADS_ON.test(before);
  if (CAN_YOU_ANEW.test(rest)) return !LEADS_ON.test(before);
  return JOINS.test(rest) && (JOINED_SUBJECT.test(rest) || JOINED_DEED.test(rest));
}
/** "Would you be so kind and take me home" */
const COURTESY = phrases('{greeting}* can|could|would|will? you? be so? {kind}|a|an? {kind}?');
const WOULD_YOU = onlyPhrases('can|could|would|will not? you');
const JOINS = phrases('and|but|so|because|while|since|then');
const JOINED_SUBJECT = phrases('{joining} {joining}* now? {pronoun} …', '{joining} {wh} {aux}|{place}', '{joining} let us|me');
const JOINED_DEED = phrases(
  'and|but|then {also}* need|want|have|got to',
  'and|but need|want {the}',
  'and|then then? {lead}|{find}|{go}|show|give|call|stop|avoid|report|play|turn|cancel',
);

/** So many letters tell it. */
const BEGINNING = 50;

function split(sentence: string): string[] {
  const parts: string[] = [];
  let from = 0;
  for (const { index } of sentence.matchAll(/ (?=\S)/g)) {
    const [before, rest] = [sentence.slice(from, index), sentence.slice(index + 1, index + BEGINNING)];
    if (!beginsAnew(before, rest) || COURTESY.after(before) === '' || WOULD_YOU.test(rest)) continue;
    parts.push(sentence.slice(from, index));
    from = index + 1;
  }
  return [...parts, sentence.slice(from)];
}

function withoutPolite(text: string): string {
  const rest = CAN_YOU.after(text);
  if (rest && (!SENSE.test(rest) || LOOK_FOR.test(rest))) return withoutPolite(rest);
  const helped = HELP_ME.after(text);
  return helped && DO.test(helped) ? helped : text;
}

function withoutEnd(text: string): string {
  const rest = text.replace(POLITE_END, '').replace(IF_YOU_CAN, '').replace(ASKED_AFTER, '');
  return rest === text ? text.replace(/[\s,]+$/, '') : withoutEnd(rest);
}

function ungreeted(text: string): string {
  // Most of them are over at once.
  const greeting = /\b(?:car|no) /i.test(text) ? GREETING : GREETINGS;
  const rest = AS_IT_STANDS.test(text) ? null : greeting.after(text);
  return rest === null || rest === text ? text : ungreeted(rest);
}

function readClause(part: string, isQuestion: boolean, isPolite: boolean): Clause | null {
  if (NEEDS_NONE.test(part)) return { act: 'forbids', words: part.slice(part.toLowerCase().lastIndexOf('no ')), isWish: false, isPolite };
  const said = withoutEnd(FORBIDS.test(part) && !NO_PAUSE.test(part) ? part : ungreeted(part));
  const clause = (act: Clause['act'], words: string, isWish = false): Clause => ({ act, words, isWish, isPolite });
  const text = withoutPolite(said);
  const told = TELL_ME.after(text);
  const [, shown] = SHOW_WHERE.exec(text) ?? [];
  const forbidden = AS_IT_STANDS.test(text) ? null : FORBIDS.after(text);
  // Who asks anybody to help may want it with the dishes.
  const isFavour = text !== said && HELP.test(text);
  const wished = WISHES.after(text);
  const asked = MAY_WE.after(text);
  if (!text || HESITATION.test(text)) return null;
  if (shown) return clause('wants', `find ${shown}`);
  if (told && ASKING.test(told)) return clause('asks', told);
  const sensed = CAN_YOU.after(text);
  if (sensed && TELL_ME.test(sensed)) return clause('asks', TELL_ME.after(sensed)!);
  const known = KNOW_OF.after(text);
  if (known && THING.test(known)) return clause('asks', `is there ${known}`);
  if (forbidden !== null) return clause('forbids', forbidden);
  // "Let me out" asks to be freed.
  if (wished && !/^out\b/i.test(wished)) return clause('tells', wished, true);
  if (asked || isFavour) return clause('asks', asked ?? text, true);
  if (QUESTION.test(text)) return clause('asks', text);
  if (WAY_ALONE.test(text)) return clause('wants', text);
  if (TELLS.test(text)) return clause(isQuestion ? 'asks' : 'tells', text);
  // "To the airport?" only asks whether somebody else has said so.
  return clause(isQuestion && !isPolite && TO.test(text) ? 'asks' : 'wants', text);
}

/** "You should find a job and go to evening classes": what is joined to a statement is part of it. */
const belongsTo = (part: string, before: Clause) => /^(?:and|then) /i.test(part) || /^you\b/i.test(before.words);

/** Nobody says more to the Eye at once: this is company, or the radio. */
const MOST_CLAUSES = 4;

/** The parts of what was said that each do one thing; none of a speech. */
export function readClauses(said: string): Clause[] {
  const clauses: Clause[] = [];
  for (const sentence of plainWords(said).match(SENTENCE) ?? []) {
    let before: Clause | undefined;
    const parts = split(sentence.replace(/[\s.!?;:,]+$/, '').trim());
    for (const [at, part] of parts.entries()) {
      const clause = readClause(part, at === parts.length - 1 && sentence.includes('?'), PLEASE.test(sentence));
      if (!clause) continue;
      const isPart = clause.act === 'wants' && before && belongsTo(part, before);
      before = isPart ? { ...clause, act: before!.act, isWish: before!.isWish } : clause;
      if (clauses.push(before) > MOST_CLAUSES) return [];
    }
  }
  return clauses;
}
