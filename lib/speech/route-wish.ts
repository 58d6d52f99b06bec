import type { Clause } from './clauses.ts';
import { errandIn } from './errands.ts';
import { onlyPhrases, type Phrases, phrases, wholePhrases } from './phrases.ts';
import { anyOf, isAddress, NO_PLACE, type Place, placeIn, type Proof, spokenOf, withoutEnd } from './place-name.ts';

export interface RouteWish extends Place {
  /** They want to be led there. Otherwise they only speak of it, and are to be asked. */
  isPlain: boolean;
  /** They want it found, and don't say that they want to go: "find a bank". Who is on the way already is asked first. */
  isSearch?: boolean;
}

/** How wishes begin, by how a clause is put. What follows is the place. */
const BEGINNINGS: Record<'wants' | 'wishes' | 'asks' | 'tells', Array<[begins: Phrases, proof: Proof]>> = {
  wants: [
    [phrases('{lead} {me} {to}', '{go} north|south|east|west? {to}', 'search for', 'head for', 'lead|show the way {to}', 'drop {me} off? at|in', '{lead} {the}? {relative} {to}', 'drop {the}? {relative} off? at'), 'none'],
    [phrases('add|make|take {the}* quick|short? stop|waypoint|detour at|by|in|to|for', 'change|switch|update {the}* {way} to'), 'none'],
    [phrases('{call}'), 'place'],
    [phrases('make|set|change? {the}? new? destination {is}?'), 'none'],
    [phrases('{lead} {me}', '{fetch} {me}? for|about?'), 'place'],
    [phrases('{find} {me}? for?', 'assist|help {me} in|with? finding|locating'), 'none'],
    [phrases('assist|help {me} in|with? getting {to}'), 'none'],
    [phrases('go|drive|navigate|head back?', '{to}'), 'place'],
    [phrases(''), 'way'],
  ],
  wishes: [
    [phrases('{lead} {me}? {to}', '{go} {to}', 'get going|moving {to}', 'swing|drop|stop|run|come by'), 'none'],
    [phrases('eat|dine at'), 'none'],
    [phrases('{lead} {my} … {to}'), 'place'],
    [phrases('{call}'), 'place'],
    [
      phrases(
        '{find} {me}? for?',
        'know|see|get|have',
        'be|stop|eat|dine|park|shop|rest|pull over? at|by|in|into',
        'go|drive|navigate|head|reach back?',
        'stop',
      ),
      'place',
    ],
    [phrases('do|hit|try|roll {to}?', '{errand} …* at|to|from'), 'place'],
    [phrases('stop for', 'make a stop for'), 'goods'],
    [phrases('go? eat|grab|get|buy|find', 'go? pick up', 'go out? for'), 'goods'],
  ],
  asks: [
    [
      phrases(
        'how do|can|could|would|should|may {we} {go} {to}',
        'which|what {way} do|should|can {we} go|take? to? {go}? {to}',
        'how {we} can|could|should? {go} {to}',
        'how to {go} {to}',
      ),
      'none',
    ],
    [phrases('where {may}|do {we} {also}* go? to? {obtain}', 'where {we} {may} {also}* go? to? {obtain}', 'where to {obtain}'), 'goods'],
    [phrases('where {may}|do {we} go|stop? for?', 'where {we} {may}', 'who has|sells|serves'), 'goods'],
    [phrases('how do|can|should {we} {go}', 'how to {go}', 'which|what {way} do|should|can {we} go|take? to? {go}?'), 'place'],
    [phrases('what {we} {also}* need|want is'), 'goods'],
    [phrases('what is {near}|there|good to', 'is there anything|something to'), 'goods'],
    [phrases('how do|can|could|should|to {we}? reach'), 'place'],
    [phrases('which|what way is', 'what is at|on'), 'place'],
    [phrases('is|are'), 'near'],
    [phrases('how far|long away? is|are? it? to|until|till? the? next'), 'place'],
    [phrases('how far|long away? is|are? it? to? from here?', 'how many miles|minutes is? it? away? to|is|are'), 'near'],
    [phrases('do we have|pass', 'does {the} {area} have'), 'place'],
    [phrases('where is|are there?', 'where|if|whether there is|are', 'is|are there', 'am|are {we} anywhere? near|close to?', 'where'), 'place'],
    [phrases('what|which is|are', 'what|which|any'), 'near'],
    [phrases('what|which'), 'way'],
    [phrases(''), 'way'],
  ],
  tells: [
    [
      phrases(
        '{we} can|could not {also}* {find}',
        'there is nowhere',
        '{we} am|are in need of',
        'there must|has to? be',
      ),
      'place',
    ],
    [
      phrases('{we} {also}* need help|assistance in|with? finding|locating', '{we} {also}* need help|assistance in|with? getting {to}'),
      'none',
    ],
    // "I want go to hotel"
    [phrases('{we} {also}* want|need|like {go} {to}', 'you {lead} {me} {to}'), 'none'],
    [phrases('{we} {find} {me}? for?'), 'place'],
    [
      phrases(
        '{we}? {also}* need|want|require',
        '{we} would like|love',
        '{the} {relative} {also}* want|wants|need|needs',
        '{we} {also}* could|can {also}* use',
        '{we} {also}* could|can {also}* go for',
        '{we} {also}* could|can {also}* do with',
        '{we} am|are {also}* dying for',
        '{we} {also}* feel like {having}?',
        '{we} am|are {also}* craving',
        '{we} am|are in the mood for',
      ),
      'goods',
    ],
    [phrases('{we}? am|are? looking|trying to {obtain}', '{we}? am|are? looking|searching|hungry|thirsty for'), 'goods'],
  ],
};

