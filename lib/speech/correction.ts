const PAUSE = String.raw`[\s,.]`;
const SECOND_THOUGHTS = String.raw`(?:(?:oh|no|wait|sorry|actually)\b${PAUSE}*)`;
/** Only a way is worth it: a report or a call for help counts, whatever is cried out behind it. */
const JOURNEY =
  /^\W*(?:(?:hey|korvel|eye|ok|okay|please|can|could|would|will|you|i|we|want|need|to|let's|no|wait|sorry|actually|now|just)\b\W*)*(?:(?:take|get|bring|drive) me|go|drive|navigate|route|directions|find|search)\b/i;
/** "…, no, wait, …", and no restaurant with no wait. */
const CORRECTION = new RegExp(
  String.raw`(?<!\b(?:with|is|has|have|what|if|\w+'s))${PAUSE}+${SECOND_THOUGHTS}*(?:i meant?|make that|scratch that|no${PAUSE}+(?:wait|actually)|wait${PAUSE}+no)\b${PAUSE}*`,
  'gi',
);
const TAKEN_BACK = new RegExp(
  String.raw`${PAUSE}(?:${SECOND_THOUGHTS}+(?:don't|do not|stop|cancel)(?: (?:it|that))?|never mind|scratch that|forget (?:it|that))${PAUSE}*$`,
  'i',
);
/** "Stop the route, no, don't." */
const IS_KEPT = /\b(?:stop|end|cancel) (?:the |my )?(?:navigation|route)\b.*\b(?:no|wait|actually)\W+(?:don't|do not)\W*$/i;
const COMMAND =
  /^(?:(?:take|get|bring|drive) me|go|drive|navigate|find|search|look|show|open|close|stop|end|cancel|start|play|pause|report|mute|switch|turn|what|where|when|how|is|are)\b/i;
/** What a corrected ending goes with. */
const BEGINNING = /^.*?\b(?:(?:(?:take|get|bring|drive) me(?: back)?|go|drive|navigate|route|directions) to|find(?: me)?|search(?: for)?)\b/i;

/** What drivers mean by a sentence about their way that they corrected while saying it. */
export function corrected(said: string): string {
  const text = said.replaceAll('’', "'");
  if (!JOURNEY.test(text)) return IS_KEPT.test(text) ? 'never mind' : said;
  if (TAKEN_BACK.test(text)) return 'never mind';
  const last = [...text.matchAll(CORRECTION)].at(-1);
  const ending = last && text.slice(last.index + last[0].length);
  if (!ending) return said;
  if (COMMAND.test(ending)) return ending;
  const beginning = BEGINNING.exec(text.slice(0, last.index))?.[0];
  return beginning ? `${beginning} ${ending.replace(/^to /i, '')}` : said;
}
