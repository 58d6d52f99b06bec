import type { Sentence } from './sentence.ts';
import { phrases } from './phrases.ts';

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

/** Whether they ask for the maneuver ahead. */
export const asksForTurn = ({ clauses }: Sentence): boolean => clauses.some(({ act, words }) => act !== 'forbids' && TURN.test(words));

/** What those say who ask how long their way still takes. */
export const LEFT = phrases('{left}');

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
