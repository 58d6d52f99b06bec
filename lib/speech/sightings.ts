import type { Sentence } from './sentence.ts';
import { phrases, without } from './phrases.ts';

const SEEN = phrases(
  'there {is} {also}*',
  '{we} {also}* can? see|saw|passed|spotted|noticed|hit {also}*',
  'watch|look out for?',
  'heads up|warning|careful|beware|attention of?',
  'look at?',
  '{the}* {roadpart} {is} {also}*',
);
const SIZE = phrases('{the}', '{bad}', '{fine}', 'car|traffic');
const PLACE = phrases('{onward}', '{beside} {the}* {roadpart}', '{beside} {the}* {roadpart} {roadpart}', '{roadpart}');

/** Whether the rest of a clause only tells where on the road something is. */
export const isOnTheRoad = (rest: string): boolean => !without(rest.trim(), PLACE);

/** What somebody tells of having seen on the road, of the things that are asked for; nothing when they ask, deny it, or read it in the paper. */
export function sightingIn({ clauses }: Sentence, things: RegExp): string | null {
  for (const { act, words, isWish } of clauses) {
    if (act === 'asks' || act === 'forbids' || isWish) continue;
    const named = without(SEEN.after(words) ?? words, SIZE);
    const heard = things.exec(named);
    if (heard?.index === 0 && isOnTheRoad(named.slice(heard[0].length))) return heard[0];
  }
  return null;
}
