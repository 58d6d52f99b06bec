import { inOneBreath, phrases, wholePhrases } from './phrases.ts';
import type { Clause, Sentence } from './sentence.ts';
import { readHelp } from './trouble.ts';

/** Whoever says nothing else is being stopped, … */
const ALONE = wholePhrases(
  'stopped',
  ...[
    '{we}? am|are|at|in|this|is|{the}|{also}* traffic stop',
    'start|begin|activate|enter|turn|on* {the}* safety mode',
    '{we}? {also}* being|getting|got|was|were pulled|stopped over? by? {the}* {officer}?',
    '{the}* {officer}|he|she|they is|are? {also}* wants|want|told|telling|signaling|waving|asking|asked {me}|for* to pull over',
    '{we}? {also}* have|got|see? {the}* flashing|blue|red? {officer}|{signal} {is}? {also}* right? behind|following {me}?',
    '{we}|there? see|have|is|are? {the}* flashing|blue|red|police flashing|blue|red|police* lights in {the}* rearview|rear|view|side* mirror|mirrors',
  ].map((row) => `{gasp}* ${row}`),
);
/** … and so is whoever says that it happens now, whatever else they say: nobody who is frightened makes tidy sentences. */
const NOW = phrases(
  '{we} am|are {also}* being|getting pulled over',
  '{we} am|are {also}* about to be|get pulled over',
  '{we} am|are {also}* being stopped',
  '{we} am|are {also}* in|at a traffic stop',
  'am|are {we} {also}* being|getting pulled over',
  'am|are {we} {also}* about to be|get pulled over',
  '{officer}|he|she|they|guy|somebody|someone is|are {also}* pulling {me} over',
  '{officer}|he|she|they is|are {also}* trying|wanting|going|signaling|about to pull {me} over',
  'police are {also}* stopping {me}',
  'there is|are {also}* {the}* {officer}|{signal} {also}* right? behind {me}',
);
/** Behind these it is only thought of, or happens again and again. */
const UNREAL =
  /\b(?:if|when|whenever|unless|until|while|imagine|pretend|dream\w*|remember|thought|always|never|no|(?:not|always) (?:think|believe)|(?:every|each|last) time)(?: (?:that|the|an?|this|some))*$/i;
/** Others are counted in as well, from anywhere in a sentence. */
const NAMED = phrases(
  ...[
    'pulling|pulled {me} over',
    'to pull {me} over',
    '{we} am|are …? being|getting pulled|stopped',
    '{we} am|are {also}* going to get pulled over',
    '{we} have {also}* been pulled over',
    '{we} {also}* got pulled over',
    'am|are {we} {also}* being|getting pulled|stopped',
    '{officer}|{signal} is|are? {also}* right? behind|following {me}',
    'cherries behind',
    'traffic stop',
    '{officer} is|are|has|have? {also}* pulled|pulling|stopping {me}',
    '{officer} is|are|has|have? {also}* pulled|pulling|stopping …? …? behind {me}',
  ].map((row) => `…* ${row}`),
  '{gasp}* {also}* being|getting|got pulled',
);
/** "Officer pulled" ends there, or with whom he pulled: whoever pulled away, out or up beside them wants nothing. */
const PULLED = wholePhrases('also', '…* {officer} is|are|has|have? {also}* pulled|pulling|stopping');
/** Others are stopped, or were seen to be; or something else is pulled, or behind them. */
const OTHERS = phrases(
  '…* pulled|pulling|stopping over|out|off? him|her|them|it|people|everyone|everybody|someone|somebody|cars|trucks|drivers|a|an|the|that|his|their|from',
  '…* pulled|pulling over {my}',
  '…* pulled|stopped into|from|apart',
  '…* see|saw|seen|passed|passing|about|his|her|their|first {the}* traffic stop',
  '…* traffic|street|brake lights',
  '…* cherries behind a|an|the|my',
  '…* there {is} {also}* {the}* traffic stop',
  '…* traffic stop took|lasted|went|was|made|ended|happened|cost',
  '…* traffic stop|pulled|stopping …? ahead|up|over ahead|there?',
);
/** "The lights behind me are annoying" */
const HEADLIGHTS = /\blights behind (?:me|us) (?:is|are) (?!(?:\w+ )?(?:flashing|blinking|blue|red|on|police|cops?|following|pulling|telling|signaling)\b)/i;
const NOBODY = phrases('…* no {officer}|{signal}', '…* not {also}* pulling|being|getting|behind|following', '…* not see|have any|a', '…* not think');
/** Who only asks of it wants to know something: "is that a cop behind me", "what is a traffic stop". Who is stopped asks why. */
const ASKS_OF = phrases('{aux} {subject}', 'what|how|where …* traffic stop');
const GOES_ON = phrases('…* pulling|stopping {me}', '…* trying|going to pull', '{aux} {we}', 'is|are {also}* this|it|we …');
/** "If he pulls me over", "I always get pulled over", "the cop behind me is gone" */
const ELSEWHEN =
  /\b(?:if|when|whenever|unless|always|often|usually|never|nobody|no one|ever|every|once|twice|almost|nearly|thought|dream\w*|remember|imagine|pretend|used to|back (?:in|then)|would|could|might|(?<!(?:minutes?|seconds?|moment) )ago|yesterday|tomorrow|years?|the other (?:day|night|week)|(?:this|that) (?:morning|time)|last (?:time|night|week|month|year|spring|summer|fall|winter|\w+day)|gone|went|left$|turned off)\b|\b(?:scared|afraid|hates?|worried|nervous)(?: (?:of|to|about))? (?:be|being|get|getting|(?:it )?when)\b|^(?:being|getting) .* (?:is|was|can|sucks|makes|costs)\b/i;
