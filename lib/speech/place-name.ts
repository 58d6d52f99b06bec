import { placeFor } from './errands.ts';
import { onlyPhrases, type Phrases, phrases, wholePhrases, without } from './phrases.ts';
import { isScreen } from './screens.ts';

export interface Place {
  /** As it was said, without what only tells of the way there: "the mall", "home". */
  name: string;
  /** Any will do as long as it is near. */
  isNearest: boolean;
}

/** "The nearest gas station", as it is searched for and spoken of. */
export const placeOf = ({ name, isNearest }: Place): string => `${isNearest ? 'the nearest ' : ''}${name}`;

/**
 * What makes a few words a place to go to: nothing more, that they name one, one near by, or what one drives somewhere for.
 * For all of them it is enough to be called the end of a way: "directions to …".
 */
export type Proof = 'none' | 'place' | 'near' | 'goods' | 'way';

/** "An address and directions by the fastest route to …" */
const WAY = phrases('and|or|by|via|with|on? {the}* {quick}* {way}');
const WAY_TO = phrases('{to}|for|of|as', 'to {go} {to}', 'that leads|goes to', 'from here to', 'how to get to');
const BEFORE_NAME = phrases('{the}', '{also}', 'wherever', 'like|um|uh', '{near}', '{fine}', 'cup|glass|bottle|slice|piece|bite|bit|pack of');

/** What one does or gets there follows. */
const PLACE_TO = phrases(
  '{the}* {near}* {fine}* {somewhere} {near}* {when}* to',
  '{the}* {near}* {fine}* {somewhere} {near}* {when}* where? {we} can|could',
  '{the}* {near}* {fine}* {somewhere} {fine}* for|with',
  'where|wherever {we} can|could',
  '{the}* {near}* {fine}* {somewhere} {near}* {when}* that|which|with sell|sells|serve|serves|have|has',
);
const OBTAIN = phrases('{obtain}');

/** Behind these words a name is over: what follows tells of the way, the time or the reason. */
const NAME_ENDS = phrases(
  'no|low|light|heavy|least {roadside}',
  'open|closed|ahead',
  '{we} …',
  'it|he|she|they|there {aux}',
  '{the} {relative} …',
  'with {the} {relative}',
  'never mind',
  '{also}? no|skip|avoid|avoiding stops|{the} {roadside}',
  'on time',
  '{near} to? by|here|me|us|my|our|this|where',
  'and? with|within|without|avoid|avoiding|having …* {roadside}',
  'around|in|from here|there|me|us|town|this|where',
  'in|within the? {near}? …? …? …? minutes|hour|hours|blocks|mile|miles',
  '{farness}',
  '… miles|mile|minutes|blocks away|or',
  'around|in|from {the} …? {area}',
  'by|via|using|along|through|taking {the}? …? {way}',
  'on {the} …? {way}',
  'via {the}? …? …? {street}',
  'the {quick}* way|route',
  'that|which|who|for|to|so|because|before|after|if|where|when|while|as|{aux}',
  'by {hour}',
  'my destination',
  'but',
  // Whoever names two goes to the first of them first.
  'and? then|afterwards',
  'and? after that',
  'and {to}|home',
  'and {the} {near}* {place}',
  'not',
  'instead of',
  'off|along {the}',
  'and {nowhere}|{lead}|{fetch}|{go}',
);
const LAST_WORDS = onlyPhrases('{near}', '{the}? {near} one', '{the} … one', 'for? {when}', '{quick} {quick}* {way} possible?', 'the {quick}');

/** Whoever writes speech with pauses writes names with capitals: behind "the bank, it's late" no name goes on. */
const NEW_THOUGHT = /, (?=[a-z]).*$/;

export function withoutEnd(text: string): string {
  if (NEW_THOUGHT.test(text) && !isAddress(text)) return withoutEnd(text.replace(NEW_THOUGHT, ''));
  for (const { index } of text.matchAll(/(?<=^|[\s,])[^\s,]/g)) {
    const rest = text.slice(index);
    if (NAME_ENDS.test(rest) || LAST_WORDS.test(rest)) return withoutEnd(text.slice(0, index).replace(/[\s,]+$/, ''));
  }
  return text.trim();
}

