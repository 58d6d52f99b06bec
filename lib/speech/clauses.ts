import { plainWords } from './plain-words.ts';
import { after, phrases, without } from './phrases.ts';

export interface Clause {
  /** What the speaker does with it. "Can you open the map" wants something, as "open the map" does. */
  act: 'wants' | 'asks' | 'forbids' | 'tells';
  /** Without greeting and politeness: "open the map". */
  words: string;
  /** They say what they would like, and leave it to the listener: "I want to go home", "let's go home", "can we go home". */
  isWish: boolean;
}

const GREETING = phrases('{greeting}');
const POLITE_END = /(?:[\s,]+(?:please|thanks|thank you|(?:hey )?korvel(?: eye)?)|, ?(?:okay|ok))$/i;

const CAN_YOU = phrases(
  'can|could|would|will you|somebody|someone|anybody|anyone {also}*',
  '{we} {also}* want|need|like you to',
  '{we} would {also}* like|love|prefer you to',
  'why do not you|we',
  'would|is it be? possible for? you? to',
  'do you think you can|could',
  '{we} am|are|was|were? wondering|wonder if you can|could',
  'go ahead and',
);
const HELP_ME = phrases('help {me} to?');
const SENSE = phrases('{sense}');
const DO = phrases('{go}|{fetch}|report');

const TELL_ME = phrases('tell|show|give|inform {me}?', 'do you {also}* know|see?', '{we} {also}* want|need|would like|love? to know', '{we} am|are? wonder|wondering', 'find out', 'any idea');
const ASKING = phrases('{asking}');
const QUESTION = phrases('{wh}', '{aux} not? {subject}', 'is|are|was|were|does|did|has', 'any|anything|anybody|anyone');

const FORBIDS = phrases(
  'do not|never {also}* want|need|have? you? to?',
  '{we} {also}* do|did|would not {also}* want|need|have|like you? to?',
  'there? is? no need to|for?',
  'no {rescue}|{harm}|{accident}',
);
const WISHES = phrases('let us|me', '{we} {also}* {want} {also}* to', '{we} {also}* must|should|had better', '{we} am|are {also}* {seeking} to');
const MAY_WE = phrases('{may} {we} {also}*');

/** Whoever tells of something begins with it; who wants something done begins with that. */
const TELLS = phrases('{subject}', '{joining}', '\\w+ is|are|was|were|has|have|had|will|would|can|could|did|does|said|says');

/** A dot behind these ends no sentence. */
const SENTENCE = /(?:(?<=\b(?:st|mt|dr|ft|ave|rd|blvd|mr|mrs|ms))\.|\.(?=\w)|[^.!?;:])+[.!?;:]*/gi;

const NEW_SUBJECT = phrases('{joining}* please? {pronoun} \\w+', '{joining}* let us|me', '{joining}* please', '{joining}* {aux} not? {subject}', '{asking} {aux}', 'if|because|when');
const NEW_DEED = phrases('{greeting}* {joining}* {also}* {lead}|{find}|{fetch}|{go}|call|stop|avoid|report|play|turn|cancel');
const CAN_YOU_ANEW = phrases('can|could|would|will you', 'where is|are|can');
/** "Take me home I am tired": some engines write no pauses. */
const TELLS_MORE = phrases('i|we|he|she|they|it {aux}|need|want|just');
const DEED = phrases('{greeting}* {lead}|{find}|{go}|help|call|stop {me}?');
const LEADS_ON = /(?:^|[\s,])(?:who|what|where|when|why|which|how|if|and|but|so|or|of|to|me|us|know|as|far|fast|long|much|many|please|hey|korvel|eye|car|wonder|wondering)$/i;

/** Where somebody begins anew within a sentence: behind a pause, a joining word, or nothing but their last word. */
function beginsAnew(before: string, rest: string): boolean {
  if (before.endsWith(',')) return NEW_SUBJECT.test(rest) || NEW_DEED.test(rest);
  if (TELLS_MORE.test(rest) && DEED.test(before)) return !/\b(?:somewhere|place)$/i.test(before);
  if (CAN_YOU_ANEW.test(rest)) return !LEADS_ON.test(before);
  const joined = JOINS.exec(rest);
  return joined !== null && (JOINED_SUBJECT.test(rest) || JOINED_DEED.test(rest));
}
const JOINS = phrases('and|but|so|because|while|since|then');
const JOINED_SUBJECT = phrases('{joining} {joining}* {pronoun} \\w+', '{joining} let us|me');
const JOINED_DEED = phrases('and|then then? {lead}|{find}|{go}|show|give|call|stop|avoid|report|play|turn|cancel');

function split(sentence: string): string[] {
  const parts: string[] = [];
  let from = 0;
  for (const { index } of sentence.matchAll(/ (?=\S)/g)) {
    if (!beginsAnew(sentence.slice(from, index), sentence.slice(index + 1))) continue;
    parts.push(sentence.slice(from, index));
    from = index + 1;
  }
  return [...parts, sentence.slice(from)];
}

function withoutPolite(text: string): string {
  const rest = after(text, CAN_YOU);
  if (rest && !SENSE.test(rest)) return withoutPolite(rest);
  const helped = after(text, HELP_ME);
  return helped && DO.test(helped) ? helped : text;
}

const withoutEnd = (text: string): string => (POLITE_END.test(text) ? withoutEnd(text.replace(POLITE_END, '')) : text);

function readClause(part: string, isQuestion: boolean): Clause | null {
  const said = withoutEnd((FORBIDS.test(part) ? part : without(part, GREETING)).replace(/[\s.!?;:,]+$/, ''));
  const clause = (act: Clause['act'], words: string, isWish = false): Clause => ({ act, words, isWish });
  const text = withoutPolite(said);
  const told = after(text, TELL_ME);
  const forbidden = after(text, FORBIDS);
  // Who asks anybody to help may want it with the dishes.
  const isFavour = text !== said && HELP_ME.test(text);
  const wished = after(text, WISHES);
  const asked = after(text, MAY_WE);
  if (!text) return null;
  if (told && ASKING.test(told)) return clause('asks', told);
  if (forbidden !== null) return clause('forbids', forbidden);
  if (wished) return clause('tells', wished, true);
  if (asked || isFavour) return clause('asks', asked ?? text, true);
  if (QUESTION.test(text)) return clause('asks', text);
  if (TELLS.test(text)) return clause(isQuestion ? 'asks' : 'tells', text);
  return clause('wants', text);
}

/** "You should find a job and go to evening classes": what is joined to a statement is part of it. */
const belongsTo = (part: string, before: Clause | undefined) => before && (/^(?:and|then) /i.test(part) || /^you\b/i.test(before.words));

/** The parts of what was said that each do one thing. */
export const readClauses = (said: string): Clause[] =>
  (plainWords(said).match(SENTENCE) ?? []).flatMap((sentence) => {
    const clauses: Clause[] = [];
    for (const part of split(sentence.trim())) {
      const clause = readClause(part, sentence.includes('?'));
      const before = clauses.at(-1);
      if (clause) clauses.push(clause.act === 'wants' && belongsTo(part, before) ? { ...clause, act: before!.act, isWish: before!.isWish } : clause);
    }
    return clauses;
  });