/** Wherever somebody says one of these, the end of the way follows. */
const WAY_ANYWHERE = /\b(?:directions|route|address|traffic(?: like)?(?: on the way)?|ride|lift|way(?= .*\b(?:traffic|tolls?|highways?)\b)|(?:fastest|quickest|shortest|easiest) way) (?:to|for|of) (.+)$/i;
const NEAREST_ANYWHERE = /\b(?:nearest|closest) (?!to\b).+$/i;

/** Who speaks of the way as well names the end of it: "San Diego and skip the toll road" */
const HAS_WAY = phrases(
  '…* {quick} {way}',
  '…* skip|avoid|avoiding|without {the}* {roadside}',
  '…* no|least|less {roadside}',
);

/** They name no place themselves, and mean one that was just spoken of. */
const POINTS = wholePhrases(
  'when',
  '{lead} {me}? there',
  '{go} there',
  'how do|can {we} {go} there',
  '{fetch}? {me}? {the}* {quick}* {way} there',
  'where to',
  '{fetch}? {me}? {the}* {quick}* {way} to it',
  'navigate|drive',
  'where {may}|do {we} {also}* go|eat|drink to?',
  'where {may}? {we}? {may}? {also}* go? to? {obtain} some|any|it|one|that|them',
  '{fetch}? {me}? the|a|an? {quick}* {way}',
  'what is {the}* {quick}* {way}',
  'what|which {somewhere}? is|are {also}* {the}* {near}|{quick} to? {go}? {to}?',
  'is|are there {the}? {somewhere}|{near}|one {near}*',
);
/** "I want to visit my friend, where does she live?" */
const THEIRS = /\b(?:his|her|their) (?:house|place|home|address)\b|\bwhere (?:does )?(?:he|she|they) lives?\b/i;
const SOMEBODY = /\b(?:[Mm]y|[Oo]ur|an?) ((?:(?:girl|boy)?friend|son|daughter|mother|mom|father|dad|brother|sister|aunt|uncle)(?: [A-Z]\w+)?)\b/;
const HEADING = phrases(
  '{we} am|are {also}* going|heading|headed|driving {to}',
  '{we} am|are on {my} way {to}',
  '{we} am|are {also}* late for',
  'be at|in',
  'visit|see|meet',
  '{go} {to}',
);
const SAID_PLACE = / (?:at|to|from|called|named|lives [io]n) (?!.* (?:at|to|from|called|named) )(.+)$/i;

/** The place that is spoken of beside a wish that names none: "My friend is at the harbor, take me there". */
function placeSpokenOf(clauses: Clause[]): Place | null {
  for (const { act, words } of clauses) {
    if (act === 'forbids' || POINTS.test(words)) continue;
    const place = placeIn(HEADING.after(words) ?? SAID_PLACE.exec(words)?.[1] ?? '', 'none');
    if (place) return place;
  }
  const goods = clauses.map(({ words }) => spokenOf(words)).find(Boolean);
  return goods ? { name: goods, isNearest: true } : null;
}

