/*
 * Turns a question and the facts known at that moment into a short spoken sentence, without
 * waiting for any service. The question is tried against a table of patterns, each paired with a
 * function that words one topic from the same facts. The first text that isn't empty wins, so the
 * order of the table is part of the behaviour, and an empty string is how a function passes the
 * question on. What no row answers may still get a nearby place, a reported hazard or the fixed
 * refusal. A remark that nobody asked for skips the table and uses the camera's sentence alone.
 */
import { hazardInWords, kindOf, ranked } from '../../lib/hazards/kinds.ts';
import { REPORTED } from '../../lib/hazards/table.ts';
import { readSentence, type Sentence } from '../../lib/speech/sentence.ts';
import { sightingIn } from '../../lib/speech/sightings.ts';
import { isBeingStopped } from '../../lib/speech/traffic-stop.ts';
import { asksForTurn, farPlace } from '../../lib/speech/way-questions.ts';

/** What is known when a driver asks something. */
export interface Facts {
  roadName?: string;
  town?: string;
  /**
   * Filled only when the road's limit is posted, so that the answers can state it as a fact.
   */
  limitMph?: number;
  /** Whole mph. */
  speedMph?: number;
  destination?: string;
  /**
   * While this is false, the answers on route and arrival say that no route is active, even if a
   * destination is known.
   */
  isGuided: boolean;
  /** The AR drive page asks, which has no SOS and takes reports by a tap alone. */
  isDrivePage: boolean;
  /** Degrees from north. */
  heading?: number;
  /**
   * Comes without its final full stop, because turnOf puts one after it.
   */
  nextInstruction?: string;
  minutesLeft?: number;
  milesLeft?: number;
  /** On the driver's clock. */
  arrival?: string;
  /** The camera's objects, the most frequent first. */
  seen: Array<{ name: string; count: number }>;
  /**
   * The order matters: an answer names the first two that fit and drops the rest.
   */
  hazards: Array<{ type: string; miles: number }>;
  /** The nearest place that the words fit, if they ask for one. */
  place?: { name: string; address: string; miles: number };
}

/**
 * The endpoints compare a reply with this very sentence to mark it as unknown, so a reply that
 * adds a word to it would lose that mark.
 */
export const CANNOT = "I can't answer that here. Ask me about the road, your route, places nearby or hazards.";

/**
 * Below a tenth the rounded figure could be "0.0 miles away", as for 0.04, so that range gets
 * words instead.
 */
const milesAway = (miles: number) => (miles < 0.1 ? 'right here' : `${miles.toFixed(1)} miles away`);
/**
 * Three parts become "a, b and c", one part stays as it is, and no parts give an empty string.
 */
const list = (parts: string[]) => (parts.length > 1 ? `${parts.slice(0, -1).join(', ')} and ${parts.at(-1)}` : (parts[0] ?? ''));
/**
 * Plurals follow the few rules that are needed: 2 of "car" are "2 cars", 2 of "bus" are "2 buses",
 * and "person" has its own form.
 */
const counted = ({ name, count }: { name: string; count: number }) => {
  if (count === 1) return `one ${name}`;
  return `${count} ${name === 'person' ? 'people' : `${name}${name.endsWith('s') ? 'es' : 's'}`}`;
};

/**
 * Names three kinds at most, which keeps it short to listen to. With nothing in view it is empty,
 * and answerFrom goes on to its next row.
 */
const sceneOf = ({ seen }: Pick<Facts, 'seen'>) => (seen.length ? `I see ${list(seen.slice(0, 3).map(counted))}.` : '');

/** Whoever asks for one kind isn't told of another. */
const ASKED_FOR = ranked((key) => REPORTED[key].voice).map(({ key, words }) => ({ key, words: new RegExp(`\\b(?:${words})(?:s|ed)?\\b`) }));

/**
 * Bound to the start of a clause, so "report a pothole" is an order while "has anybody reported a
 * pothole" is not.
 */
const REPORTS = /^(?:report|mark|record)\b/i;

/**
 * Whoever tells of a hazard learns how to report it, as nothing is stored here; whoever asks hears
 * what others reported. A kind named in the question narrows the list: with only a pothole
 * reported, "is there an accident ahead" gets "Nobody has reported an accident near you."
 */
