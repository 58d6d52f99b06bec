import { phrases, wholePhrases } from './phrases.ts';
import type { Clause, Sentence } from './sentence.ts';
import { readHelp } from './trouble.ts';
import { rows, signsIn } from './trouble-signs.ts';

/** Who says one of these needs to name nobody: only the police do that, … */
const BY_POLICE = rows(
  'i|we|you passive|get pull',
  'pull me|us|you over',
  'passive me|us pull|stop',
  'light|lit|write|wrote me|us up|ticket',
  'i|we passive detain|arrest|handcuff',
  '{they} {asksFor}|ongoing license|licence registration|insurance',
);
const IS_STOPPED = phrases(
  '…* {we} am|are {also}* being stopped',
  '…* {we} am|are {also}* about|going to be pulled|stopped',
  '…* {we} am|are {also}* in|at {the}* traffic stop',
  '…* just got stopped',
);
const ALONE = wholePhrases(
  'also',
  '{greeting}|{also}* traffic stop',
  '…* in|at|is|this|my|our {the}|{also}* traffic stop',
  '…* {we} have {also}* been stopped',
  'start|begin|activate|enter|turn|on* {the}* safety mode',
  '…* {police} is|are|has|have? {also}* pulled|pulling|stopping',
);
/** … and nobody else is called so: "I wasn't speeding, officer". */
const TO_OFFICER = /(?<!\b(?:an?|the|this|that|my|police)(?: \w+)? )\bofficer(?=,|$| (?:i|we|my|what|why|here|yes|no|please|sir)\b)/i;

/** Others name the police, or their lights, … */
const POLICE = rows('{police}|{beacon}', 'flash light {mirror}');
/** … and what they do to whoever stops. */
const TO_US = rows(
  '{halts}|behind|beside me|us|you',
  '{they} {bothers} me|us|you',
  '{they} stop|search|tow|impound mine {machine}',
  '{they} {signals}',
  'i|we passive {halts}|{bothers}',
  'i|we ongoing pull over',
  'not let me|us',
  '{they} get|ongoing|passive me|us|you',
  '{they} {deals}',
  '{they} say|said|think i|we|mine',
  '{they} {walksUp} {atCar}',
  '{bids} me|us {obeys}',
  '{asksFor} {papers}',
  '{they} ongoing|passive {papers}',
  'mine|not license|licence|registration|insurance',
  '{police}|{beacon}|light {mirror}',
  '{police}|{beacon} on|up|ride {rear}',
);

/** "He asks if I drank" is no condition. */
const CONDITION = /(?<!\b(?:ask\w*|see|know|tell|wonder\w*)(?: me| us)? )\b(?:if|when|whenever|unless)\b/i;
/** It is thought of, played, asked about, over or somebody else's, … */
const ELSEWHERE = phrases(
  '…* {supposed}|{wondered}|{performed}|{bygone}|{others}',
  '…* in|on {the} {medium}',
  '…* {medium} about',
  '…* is that {the} {police}',
  '…* can {the}? {police}',
  '…* is there {the}? {police}',
);
/** … or told of another time or place, unless something happens now. */
const TOLD = phrases('…* {recounted}');
const NOW = /\b(?:am|is|are|has|have|just(?! (?:to|for)\b)|now|wants?|says|keeps?)\b/i;

/** A no belongs to what it forbids. */
const wordsOf = ({ act, words }: Clause) => (act === 'forbids' ? `not ${words}` : words);
/** Who is short of breath leaves out that they speak of themselves. */
const OF_ONESELF = /(?:^|, )(?=(?:being|getting|got|been) |(?:stopped|pulled over) by )/gi;

function tellsOfStop(words: string): boolean {
  const said = words.replace(OF_ONESELF, ' I got ');
  if (CONDITION.test(said) || ELSEWHERE.test(said)) return false;
  if (TO_OFFICER.test(said)) return true;
  if (TOLD.test(said) && !NOW.test(said)) return false;
  const signs = signsIn(said);
  return signs.has(BY_POLICE) || IS_STOPPED.test(said) || ALONE.test(said) || (signs.has(POLICE) && signs.has(TO_US));
}

/** Whether a driver is being stopped by the police now, and doesn't tell of another time, or of somebody else. */
export const isBeingStopped = ({ clauses }: Sentence): boolean => tellsOfStop(clauses.map(wordsOf).join(', '));

/** "I'm being pulled over and my chest hurts": the stop is the smaller trouble. */
export const needsMoreHelp = ({ clauses }: Sentence): boolean => clauses.some((clause) => !tellsOfStop(wordsOf(clause)) && readHelp(clause));