/** Who says one of these, and names a kind of place, wants to go there, however they put it. */
const SEEKS = anyOf(
  'routes?|directions|address|location|navigate|traffic|my options',
  'nearest|closest|nearby|close by|around here|near (?:me|here|us)|in town|within|on (?:the|my) way',
  '(?:fast|quick|short)est|how (?:do|can|to) (?:i |we )?get|where (?:can|could) (?:i|we)',
  '(?:tak|gett?|driv|bring|lead|guid|direct|rout)(?:e|ing)? (?:me|us) (?:to|home|around|there)',
  '(?:his|her|their) house|where (?:does )?(?:he|she|they) live',
);
const HOMEWARD = /\b(?:(?:get|getting|go|going|head|heading|driving|reach|way|me|us) home|(?:to|of) my (?:house|home|place))\b/i;

/** "… take me there" */
export const LEADS_THERE = wholePhrases('when', '{lead} {me}? there', '{go} there');

/** "Send my location to the office": it goes there, and they don't. */
const SENDS = phrases('send|share|forward|text|give {my}');

/** "I'm going to the bank, what is the fastest route?" */
export function readPointing(said: Clause[]): RouteWish | null {
  const clauses = said.filter(({ words }) => !SENDS.test(words));
  const points = clauses.find(({ act, words }) => act !== 'forbids' && POINTS.test(words));
  const seeks = points ?? clauses.find(({ act, words, isWish }) => (act === 'wants' || act === 'asks' || isWish) && SEEKS.test(words));
  if (!seeks) return null;
  const isPlain = seeks.act === 'wants';
  const somebody = clauses.some(({ words }) => THEIRS.test(words)) && clauses.map(({ words }) => SOMEBODY.exec(words)?.[1]).find(Boolean);
  if (somebody) return { name: `${somebody}'s house`, isNearest: false, isPlain };
  const place = points && placeSpokenOf(clauses);
  if (place) return { ...place, isPlain };
  const name = clauses.map(({ words }) => spokenOf(words)).find(Boolean);
  if (name) return { name, isNearest: true, isPlain: false };
  // Others are passed on the way home.
  return clauses.some(({ words }) => HOMEWARD.test(words)) ? { name: 'home', isNearest: false, isPlain: false } : null;
}

const ACTIVITY = onlyPhrases('{activity}');

/** "Find my keys", "look for a sign" */
const OWN_THING = phrases('{find} {me}? for? {my}|his|her|their', 'look for');
/** Nobody goes anywhere to open it, or to be shown what is theirs: "open the garage". */
const OPENS = phrases('open|start|begin|use|read|make|create|set|check|list|send|tell', 'show the', '{fetch} {me}? {my}');

/** "Take me to the bank", "directions to the bank", but not "find a bank" */
const GOES = phrases(
  '{lead} {me}? {to}|home|downtown',
  'drive|navigate|steer|guide|route|drop {me}',
  '{go} north|south|east|west? back? {to}|home|downtown',
  'head|lead|show|make|add|change|switch|update|set {me}? {the}* {way}|stop|waypoint|destination',
  '{fetch}? {me}? {the}* {quick}* {way} back? {to}|for|of|home',
);

/** "Film the road ahead" */
const DOES = phrases('… the|a|an|my|our');
const NAMES_FIRST = phrases('{place}|{goods}|{quick}|{near}|{fine}|{the}|home|downtown');

/** "Call Anna", "change the station", "full stop": an order, or no name at all. */
const NO_NAME = phrases('{the}* {order}|previous|last|other|another', '{the}* … …? {the}|{me}', '{the}* … …? stop');