function hazardsOf({ hazards, isDrivePage }: Facts, asked: string, sentence: Sentence): string {
  // They have seen it, whoever else has.
  const isSeen = ASKED_FOR.some(({ words }) => sightingIn(sentence, words)) || sentence.clauses.some(({ act, words }) => act === 'wants' && REPORTS.test(words));
  if (isSeen) return `${isDrivePage ? 'Tap the warning sign' : 'Say "report a hazard"'} to warn other drivers.`;
  // If the question names two kinds, the one that ranks first in ASKED_FOR decides.
  const kind = ASKED_FOR.find(({ words }) => words.test(asked))?.key;
  const told = kind ? hazards.filter(({ type }) => kindOf(type) === kind) : hazards;
  return told.length
    ? `Drivers reported ${list(told.slice(0, 2).map(({ type, miles }) => `${hazardInWords(type)} ${milesAway(miles)}`))}.`
    : `Nobody has reported ${kind ? hazardInWords(kind) : 'anything'} near you.`;
}

/** Of a place on the way nobody has worked out the time. */
const TIME_AT = /\b(?:(?:get|be|arriv\w*|eta) (?:to|at)|reach) (?!(?:(?:the|my|our) )?(?:there|destination)\b)(?:(?:the|my|our) )?([^?.]+)/;

/**
 * The known time belongs to the destination alone. "When do we get to the gas station" yields "gas
 * station", which isn't in "Mill Pond", so the time is withheld. "The destination" and "there" are
 * kept out of TIME_AT and do get it.
 */
function arrivalOf({ isGuided, destination, arrival, minutesLeft }: Facts, asked: string): string {
  if (!isGuided) return 'No route is active.';
  const place = /\bhome\b/.test(asked) ? 'home' : TIME_AT.exec(asked)?.[1];
  if (place && !destination?.toLowerCase().includes(place.trim())) return "I don't know when you'll get there.";
  // Compared with undefined because 0 is a known value: it is told as 1 minute, not as unknown.
  const minutes = minutesLeft === undefined ? '' : inMinutes(minutesLeft);
  if (arrival) return `You arrive around ${arrival}${minutes && `, in ${minutes}`}.`;
  return minutes ? `You arrive in about ${minutes}.` : "I don't know when you'll arrive.";
}

function paceOf({ speedMph = 0, limitMph }: Facts): string {
  if (!speedMph) return "You're not moving.";
  return `You're going ${speedMph} miles per hour. ${limitMph ? `The limit here is ${limitMph} miles per hour.` : "I don't know of a posted limit here."}`;
}

const inMinutes = (minutes: number) => {
  // Never below one: 0.3 minutes would round to "0 minutes".
  const whole = Math.max(1, Math.round(minutes));
  return `${whole} ${whole === 1 ? 'minute' : 'minutes'}`;
};

/**
 * Answers only for a place that the question names. "How far is it" names none and "the nearest
 * accident" names a hazard, so both get an empty string, and the later rows for the route and for
 * hazards take them.
 */
function distanceOf({ isGuided, destination, place, milesLeft, minutesLeft }: Facts, asked: string): string {
  const name = farPlace(asked);
  if (!name || ASKED_FOR.some(({ words }) => words.test(name))) return '';
  // For the destination the route's own remaining distance is known, which is better than a
  // straight line.
  if (isGuided && destination?.toLowerCase().includes(name)) return routeOf({ isGuided, destination, milesLeft, minutesLeft });
  if (/\b(?:long|minutes)\b/.test(asked)) return "I don't know how long that will take.";
  // These miles are measured in a straight line, so the sentence has to say so, except where the
  // place is right here.
  return place ? `${place.name} is ${milesAway(place.miles)}${place.miles < 0.1 ? '' : ', as the crow flies'}.` : "I don't know how far that is.";
}

/**
 * An instruction counts as the next exit only if it mentions an exit or a ramp. Asked for the exit
 * while "Turn left onto Canal Road" comes next, it says that it doesn't know.
 */