/** Nobody is led there, whoever speaks of it. */
const IS_THING = onlyPhrases('{thing}|{way}|friend|relative|neighbor|movie|options|light|lights|window|song|lane|car|truck|bike|on|off|active', 'stop sign', 'traffic light');
export const NO_PLACE = phrases('{nowhere}', '{the}* {view}', '{the} {thing}', '{the}* first|second|third|last? one|ones', '{the} old|previous|earlier|original {way}');
/** Whether a text has one of the words anywhere. */
export const anyOf = (...words: string[]): RegExp => new RegExp(`\\b(?:${words.join('|')})\\b`, 'i');
const NEAREST = anyOf(
  'nearest|closest|nearby',
  String.raw`near(?= (?:me|here|us|by|this)\b|\W*$)|around(?= (?:here|me)\b|\W*$)|close(?= (?:by|to (?:here|me|us))\b|\W*$)`,
  String.raw`within [\w. ]{1,16} (?:miles?|minutes|blocks)|(?:less than|under) \S+ miles?|mile radius`,
  'in (?:the|this|my) (?:area|vicinity|neighborhood|town)',
  'far (?:from here|away)|not (?:too |that |so |very )?far|(?:least|fewest) (?:distance|miles)',
);
/** Who does looks for the way there. */
export const saysHowNear = (words: string): boolean => NEAREST.test(words);
/** They say less than what else is spoken of: "I want pizza, find a restaurant". */
const GENERAL = /^(?:the )?(?:(?:nearest )?(?:restaurant|place|store|shop|stop|food|drink|snack|bite|anywhere|somewhere)|nearest station)s?$/;
export const isGeneral = (place: Place): boolean => GENERAL.test(placeOf(place));

const OF_WAY = anyOf('on (?:the|my|our) (?:way|route)|traffic|directions|now|asap|ahead|coming up|quick|fast|(?:quick|fast|short)est');
/** Who only talks of a place says nothing of the way there. */
const isOfWay = (words: string) => NEAREST.test(words) || OF_WAY.test(words) || /^home(?:,|$)/i.test(words);
/** "The phone number of the nearest …" */
const BEFORE_NEAREST = /^.*\b(?:nearest|closest) (?!(?:to|by|ones?|and|with|from|the|my|me|here)\b)/i;
const ANY = phrases('a|an|any', '{the}* next');
const THE = phrases('the');
const HOME = phrases('home|downtown');
/** Everybody has their own, and there is one downtown. */
const OWN: Array<[called: Phrases, name: string]> = [
  [phrases('downtown'), 'downtown'],
  [phrases('{go}? back? {the}* home {way}?', '{my} house|place', 'back? {to}? the house'), 'home'],
  [phrases('back? {my}|the work|office|workplace'), 'work'],
];
const KIND = wholePhrases('when', '…* {place}', '…* {street}', '{cuisine} food?');
/** "The odds of finding a parking space" are no place. */
const headOf = (name: string) => name.split(/ (?:with|in|on|at|near|close|of|for) /)[0]!;
/** "Taking a look around the theater" */
const DOING = /^[a-z]+ing\b/;
const ADDRESS = phrases('… …? …? …? …? {street}|{byway}');
const NUMBER = /^(?:number )?(?:\d|(?:one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety)\b)/i;
const MEASURED = /\b(?:miles?|minutes|hours?|blocks?|yards|feet|percent|dollars|people|of|in|at|and)\b/i;
/** "9 Elm Court" */
export const isAddress = (words: string): boolean => NUMBER.test(words) && !MEASURED.test(words) && ADDRESS.test(words);
const SOMEBODYS = /(?:'s|s')(?: (?:house|home|place|apartment))?$/i;
const PROPER = /^the (?:nearby |local |good )?[A-Z][a-z]{2}/;
const ANY_KIND = onlyPhrases('{place}');
const GOODS = onlyPhrases('{fine}* {goods}');
/** "I need my books" */
const OWN_GOODS = phrases('{my} {goods}');

/** "The corner of Fifth and Main" */
const CORNER = phrases('{the}? corner|intersection|junction of … …? and …');

const isNoPlace = (name: string) =>
  isScreen(name) ||
  NO_PLACE.test(name) || IS_THING.test(name) || (DOING.test(name) && !KIND.test(headOf(name)) && !GOODS.test(name));

