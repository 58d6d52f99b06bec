import type { Clause } from './clauses.ts';
import { after, anyOf, phrases, without } from './phrases.ts';

export interface RouteWish {
  /** As it was said, without what only tells of the way there: "the mall", "home". */
  name: string;
  /** Any will do as long as it is near. */
  isNearest: boolean;
  /** They want to be led there. Otherwise they only speak of it, and are to be asked. */
  isPlain: boolean;
}

/** "The nearest gas station", as it is searched for and spoken of. */
export const placeOf = ({ name, isNearest }: RouteWish): string => `${isNearest ? 'the nearest ' : ''}${name}`;

/**
 * What makes a few words a place to go to: nothing more, that they name one, one near by, or what one drives somewhere for.
 * For all of them it is enough to be called the end of a way: "directions to …".
 */
type Proof = 'none' | 'place' | 'near' | 'goods' | 'way';

/** How wishes begin, by how a clause is put. What follows is the place. */
const BEGINNINGS: Record<'wants' | 'wishes' | 'asks' | 'tells', Array<[begins: RegExp, proof: Proof]>> = {
  wants: [
    [phrases('{lead} {me} {to}', '{go} {to}', 'visit', 'search for'), 'none'],
    [phrases('{lead} {me}', '{fetch} {me}? for?'), 'place'],
    [phrases('{find} {me}? for?'), 'none'],
    [phrases('go|drive|navigate|head back?'), 'place'],
    [/^/, 'way'],
  ],
  wishes: [
    [phrases('{lead} {me}? {to}', '{go} {to}', 'get going|moving {to}', 'visit'), 'none'],
    [phrases('{find} {me}? for?', 'know|see|get|have', 'be|stop|eat|dine|park|stay|shop|rest at|by|in', 'go|drive|navigate|head back?'), 'place'],
    [phrases('eat|grab'), 'goods'],
  ],
  asks: [
    [phrases('how do|can|could|would|should|may {we} {go} {to}', 'how {we} can|could|should? {go} {to}', 'how to {go} {to}'), 'none'],
    [phrases('where {may}|do {we} {also}* go? to? {obtain}', 'where {we} {may} {also}* go? to? {obtain}', 'where to {obtain}'), 'goods'],
    [phrases('where {may}|do {we}', 'where {we} {may}'), 'goods'],
    [phrases('where|what|which is|are there?', 'is|are there', 'am|are {we} near|close to?', 'where'), 'place'],
    [phrases('what|which|any'), 'near'],
  ],
  tells: [
    [phrases('{we} {also}* need|want', '{we} would like|love', '{we} am|are {also}* looking|searching for', '{we} am|are in need of', 'there must be'), 'place'],
    [/^/, 'way'],
  ],
};

/** "An address and directions by the fastest route to …" */
const WAY = phrases('and|or|by|via|with|on? {the}* {quick}* {way}');
const WAY_TO = phrases('{to}|for|of', 'that leads|goes to', 'from here to', 'how to get to');
const BEFORE_NAME = phrases('{the}', '{near}', '{fine}');

/** What one does at a place, and what it is called for that. */
const PLACE_TO = phrases('{the}* {fine}* {somewhere} to', '{the}* {fine}* {somewhere} where? {we} can|could');
const OBTAIN = phrases('{obtain}');
const CALLED_FOR: Array<[deed: RegExp, place: string]> = [
  [phrases('eat|dine'), 'restaurant'],
  [phrases('park'), 'parking'],
  [phrases('rest', 'take a break|nap', 'stop'), 'rest stop'],
  [phrases('sleep', 'stay', 'spend the night'), 'hotel'],
  [phrases('charge'), 'charging station'],
  [phrases('refuel', 'fill up', 'tank'), 'gas station'],
];

