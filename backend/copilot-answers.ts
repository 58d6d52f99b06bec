import { hazardInWords } from '../lib/hazards/kinds.ts';

/** What is known when a driver asks something. */
export interface Facts {
  roadName?: string;
  town?: string;
  limitMph?: number;
  /** Whole mph. */
  speedMph?: number;
  destination?: string;
  isGuided: boolean;
  nextInstruction?: string;
  minutesLeft?: number;
  milesLeft?: number;
  /** The camera's objects, the most frequent first. */
  seen: Array<{ name: string; count: number }>;
  hazards: Array<{ type: string; miles: number }>;
  /** The nearest place that the words fit, if they ask for one. */
  place?: { name: string; address: string; miles: number };
}

export const CANNOT = "I can't answer that here. Ask me about the road, your route, places nearby or hazards.";

const milesAway = (miles: number) => (miles < 0.1 ? 'right here' : `${miles.toFixed(1)} miles away`);
const list = (parts: string[]) => (parts.length > 1 ? `${parts.slice(0, -1).join(', ')} and ${parts.at(-1)}` : (parts[0] ?? ''));
const counted = ({ name, count }: { name: string; count: number }) => {
  if (count === 1) return `one ${name}`;
  return `${count} ${name === 'person' ? 'people' : `${name}${name.endsWith('s') ? 'es' : 's'}`}`;
};

const sceneOf = ({ seen }: Pick<Facts, 'seen'>) => (seen.length ? `I see ${list(seen.slice(0, 3).map(counted))}.` : '');

const hazardsOf = ({ hazards }: Facts) =>
  hazards.length
    ? `Drivers reported ${list(hazards.slice(0, 2).map(({ type, miles }) => `${hazardInWords(type)} ${milesAway(miles)}`))}.`
    : 'Nobody has reported anything near you.';

function routeOf({ isGuided, destination, minutesLeft, milesLeft }: Facts): string {
  if (!isGuided) return 'No route is active.';
  const minutes = minutesLeft && Math.max(1, Math.round(minutesLeft));
  const left = [minutes && `${minutes} ${minutes === 1 ? 'minute' : 'minutes'}`, milesLeft && `${milesLeft.toFixed(1)} miles`].filter(Boolean).join(', ');
  return `You're on the way${destination ? ` to ${destination}` : ''}.${left ? ` ${left} to go.` : ''}`;
}

/** Without its distance a turn must not sound as if it were here. */
const comingUp = (turn: string) => (/^(?:in|you) /i.test(turn) ? turn : `Next, ${turn[0]!.toLowerCase()}${turn.slice(1)}`);

const SCENE = /\bsee\b|\bcamera\b|\blook\b|\bscan\b|\b(?:is|'s) (?:ahead|in front|around)\b/;

/** The first that fits answers; an empty answer leaves the question to the next. */
const ANSWERS: Array<[asked: RegExp, answer: (facts: Facts) => string]> = [
  [/\bthanks?\b/, () => "You're welcome."],
  [/^(?:(?:hey |ok |okay )?korvel(?: eye)?|yes|okay|ok)$/, () => "I'm here. What do you need?"],
  [SCENE, sceneOf],
  [/\blimit\b/, ({ limitMph }) => (limitMph ? `The limit here is ${limitMph} miles per hour.` : 'No limit is posted here that I know of.')],
  [/\bturn\b(?! (?:off|on|up|down)\b)|\bexit\b|\bmaneuver\b/, ({ nextInstruction }) => (nextInstruction ? `${comingUp(nextInstruction)}.` : '')],
  [/\bhazards?\b|\baccidents?\b|\bcrash|\bpolice\b|\bcops?\b|\bconstruction\b|\bpotholes?\b|\bahead\b|\breport(?:s|ed)?\b/, hazardsOf],
  [/\bhow (?:long|far|much)\b|\barriv|\broute\b|\bdestination\b|\b(?:i|we) going\b|\bminutes\b|\bthere yet\b/, routeOf],
  [
    /\bwhere (?:(?:am|are) (?:i|we)|(?:i|we) (?:am|are))\b|\b(?:road|street|town|city|place) (?:is|am|are)\b|\bwhat (?:road|street|town|city)\b/,
    ({ roadName, town }) => (roadName ? `You're on ${roadName}${town ? ` in ${town}` : ''}.` : "I don't know this road."),
  ],
  [/\bfast\b|\bspeed\b/, ({ speedMph = 0 }) => (speedMph ? `You're going ${speedMph} miles per hour.` : "You're not moving.")],
];

/** One or two short sentences from what is known, and nothing that isn't; empty when there is nothing to say. */
export function answerFrom(question: string, facts: Facts): string {
  const asked = question.toLowerCase().replaceAll('’', "'");
  for (const [words, answer] of ANSWERS) {
    const text = words.test(asked) && answer(facts);
    if (text) return text;
  }
  // The phone has words of its own for a camera that sees nothing.
  if (SCENE.test(asked)) return '';
  const { place } = facts;
  return place ? `The nearest is ${place.name}, ${milesAway(place.miles)}, ${place.address}.` : CANNOT;
}

const TRAFFIC = ['car', 'truck', 'bus'];

/** What is worth a sentence when nobody asked. Drivers see cars all day. */
export const remarkOn = ({ seen }: Facts) => sceneOf({ seen: seen.filter(({ name }) => !TRAFFIC.includes(name)) });