/** Those who say so may want to go on somewhere else, or answer somebody. */
const DOUBTFUL = phrases('{call}', '{to}', 'add|make|take {the}* quick|short? stop|waypoint|detour');
/** "Take Elm Street": they want to drive along it. */
const ALONG = /^(?:take|use) (?!me\b|us\b|.* (?:to|home)\b)/i;
/** "Post office, please" */
const ALONE = wholePhrases('when', '{the}|{near}|{fine}* {place}', '{the}? {somewhere} to {obtain}');
/** "Mill Pond" */
const NAME = /^[A-Z][\w'&-]*(?: (?:of |the |and )?[A-Z\d][\w'&-]*){1,4}$/;
const BEGINS_ALONE = phrases('{the}|{near}|{fine}* …? …? {place}|{street}|{somewhere}|work', '… …? …? …? …? {street}|{byway}');
const WORK_ALONE = wholePhrases('when', '{the}* work');
/** A doctor may be spoken to, and "stop" is none. */
const NO_WISH = onlyPhrases('{the}|{near}', '{addressed}|stop|place|shop|station');
const NAMED_ALONE = phrases('{the}* …? …? {place}|{street}');
const STATES = phrases('…* {aux}');
/** Where somebody has to be */
const AT = phrases('be at|in', '{to}');
const TO = phrases('{to}');
const TO_WORK = wholePhrases('when', '{to} {the}* work');

const LIVES =
  /^where does (.+?) live\b|\bwhere (.+?) lives\b|\b((?:my|our) friends?(?: \w+)?) lives?\b|(?:^what is |\b(?=my |our ))(.+?)'s (?:home )?address$/i;

/** How far it is to the homes that people know, nobody else can tell. */
const FAR_HOME = /^(?:how (?:far|long|many)\b|.*\btraffic\b).* (?:is|to|from|get|am) (home|(?:(?:my|our|an?) )?\S+?(?:'s|s'?) (?:house|place))\b/i;

const DAILY = wholePhrases('when', '{we}? {also}* need|want|require {the}* {daily}');

/** "Hardware store, I need screws": who says nothing but a place wants to go there. */
export function placeAlone({ act, words, isWish, isPolite }: Clause, isCalled = false): RouteWish | null {
  const named = TO.after(words) ?? words;
  if (isCalled && NAME.test(words) && !NO_NAME.test(words)) return { name: words, isNearest: false, isPlain: false };
  if (act === 'asks' || isWish || !BEGINS_ALONE.test(named) || STATES.test(words)) return null;
  const alone = withoutEnd(named);
  const isAlone = isAddress(named) || ALONE.test(alone) || ((isPolite || isCalled) && NAMED_ALONE.test(alone) && !NO_NAME.test(alone));
  if ((isPolite || isCalled) && WORK_ALONE.test(alone)) return { name: 'work', isNearest: false, isPlain: false };
  const place = isAlone && !NO_WISH.test(alone) ? placeIn(named, 'place') : null;
  return place && { ...place, isPlain: false };
}

/** Where the speaker wants to go, if that is what a clause is about. */
export function readRoute(clause: Clause): RouteWish | null {
  const { act, words, isWish } = clause;
  if (act === 'forbids' || DAILY.test(words) || SENDS.test(words)) return null;
  const somebody = act === 'tells' ? undefined : LIVES.exec(words)?.slice(1).find(Boolean);
  if (somebody && !NO_PLACE.test(somebody)) return { name: `${somebody}'s house`, isNearest: false, isPlain: false };
  const [, home] = (act === 'asks' && FAR_HOME.exec(words)) || [];
  if (home) return { name: home.toLowerCase() === 'home' ? 'home' : home, isNearest: false, isPlain: false };
  if (TO_WORK.test(words)) return { name: 'work', isNearest: false, isPlain: false };
  const errand = errandIn(words, isWish);
  if (errand) return { name: errand, isNearest: true, isPlain: false };
  for (const [begins, proof] of BEGINNINGS[isWish ? 'wishes' : act]) {
    const rest = begins.after(words);
    if (rest === words && act === 'wants' && DOES.test(words) && !NAMES_FIRST.test(words)) continue;
    const place = rest && placeIn(rest, proof === 'place' && act === 'wants' && OPENS.test(words) ? 'way' : OWN_THING.test(words) ? 'place' : AT.test(words) && HAS_WAY.test(rest) ? 'none' : proof);
    if (place && (act === 'wants' || act === 'asks' || !ACTIVITY.test(withoutEnd(rest))))
      return { ...place, isPlain: act === 'wants' && !DOUBTFUL.test(words) && !ALONG.test(words), isSearch: !GOES.test(words) };
  }
  const [, end] = WAY_ANYWHERE.exec(words) ?? [];
  const [nearest] = NEAREST_ANYWHERE.exec(words) ?? [];
  const meant = (end && placeIn(end, 'none')) || (nearest && placeIn(nearest, 'near'));
  return meant ? { ...meant, isPlain: false } : null;
}