/** Behind these words a name is over: what follows tells of the way, the time or the reason. */
const NAME_ENDS = new RegExp(
  [
    String.raw`${anyOf('near')}(?: (?:to )?(?:by|here|me|us|my|our|this|where)\b.*)?$`,
    String.raw`(?:with|within|without|avoid|avoiding|and avoid|having)\b.*\b${anyOf('roadside')}\b.*$`,
    String.raw`(?:around|in|from) (?:here|there|me|us|town|this|${anyOf('the')}(?: \w+)? ${anyOf('area')})\b.*$`,
    String.raw`(?:by|via|using|on|along|through|taking) (?:${anyOf('the')} )?(?:\w+ )?${anyOf('way')}\b.*$`,
    String.raw`(?:that|which|who|for|to|so|because|before|after|if|where|when|while|as|by|is|are)(?: .*)?$`,
    String.raw`(?:${anyOf('quick')} )+${anyOf('way')}$`,
    String.raw`and (?:${anyOf('nowhere')}|${anyOf('lead')}|${anyOf('fetch')}|${anyOf('go')})\b.*$`,
    String.raw`(?:for )?${anyOf('when')}$`,
  ]
    .map((words) => String.raw`[\s,]+${words}`)
    .join('|'),
  'i',
);
const withoutEnd = (text: string): string => {
  const name = text.replace(NAME_ENDS, '');
  return name === text ? name.trim() : withoutEnd(name);
};

/** Nobody is led there, whoever speaks of it. */
const NO_PLACE = phrases('{nowhere}', '{the}* {view}', '{the} {thing}', '{the}* one|ones');
const NEAREST = /\b(?:nearest|closest|nearby|near(?= (?:me|here|us|by|this)\b|\W*$)|around (?:here|me)|close by)\b/i;
const ANY = phrases('a|an|any');
const THE = phrases('the');
/** Everybody has their own. */
const OWN: Array<[called: RegExp, name: string]> = [
  [phrases('back? {the}* home', '{my} house|place'), 'home'],
  [phrases('back? {my}* work|office|workplace'), 'work'],
];
const PLACE = new RegExp(String.raw`(?:^|[\s-])${anyOf('place')}(?:e?s)?(?:$| with | in | on | at | near | of )|'s?(?: (?:house|home|place|apartment))?$|\b${anyOf('street')}\.?$`, 'i');
const GOODS = new RegExp(String.raw`^${anyOf('goods')}$`, 'i');

type Place = Pick<RouteWish, 'name' | 'isNearest'>;

const PROVES: Record<Proof, (name: string, words: string) => boolean> = {
  none: () => true,
  place: (name, words) => PLACE.test(name) || NEAREST.test(words),
  goods: (name, words) => GOODS.test(name) || PROVES.place(name, words),
  near: (_, words) => NEAREST.test(words),
  way: (_, words) => /^(?:the )?(?:nearest|closest) /i.test(words),
};

/** The place that a few words name, if they do; as proof also counts that they call it the end of a way. */
function placeIn(words: string, proof: Proof): Place | null {
  const behindWay = without(words, WAY);
  const led = behindWay === words ? null : after(behindWay, WAY_TO);
  if (led) return placeIn(led, 'none');
  const isNearest = NEAREST.test(words) || ANY.test(words);
  const todo = after(words, PLACE_TO);
  const usual = CALLED_FOR.find(([deed]) => deed.test(todo ?? words));
  if (usual && (todo || proof === 'goods')) return { name: usual[1], isNearest };
  if (todo) return placeIn(after(todo, OBTAIN) ?? '', 'goods');
  const own = proof !== 'way' && OWN.find(([called]) => after(words, called) !== null && !withoutEnd(` ${after(words, called)!}`));
  if (own) return { name: own[1], isNearest: false };
  const name = withoutEnd(` ${without(words, BEFORE_NAME)}`);
  if (name.length < 2 || NO_PLACE.test(words) || NO_PLACE.test(name) || !PROVES[proof](name, words)) return null;
  return { name: THE.test(words) && !isNearest ? `the ${name}` : name, isNearest };
}

const ACTIVITY = new RegExp(String.raw`^${anyOf('activity')}$`, 'i');

/** Where the speaker wants to go, if that is what a clause is about. */
export function readRoute({ act, words, isWish }: Clause): RouteWish | null {
  if (act === 'forbids') return null;
  for (const [begins, proof] of BEGINNINGS[isWish ? 'wishes' : act]) {
    const rest = begins.test(words) ? words.replace(begins, '') : '';
    const place = rest && placeIn(rest, proof);
    if (place && (act === 'wants' || !ACTIVITY.test(withoutEnd(rest)))) return { ...place, isPlain: act === 'wants' };
  }
  return null;
}
