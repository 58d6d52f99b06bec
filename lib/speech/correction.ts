import { isCalledOff } from './answers.ts';
import { readClauses } from './clauses.ts';
import { phrases } from './phrases.ts';
import { readRoute } from './route-wish.ts';

const SECOND_THOUGHTS = phrases(
  '{hesitating} {hesitating} {hesitating}*',
  '{hesitating}* {we} mean|meant',
  '{hesitating}* make|scratch that',
);
/** "A restaurant with no wait" is none. */
const LEADS_ON = /\b(?:with|is|has|have|what|if)$/i;
/** "A rest stop, please" stops nothing. */
const STOPS = /\b(?:rest|bus|truck|pit|tram|taxi|next|nearest|closest)$/i;
const DEED = phrases('{lead}|{find}|{fetch}|{go}|stop|end|cancel|play|report');
const ENDS_ROUTE = phrases('stop|end|cancel {the}* navigation|route');

/** Only a way is worth it: a report or a call for help counts, whatever is cried out behind it. */
const isOfWay = (said: string) => readClauses(said).some((clause) => readRoute(clause) !== null || ENDS_ROUTE.test(clause.words));

/** What drivers mean by a sentence about their way that they corrected while saying it. */
export function corrected(said: string): string {
  for (const { 0: pause, index } of said.matchAll(/[\s,.]+(?=\S)/g)) {
    const [before, rest] = [said.slice(0, index), said.slice(index + pause.length)];
    const isTakenBack = isCalledOff(rest) && (pause.trim() !== '' || rest.includes(' '));
    const meant = SECOND_THOUGHTS.after(rest);
    if ((meant === null && !isTakenBack) || LEADS_ON.test(before) || (STOPS.test(before) && /^ stop\b/i.test(pause + rest))) continue;
    if (!isOfWay(before)) return said;
    if (isTakenBack || !meant || isCalledOff(meant)) return 'never mind';
    return corrected(DEED.test(meant) ? meant : `take me to ${meant.replace(/^to /i, '')}`);
  }
  return said;
}