function turnOf({ isGuided, nextInstruction }: Facts, asked: string): string {
  const wanted = /\bexit\b/.test(asked) ? 'exit' : 'turn';
  const isTold = nextInstruction && (wanted === 'turn' || /\b(?:exit|ramp)\b/i.test(nextInstruction));
  if (isTold) return `${comingUp(nextInstruction)}.`;
  return isGuided ? `I don't know the next ${wanted}.` : 'No route is active.';
}

function routeOf({ isGuided, destination, minutesLeft, milesLeft }: Pick<Facts, 'isGuided' | 'destination' | 'minutesLeft' | 'milesLeft'>): string {
  if (!isGuided) return 'No route is active.';
  // Values that are missing or 0 drop out, so 12 minutes and 5 miles give "12 minutes, 5.0 miles",
  // and 5 miles alone give "5.0 miles".
  const left = [minutesLeft && inMinutes(minutesLeft), milesLeft && `${milesLeft.toFixed(1)} miles`].filter(Boolean).join(', ');
  return `You're on the way${destination ? ` to ${destination}` : ''}.${left ? ` ${left} to go.` : ''}`;
}

/** Without its distance a turn must not sound as if it were here. */
const comingUp = (turn: string) => (/^(?:in |you |next, )/i.test(turn) ? turn : `Next, ${turn[0]!.toLowerCase()}${turn.slice(1)}`);

/**
 * Used twice: as a row of the table, and after it, where it keeps an empty view from ending in the
 * refusal.
 */
