import { isHazardName } from '../../lib/hazards/kinds.ts';
import { hasNoReport } from '../../lib/speech/spoken-meaning.ts';

/** The first phrase found anywhere in the request gives the type. */
const SIGN_WORDS: Array<[phrase: string, type: string]> = [
  ['stop', 'stop'],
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
const REPORTS = ['add', 'mark', 'save', 'there is', 'i see', 'you see', 'korvel sees', 'report'];
const ROAD_DATA = /what.*(around me|road data)|osm|traffic signs|stop signs|traffic lights/;

export type TripRequest = { kind: 'control' | 'hazard'; type: string } | { kind: 'road data' };

/** A report of something seen, a question about the road, or neither. */
export function tripRequest(said: string): TripRequest | null {
  const text = said.toLowerCase();
  const type = SIGN_WORDS.find(([phrase]) => text.includes(phrase))?.[1];
  if (type && REPORTS.some((words) => text.includes(words)) && !hasNoReport(said)) return { kind: isHazardName(type) ? 'hazard' : 'control', type };
  return ROAD_DATA.test(text) ? { kind: 'road data' } : null;
}