function isProof(proof: Proof, name: string, words: string): boolean {
  // Whoever writes speech down gives names their capitals.
  const isNamed = KIND.test(headOf(name)) || isAddress(name) || SOMEBODYS.test(name) || PROPER.test(words);
  const isNear = NEAREST.test(words);
  switch (proof) {
    case 'none':
      return true;
    case 'near':
      return isNear;
    case 'way':
      // A traffic stop is no place, and fast food none that is near.
      return /^(?:the )?(?:nearest|closest) /i.test(words) || ((isNamed || GOODS.test(name)) && isOfWay(words.replace(name, '')));
    default:
      return isNamed || isNear || (proof === 'goods' && GOODS.test(name) && !OWN_GOODS.test(words));
  }
}

/** There is a way to do everything; directions lead to places. */
const VAGUE_WAY = /\b(?:(?<!\bthe )ways?|info|information|details|names?|list|course)$/i;

const CHAIN = phrases('{chain}');
/** "The game at Harbor Park" */
const EVENT = /^(?:the |a |an |my |our )?(?:game|match|concert|party|meeting|wedding|show|practice|appointment) (?:at|in) (.+)$/i;
/** "Best" belongs to the name of some. */
function nameIn(words: string): string {
  if (CHAIN.test(words)) return words;
  const name = without(words, BEFORE_NAME);
  const [proper] = /\b(?!(?:The|Any|An|Some|My) )[A-Z][a-z].*$/.exec(words) ?? [];
  return proper && proper.length > name.length ? proper : name;
}

/** The place that a few words name, if they do; as proof also counts that they call it the end of a way. */
export function placeIn(words: string, proof: Proof): Place | null {
  const behindWay = without(words, WAY);
  const led = behindWay === words ? null : WAY_TO.after(behindWay);
  const way = words.slice(0, words.length - behindWay.length).trim();
  if (led) return placeIn(led, VAGUE_WAY.test(way) && !/^(?:the |my |an? |[A-Z\d])/.test(led) ? 'place' : 'none');
  if (behindWay !== words && HOME.test(behindWay)) return placeIn(behindWay, 'place');
  const todo = PLACE_TO.after(words);
  if ((proof === 'near' && !todo && !NEAREST.test(words)) || (proof === 'way' && !todo && !isOfWay(words))) return null;
  const isNearest = NEAREST.test(words) || (ANY.test(words) && !SOMEBODYS.test(withoutEnd(words)));
  const [, deed, there = ''] = /^(.+?)( (?:near|close to) .+)?$/i.exec(withoutEnd(todo ?? words) || (todo ?? words)) ?? [];
  const usual = deed && (todo || proof === 'goods') && placeFor(deed);
  if (usual) return { name: usual + there, isNearest: true };
  if (todo) return placeIn(OBTAIN.after(todo) ?? todo, 'goods');
  const got = OBTAIN.after(words);
  if (got) return placeIn(got, 'goods');
  const [, venue] = EVENT.exec(words) ?? [];
  if (venue) return placeIn(venue, proof);
  const own = OWN.find(([called]) => called.after(words) !== null && !withoutEnd(called.after(words)!));
  if (own) return { name: own[1], isNearest: false };
  const name = withoutEnd(nameIn(words.replace(BEFORE_NEAREST, ''))).replace(/^ones?$/i, isNearest ? 'place' : '$&');
  if (name.length < 2 || (!CORNER.test(words) && (NO_PLACE.test(words) || isNoPlace(name))) || !isProof(proof, name, words)) return null;
  // Whoever wants groceries has no certain place in mind.
  const isAny = isNearest || (proof !== 'none' && GOODS.test(name)) || (proof !== 'none' && ANY_KIND.test(name) && !THE.test(words));
  return { name: THE.test(words) && !isAny ? `the ${name}` : name, isNearest: isAny };
}

const [GOODS_SPOKEN_OF, SPOKEN_OF] = [phrases('{goods}'), phrases('{goods}|{place}')];

/** What somebody speaks of that is to be had somewhere, or any kind of place: "I'm craving a burger". */
export function spokenOf(words: string, isGoods = false): string | null {
  for (const { index } of words.matchAll(/(?<=^|\s)[^\s,]/g)) {
    const said = words.slice(index);
    const rest = (isGoods ? GOODS_SPOKEN_OF : SPOKEN_OF).after(said);
    const name = rest === null ? '' : without(said.slice(0, said.length - rest.length).replace(/[\s,]+$/, ''), BEFORE_NAME);
    if (name && !GENERAL.test(name)) return name;
  }
  return null;
}
