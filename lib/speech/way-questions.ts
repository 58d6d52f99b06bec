import type { Sentence } from './sentence.ts';
import { phrases, wholePhrases, without } from './phrases.ts';

const TURN = phrases(
  'where|when {aux} {we} {also}* supposed? have? need? to? turn|exit',
  'how soon {aux} {we} {also}* turn|exit',
  'where|when|what|which is {the}* {near}* {turn}',
  'how far|long|soon is? it? until|till|to|is? {the}* {near}* {turn}',
  '{the}* {near} {turn}',
  'do|should {we} turn|exit|take|keep|stay|go left|right|here|the|this|straight',
  'what do|should {we} do now|next|here',
  'which|what road|street|way|exit|turn|lane|ramp do|should {we}',
  'which|what way am|are {we} supposed',
);
/** Little more than the road can be meant. */
const TURN_ALONE = wholePhrases(
  'when',
  'left|right or left|right',
  'which|what way|exit|lane|turn|road|street? next?',
  'where do {we} go|turn next?',
  'what now|next',
  'is it|this here|left|right|the? exit|turn?',
  'turn|go here',
);
const MISSED = wholePhrases(
  'when',
  'pardon {me}?',
  'what|huh',
  'what was that|it?',
  '{we} did not {also}* catch|hear|get|understand that|it|you?',
  'can|could|would|will? you? repeat|say that|it? {again}*',
  '{again} {again}*',
  'come again',
  'what did you {also}* say',
  'say|repeat the|that? last instruction|direction|turn|one',
  'last instruction',
);

/** Whether they ask for the maneuver ahead. */
export const asksForTurn = ({ clauses }: Sentence): boolean => clauses.some(({ act, words }) => act !== 'forbids' && (TURN.test(words) || TURN_ALONE.test(words)));

/** Whether they only want to know how far a place is. */
export const asksHowFar = ({ clauses }: Sentence): boolean => clauses.some(({ act, words }) => act === 'asks' && /^how (?:far|long|many)\b/i.test(words));

const THAT_FAR = wholePhrases(
  'when',
  'is|are it|that|this|they {also}* far away?',
  'how far away|off? is|are? it|that|this|they? away?',
  'how long does|will|would it|that take',
);

/** The same of a place that somebody has just named. */
export const asksHowFarThat = ({ clauses }: Sentence): boolean => clauses.length === 1 && THAT_FAR.test(clauses[0]!.words);

/** Whether somebody who is guided has missed what was said. */
export const asksAgain = ({ clauses }: Sentence): boolean => clauses.length > 0 && clauses.every(({ words }) => MISSED.test(words));

const LEFT = phrases('{left}');
const ASKS_LEFT =
  /\b(?:eta|how (?:long|far|soon)|how (?:much|many) (?:longer|further|farther|more|time|miles|minutes|hours)|time (?:remaining|left)|(?:when|what time)(?= .*\b(?:there|arrive|reach|get to|get home|be (?:at|in|home))\b)|arrival|(?:almost|nearly|close) there|there (?:yet|already|soon)|(?:is|are) (?:it|we) (?:\w+ )?far)\b/i;
const ENDS = /(?: (?:from here|away|now))+$/;

/** Whether they ask how long their way still takes, or how far it is. Who names another place isn't told of this one. */
export const asksForWayLeft = ({ clauses }: Sentence, destination = ''): boolean =>
  clauses.some(({ act, words }) => {
    const heard = act === 'asks' || act === 'wants' ? ASKS_LEFT.exec(words) : null;
    if (!heard || without(words.slice(0, heard.index), LEFT)) return false;
    const place = without(words.slice(heard.index + heard[0].length).trim(), LEFT).toLowerCase().replace(ENDS, '');
    return !place || ` ${destination.toLowerCase()} `.includes(` ${place} `);
  });

/** The place of which a driver asks how far it is, or how long it takes there; null when they mean their own way. */
export function farPlace(question: string): string | null {
  const asked = question
    .toLowerCase()
    .replace(/[^\w\s&']/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  // Nobody drives to home.
  if (/\bhow (?:far|long|many (?:miles|minutes))\b.* home$/.test(asked)) return 'home';
  const [, there, named] =
    /\bhow (?:far|long|many (?:miles|minutes))\b.*?\b(?:to|until|till) (?:(?:get|drive|go|reach) (?:to )?)?(.+)$|\bhow far (?:away )?(?:is|are) (.+)$/.exec(
      asked,
    ) ?? [];
  const name = (there ?? named ?? '').replace(/^(?:(?:the|my|our|an?|nearest|closest|next) )+/, '').replace(/ (?:from here|away|now)$/, '');
  return !name || /^(?:it|that|we|i|get|go|drive|there|here|away|destination|next|turn|exit|end|route|arriv\w*)\b/.test(name) ? null : name;
}
