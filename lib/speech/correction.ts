import { isCalledOff } from './answers.ts';
import { readClauses } from './clauses.ts';
import { phrases, wholePhrases } from './phrases.ts';
import { readSentence } from './sentence.ts';

const SECOND_THOUGHTS = phrases(
  '{hesitating} {hesitating} {hesitating}*',
  '{hesitating}* {we} mean|meant|said',
  '{hesitating}* make|scratch that',
  '{hesitating}* but first|before',
  'or rather',
);
/** One such word may be said about anything; it changes the place only when another one follows. */
const HESITATION = phrases('{hesitating}', '{hesitating}* make it');
const OTHER_PLACE = wholePhrases('when', '{to} …* {place}|work|home', '{the} …? …? {place}|{street}', '{chain}', 'home', '…? …? {street}');
/** "Find pizza, actually sushi", but "a pizza, no cheese" */
const OTHER_GOODS = wholePhrases('when', 'sorry|actually|wait|oops|whoops|hmm {the}? {goods}');
/** "A restaurant with no wait" is none. */
const LEADS_ON = /\b(?:with|is|has|have|what|if)$/i;
/** "A rest stop, please" stops nothing. */
const STOPS = /\b(?:rest|bus|truck|pit|tram|taxi|next|nearest|closest)$/i;
const DEED = phrases('{lead}|{find}|{fetch}|{go}|stop|end|cancel|play|report', '{we}|can|could|let|where');
const ENDS_ROUTE = phrases('stop|end|cancel {the}* navigation|route');
const FIRST = phrases('first');
const LATER = phrases('and? then|afterwards', 'and? after that');

const leads = (said: string) => readSentence(said).route !== null;
/** Only a way is worth it: a report or a call for help counts, whatever is cried out behind it. */
const isOfWay = (said: string) => leads(said) || readClauses(said).some(({ words }) => ENDS_ROUTE.test(words));

/** "Home via the bank" */
const VIA = phrases('via|past', 'by way of', 'with a stop at', 'stopping at|by');
const STOP_AT = wholePhrases('when', '{the}|{near}* {place}');

/** What they want instead, behind a second thought. */
function meantBy(rest: string): string | null {
  const meant = SECOND_THOUGHTS.after(rest);
  if (meant !== null) return meant;
  const first = VIA.after(rest);
  if (first && STOP_AT.test(first)) return first;
  const other = HESITATION.after(rest);
  if (other && OTHER_GOODS.test(rest)) return `find the nearest ${other}`;
  const isOther = other && (OTHER_PLACE.test(other) || (DEED.test(other) && leads(other)));
  return isOther ? other : null;
}

/** What drivers mean by a sentence about their way that they corrected while saying it. */
export function corrected(said: string): string {
  for (const { 0: pause, index } of said.matchAll(/[\s,.]+(?=\S)/g)) {
    const [before, rest] = [said.slice(0, index), said.slice(index + pause.length)];
    const later = LATER.after(rest);
    // Whoever names two ways goes the first of them first.
    if (later && DEED.test(later) && leads(FIRST.after(before) ?? before) && leads(later)) return FIRST.after(before) ?? before;
    const isTakenBack = isCalledOff(rest) && (pause.trim() !== '' || rest.includes(' '));
    const meant = meantBy(rest);
    if ((meant === null && !isTakenBack) || LEADS_ON.test(before) || (STOPS.test(before) && /^ stop\b/i.test(pause + rest))) continue;
    if (!isOfWay(before)) return said;
    if (isTakenBack || !meant || isCalledOff(meant)) return 'never mind';
    return corrected(DEED.test(meant) ? meant : `take me to ${meant.replace(/^to /i, '')}`);
  }
  return said;
}
