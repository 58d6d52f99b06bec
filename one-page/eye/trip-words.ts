import { isHazardName } from '../../lib/hazards/kinds.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { hazardTold, sightingIn } from '../../lib/speech/sightings.ts';

/** The first phrase that what was seen begins with gives the type. Stops alone are made for much else. */
const SIGN_WORDS: Array<[phrase: string, type: string]> = [
  ['railroad crossing', 'crossing'],
  ['stop sign', 'stop'],
  ['yield', 'yield'],
  ['traffic light', 'traffic_signals'],
  ['red light', 'traffic_signals'],
  ['signal', 'traffic_signals'],
  ['one way', 'oneway'],
  ['speed limit', 'speed_limit'],
  ['crossing', 'crossing'],
  ['crosswalk', 'crossing'],
  ['railroad', 'level_crossing'],
  ['construction', 'construction'],
  ['pothole', 'pothole'],
  ['debris', 'debris'],
  ['accident', 'accident'],
  ['police', 'police'],
];
const SIGNS = SIGN_WORDS.map(([phrase]) => phrase).join('|');
const SIGN = new RegExp(`(?:${SIGNS})s?\\b`, 'i');
/** Who says nothing but "police" may want anything of them. */
const LONE = new RegExp(`^(?:(?:an?|the|this|that) )*(?:${SIGNS})s?$`, 'i');
const REPORT = new RegExp(`^(?:add|mark|save|report) (?:(?:an?|the|this|that) )*(${SIGNS})s?\\b`, 'i');
/** Whoever asks for restaurants around, or whether to turn at the lights, asks for something else. */
const ROAD_DATA =
  /\bwhat(?:(?:'s| is)| .*\b(?:traffic|road|sign|signal|light|control)s?\b.*) around me\b|\bwhat .*\broad data\b|\bosm\b|(?<!\b(?:at|after|past|before) (?:the |next )*)\b(?:traffic signs|stop signs|traffic lights)\b/;

export type TripRequest = { kind: 'control' | 'hazard'; type: string } | { kind: 'road data' };

/** A report of something seen, a question about the road, or neither. */
export function tripRequest(said: string): TripRequest | null {
  const text = said.toLowerCase().replaceAll('’', "'");
  const sentence = readSentence(said);
  // Whoever may need help comes first, and the Eye asks about that.
  if (sentence.help) return null;
  const told = sentence.clauses.filter(({ words }) => !LONE.test(words));
  const reported = sentence.clauses.map(({ act, words }) => (act === 'wants' ? REPORT.exec(words)?.[1] : undefined)).find(Boolean);
  // An accident at the traffic light is no light.
  const seen = (reported ?? sightingIn({ ...sentence, clauses: told }, SIGN))?.toLowerCase();
  const type = seen && SIGN_WORDS.find(([phrase]) => seen.startsWith(phrase))?.[1];
  if (type) return { kind: isHazardName(type) ? 'hazard' : 'control', type };
  const hazard = hazardTold({ ...sentence, clauses: told });
  if (hazard) return { kind: 'hazard', type: hazard };
  return ROAD_DATA.test(text) ? { kind: 'road data' } : null;
}
