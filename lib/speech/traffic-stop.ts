import { phrases } from './phrases.ts';
import type { Clause, Sentence } from './sentence.ts';
import { readHelp } from './trouble.ts';
import { rows, signsIn } from './trouble-signs.ts';

/** Who says one of these needs to name nobody: only the police do that, … */
const STOPPED = rows(
  'i|we|me|us passive pull over',
  'i|we passive {arrests}|pull|stop',
  'i|we ongoing {arrests}|stop {police}',
  'they search|tow|impound mine {machine}',
  'i|we at|in {checkpoint}',
  'pull me|us over',
  '{they} ongoing pull you over',
  '{they} {arrests} me|us',
  'light|lit|write|wrote me|us up',
  'they {bids}|ongoing me|us {halting}',
  '{they} {asksFor}|ongoing mine {licence}',
  '{police}|{beacon}|light behind me|us|you',
  '{police}|{beacon}|light {mirror}',
  '{police}|{beacon} on|up|ride {rear}',
);
/** … and others name the police, and what they do to whoever stops. */
const POLICE = rows('{police}|{beacon}');
const TO_US = rows(
  '{they} {halts}|ongoing|passive me|us',
  '{police} want me|us',
  '{they} not let me|us',
  '{they} {bids}|ongoing me|us {obeys}',
  '{they} {asksFor}|ongoing {papers}',
  '{they} {halts}|{asksFor} mine {machine}',
  '{they} ongoing come me|us',
  '{they} {walksUp} {atCar}',
  '{they} {walksUp} mine {machine}',
  '{they} {aims} on|at me|us',
  '{they} say|said|think|ask i|we {offence}',
  '{they} behind me|us|you',
  'i|we ongoing pull over',
  'i|we passive {halts}',
);
/** The words alone, or the call for safety mode itself */
const ALONE = /^(?:(?:record|start recording) )?(?:(?:this|my|our|the|a|is|i|am|we|are|in) )*(?:traffic|police) stop$|\b(?:start|activate|turn on) (?:the )?safety mode\b|\b(?:police|cops) (?:are|is) (?:stopping|pulling)$/i;
/** Nobody else is called so: "I wasn't speeding, officer". */
const TO_OFFICER = /(?<!\b(?:an?|the|this|that|my|police)(?: \w+)? )\bofficer(?=,|$| (?:i|we|my|what|why|here|yes|no|please|sir)\b)/i;

/** What tells of the police, and of no stop, … */
const ABSENT = rows('{police} {office}', '{police} at|in|from|for {indoors}', 'mine {kin} ongoing {police}');
const NAMED_ALONE = /\b(?:not|call\w*|phone|ring|where (?:is|are)|thank\w*) (?:an? |the )?(?:cops?|police)\b/i;
const REQUEST = phrases('report|remind|call|phone|play|navigate', '{lead} {me} to|back|home', '{find}');
const ABOUT_LAW = /^(?:do|does|did|can|could|should|will|would|how|where|who|when|have|what is|is (?:it|that|there)|are there)\b/i;
/** … and what says that it is over, somebody else's, or a story. */
const ELSEWHERE = rows(
  '{they}|it {leaves}',
  '{otherSirens}',
  'light {glaring}',
  '{glaring} light',
  '{machine} in front|ahead',
  '{bids} me|us through|around',
  'next|beside|past me|us',
  'passive stop at|by|in train|traffic|gate|light',
  'in|on|play|watch|like {medium}',
);
/** "He told me to turn off the engine" */
const BIDDEN = /\b(me|us) to \w+/gi;
/** "He asks if I drank" is no condition. */
const SUPPOSED =
  /(?<!\b(?:ask\w*|see|know|tell|wonder\w*)(?: me| us)? )\b(?:if|when|whenever|unless|before|imagine|pretend|remember|almost|nearly|thought)\b|\b(?:will|would|could|might|can|you are going to|hate to) (?:(?:be|get) (?:me |us )?(?:pulled|stopped)|stop|pull|have)\b|\b(?:of|about|for|from|without|than|after|hate|avoid|like) (?:being|getting)\b|^(?:being|getting) .* is\b/i;
const OVER = /\b(?:is|are|has) gone\b|\b(?:gave|wrote|got)(?: \w+)? (?:a|off with a) (?:\w+ )?(?:ticket|warning)\b|\blate (?:i|we) got\b/i;
const ANOTHER_DAY = phrases('…* {anotherDay}|yesterday|tonight', '…* last time', '…* in my day');
/** These are about another time only where nothing happens now. */
const TOLD = /\b(?:was|were|had|saw|went|ago|once|twice|never|always|ever|during|used to|on (?:my|our) (?:way|first)|this morning|the other day)\b/i;
const NOW = /\b(?:am|is|are|has|have|just(?! (?:to|for)\b)|now|wants?|says|keeps?)\b/i;

/** A no belongs to what it forbids. */
const inWords = (clauses: Clause[]) => clauses.map(({ act, words }) => (act === 'forbids' ? `not ${words}` : words)).join(', ');
/** Who is short of breath leaves out that they speak of themselves, and whom something is behind. */
const inFull = (words: string) =>
  words
    .replace(/\b(?:about|going) to (?:be|get) (?=pulled|stopped)/gi, 'being ')
    .replace(/(?:^|, )(?=(?:being|getting|got|been) |(?:stopped|pulled over) by )/gi, ', I got ')
    .replace(/\bbehind(?=$|,)/gi, 'behind me');

const isElsewhere = (words: string) =>
  SUPPOSED.test(words) ||
  OVER.test(words) ||
  ANOTHER_DAY.test(words) ||
  (TOLD.test(words) && !NOW.test(words) && !TO_OFFICER.test(words)) ||
  signsIn(words.replace(BIDDEN, '$1')).has(ELSEWHERE);

const isAside = ({ act, words }: Clause) =>
  (act === 'asks' && ABOUT_LAW.test(words)) || (act === 'wants' && REQUEST.test(words)) || NAMED_ALONE.test(words) || signsIn(words).has(ABSENT);

const showsStop = (words: string): boolean => {
  const said = inFull(words);
  const signs = signsIn(said);
  return ALONE.test(said) || TO_OFFICER.test(said) || signs.has(STOPPED) || (signs.has(POLICE) && signs.has(TO_US));
};

function tellsOfStop(clauses: Clause[]): boolean {
  const all = inWords(clauses);
  // Most of what is said shows none.
  if (!showsStop(all) || isElsewhere(all)) return false;
  return showsStop(inWords(clauses.filter((clause) => !isAside(clause))));
}

/** Whether a driver is being stopped by the police now, and doesn't tell of another time, or of somebody else. */
export const isBeingStopped = ({ clauses }: Sentence): boolean => tellsOfStop(clauses);

/** "I'm being pulled over and my chest hurts": the stop is the smaller trouble. */
export const needsMoreHelp = ({ clauses }: Sentence): boolean => clauses.some((clause) => !tellsOfStop([clause]) && readHelp(clause));