const FICTION = /(?<!\bturn )\b(?:in|on|from|about|of|watch\w*|saw|read\w*|heard?) (?:(?:an?|the|this|that|some) )?(?:\w+ )?(?:movies?|films?|shows?|series|episode|videos?|books?|novel|story|song|game|news|podcast|documentary|tv|radio)\b/i;
/** Whoever excuses themselves with it, or says how it ended, has driven on. */
const ENDED =
  /\blate\b.* got pulled\b|\bpulled\b.* (?:(?:got|gave (?:me|us)|with) (?:off|(?:just |only )?an? (?:\w+ )?(?:warning|ticket|fine))|let (?:me|us) (?:go|off))\b/i;
const JUST = /\bjust (?:\w+ )?pulled\b|\bnow\b/i;
/** What is over is told with its occasion: "I got pulled over on my way to work". Now somebody is being stopped, or just was. */
const IS_NOW = /\b(?:am|is|are|has|have|just|now)\b/i;
const IS_OVER = /\b(?:was|were)\b|\b(?:ticket|on (?:my|our) way)\b/i;
const OCCASION = /\bover (?:\w+ ){0,2}?(?:in|on|to|during|while|after|before|from) (.+)$/i;
const ROAD = phrases('…* {roadpart}|{street}|{byway}|{carriageway}');

function isStory({ act, words }: Clause): boolean {
  if (ELSEWHEN.test(words) || FICTION.test(words) || OTHERS.test(words) || HEADLIGHTS.test(words) || NOBODY.test(words)) return true;
  if (act === 'asks' && ASKS_OF.test(words) && !GOES_ON.test(words)) return true;
  if (IS_NOW.test(words)) return false;
  const [, occasion] = OCCASION.exec(words) ?? [];
  return IS_OVER.test(words) || (occasion !== undefined && !ROAD.test(occasion) && !/\d/.test(occasion));
}

function isNow({ words }: Clause): boolean {
  const said = inOneBreath(words);
  return !FICTION.test(said) && Array.from(said.matchAll(/\S+/g)).some(({ index }) => NOW.test(said.slice(index)) && !UNREAL.test(said.slice(0, index).trimEnd()));
}

const tellsOfStop = (clause: Clause) =>
  isNow(clause) ||
  (clause.act !== 'forbids' && (ALONE.test(clause.words) || ((NAMED.test(clause.words) || PULLED.test(clause.words)) && !isStory(clause))));

function hasEnded(clauses: Clause[]): boolean {
  const told = clauses.map(({ words }) => words).join(' ');
  return ENDED.test(told) && !JUST.test(told) && !clauses.some(isNow);
}

/** Whether a driver is being stopped by the police now, and doesn't tell of another time, or of somebody else. */
export const isBeingStopped = ({ clauses }: Sentence): boolean => clauses.some(tellsOfStop) && !hasEnded(clauses);

/** "I'm being pulled over and my chest hurts": the stop is the smaller trouble. */
export const needsMoreHelp = ({ clauses }: Sentence): boolean => clauses.some((clause) => !tellsOfStop(clause) && readHelp(clause));