const SCENE =
  /\bwhat (?:do|can|did) you see\b|\bwhat are you (?:seeing|looking at)\b|\bdo you see (?:anything|something)\b|\bdescribe\b|\blook (?:around|ahead)\b|\bscan\b|\bwhat(?: is|'s) (?:ahead|in front|around)\b/;

/**
 * Clockwise in steps of 45 degrees, as the heading is turned into an index: 95 / 45 rounds to 2,
 * east. 350 / 45 rounds to 8, and the remainder by 8 brings it back to 0, north.
 */
const COMPASS = ['north', 'northeast', 'east', 'southeast', 'south', 'southwest', 'west', 'northwest'];

/** The first that fits answers; an empty answer leaves the question to the next. */
const ANSWERS: Array<[asked: RegExp | ((sentence: Sentence) => boolean), answer: (facts: Facts, asked: string, sentence: Sentence) => string]> = [
  [/\bthanks?\b/, () => "You're welcome."],
  [/^(?:(?:hey |ok |okay )?korvel(?: eye)?|yes|okay|ok)$/, () => "I'm here. What do you need?"],
  [
    ({ help }) => help !== null,
    ({ isDrivePage }) => (isDrivePage ? 'Call the emergency number if anybody needs help.' : 'Is anybody hurt? Say SOS, or call the emergency number.'),
  ],
  // Where there is one, it has started already.
  [isBeingStopped, () => "Stay calm. Safety mode isn't available here."],
  [SCENE, sceneOf],
  [/\btoo (?:fast|slow)\b|\bshould i (?:slow down|speed up)\b|\bspeeding\b|\b(?:over|under|above) the (?:speed )?limit\b/, paceOf],
  [/\bspeed limit\b|\b(?:the|what) limit\b(?! of\b)/, ({ limitMph }) => (limitMph ? `The limit here is ${limitMph} miles per hour.` : "I don't know of a posted limit here.")],
  [asksForTurn, turnOf],
  [/\bhow (?:far|long|many)\b/, distanceOf],
  [/\bhow (?:do|can) (?:i|we) report\b/, ({ isDrivePage }) => (isDrivePage ? 'Tap the warning sign.' : 'Say what you see, as in "report a pothole".')],
  [
    /\bhazards?\b|\baccidents?\b|\bcrash|\bpolice\b|\bcops?\b|\bconstruction\b|\bpotholes?\b|\bdebris\b|\bflood|\b(?:road|lane)s? clos|\btraffic (?:jam|ahead|like)\b|\bhow(?:'s| is) (?:the )?traffic\b|\b(?:any|much|bad|heavy) traffic\b(?! lights?\b)|\banything (?:ahead|reported)\b|\bis ahead\b/,
    hazardsOf,
  ],
  [/\b(?:when|what time)\b.*\b(?:arriv\w*|get there|be there|get (?:home|in|to)|be home|reach)\b|\barrival\b|\beta\b|\b(?:we|i) be late\b/, arrivalOf],
  [
    /\bhow (?:far|long|many (?:miles|minutes))(?:$| (?:(?:is|does|will) it|is the (?:drive|trip|way|route)|to|until|till|left|more|do|are|have(?! \w+ (?:been|driven|come|gone))|still)\b)|\bhow much (?:longer|further|farther)(?:$| (?:(?:is|will) it|do we|(?:to|until|till) (?:we|i|arriv\w*))\b)|(?<!\b(?:cancel|change|clear|end|save|stop|at|around|by|near) )\b(?:active|my|the) (?:route|destination)\b|\broute status\b|\bwhere (?:are|am) (?:we|i) (?:going|heading)\b|\bthere yet\b|\bis it (?:still )?far\b|\bhow much time\b/,
    routeOf,
  ],
  [
    /\bwhere (?:(?:am|are) (?:i|we)|(?:i|we) (?:am|are))\b|\b(?:what|which) (?:road|street|town|city) (?:is this|am i|are we)\b|\bwhat(?:'s| is) (?:the name of )?this (?:road|street|town|city)\b|\bi(?:'m| am) lost\b/,
    ({ roadName, town }) => (roadName ? `You're on ${roadName}${town ? ` in ${town}` : ''}.` : "I don't know this road."),
  ],
  [
    /\b(?:which way|(?:what|which) direction) (?:am|are) (?:i|we) (?:heading|going|driving|facing)\b/,
    ({ heading }) => (heading === undefined ? "I don't know which way you're heading." : `You're heading ${COMPASS[Math.round(heading / 45) % 8]}.`),
  ],
  [/\bhow fast (?:am|are)\b|\b(?:my|current|our) speed\b/, ({ speedMph = 0 }) => (speedMph ? `You're going ${speedMph} miles per hour.` : "You're not moving.")],
];

/** Whoever wants a place says so; other words only sound like the name of one. */
const WANTS_PLACE = /\b(?:where|nearest|closest|nearby|near|around here|find|any|need|want|looking for|is there|are there)\b/;

/** One or two short sentences from what is known, and nothing that isn't; empty when there is nothing to say. */
export function answerFrom(question: string, facts: Facts): string {
  // The patterns are in lower case with a straight apostrophe, and many phone keyboards write a
  // curly one.
  const asked = question.toLowerCase().replaceAll('’', "'");
  const sentence = readSentence(question);
  // A row may fit and still have nothing to say. "How far is it" first meets distanceOf, which
  // returns an empty string, and then reaches routeOf further down. Moving a row can therefore
  // change answers that seem unrelated.
  for (const [words, answer] of ANSWERS) {
    const isMeant = words instanceof RegExp ? words.test(asked) : words(sentence);
    const text = isMeant && answer(facts, asked, sentence);
    if (text) return text;
  }
  // The phone has words of its own for a camera that sees nothing.
  if (SCENE.test(asked)) return '';
  const { place } = facts;
  // A place may have been found for words that asked for none: "what is love" leaves "love" to
  // search for. Without a word of wanting, such a find isn't told.
  if (place && WANTS_PLACE.test(asked)) return `The nearest is ${place.name}, ${milesAway(place.miles)}, ${place.address}.`;
  // Catches kinds of hazard that the table's own pattern doesn't list, such as the ambulance in
  // "is there an ambulance ahead".
  return /\b(?:any|ahead|on the road)\b/.test(asked) && ASKED_FOR.some(({ words }) => words.test(asked)) ? hazardsOf(facts, asked, sentence) : CANNOT;
}

/**
 * Compared with the camera's labels exactly as they arrive.
 */
const TRAFFIC = ['car', 'truck', 'bus'];

/** What is worth a sentence when nobody asked. Drivers see cars all day. */
export const remarkOn = ({ seen }: Facts) => sceneOf({ seen: seen.filter(({ name }) => !TRAFFIC.includes(name)) });
