import { HAZARD_KEYS } from '../hazards/kinds.ts';
import { type HazardKey, KNOWN, REPORTED } from '../hazards/table.ts';
import type { Sentence } from './sentence.ts';
import { phrases, without } from './phrases.ts';

const SEEN = phrases(
  'there {is} {also}*',
  'it is {also}*',
  '{we} {also}* can? see|saw|passed|spotted|noticed|hit {also}*',
  'watch|look out for?',
  'heads up|warning|careful|beware|attention of?',
  'look at?',
  '{the}* {roadpart} {is} {also}*',
);
const SIZE = phrases('{the}', '{bad}', '{fine}', 'car|traffic');
const PLACE = phrases('{onward}', '{beside} {the}* {roadpart}', '{beside} {the}* {roadpart} {roadpart}', '{roadpart}');

const MOVING = phrases('{moving}');
const STANDING = phrases('{the}* {fine}* {vehicle} {is}? {also}* {standing} in|on|blocking|across {the}* {roadpart}');

/** "A broken down truck" */
const WRECK = phrases('{the}* {fine}* {standing} {vehicle}');
/** Whatever lies where others drive */
const OBSTACLE = phrases('a|an|some|something …? …? in|on|across the|our|my middle? of? the? {carriageway}');

/** Whether the rest of a clause only tells where on the road something is. */
export const isOnTheRoad = (rest: string): boolean => !without(rest.trim(), PLACE);

/**
 * What somebody tells of having seen on the road, of the things that are asked for; nothing when they ask, deny it, or read it
 * in the paper. What is seen everywhere counts only where they say that it is on the road.
 */
export function sightingIn({ clauses }: Sentence, things: RegExp, { isEverywhere = false } = {}): string | null {
  for (const { act, words, isWish } of clauses) {
    if (act === 'asks' || act === 'forbids' || isWish) continue;
    const named = without(SEEN.after(words) ?? words, SIZE);
    const heard = things.exec(named);
    if (heard?.index !== 0) continue;
    const rest = without(named.slice(heard[0].length).trim(), MOVING);
    if (isOnTheRoad(rest) && (rest || !isEverywhere)) return heard[0];
  }
  return null;
}

/** In the words that drivers have for them. */
const called = (keys: readonly HazardKey[], ...more: string[]) =>
  new RegExp(`(?:${[...keys.flatMap((key) => [REPORTED[key].voice?.words ?? [], REPORTED[key].onePageVoice?.words ?? []].flat()), ...more].join('|')})s?\\b`, 'i');

/** Whoever drives and names one of these means the road. */
const ON_ROADS = called(
  ['police', 'accident', 'construction', 'pothole', 'flooding', 'fire', 'closure', 'ice', 'disabled'],
  '(?:state |highway )?(?:troopers?|patrol)|water on the road|something in the road|car on fire|(?:going )?wrong way|one way|slippery|closed|blocked',
);

/** What may kill whoever comes next. Most of it is harmless beside a road. */
const DANGERS = called(HAZARD_KEYS.filter((key) => KNOWN[key].danger === 3));

/** A car is no danger, unless it stands where others drive. */
const tellsOfStanding = ({ clauses }: Sentence) =>
  clauses.some(({ act, words, isWish }) => {
    if (act !== 'tells' || isWish) return false;
    const seen = SEEN.after(words);
    const place = STANDING.after(seen ?? words) ?? (seen ? WRECK.after(seen) : null);
    return (place !== null && isOnTheRoad(place)) || OBSTACLE.after(seen ?? '') === '';
  });

/** Whether a driver tells of something that others should be warned of. */
export const tellsOfDanger = (sentence: Sentence): boolean =>
  tellsOfStanding(sentence) || (sightingIn(sentence, ON_ROADS) ?? sightingIn(sentence, DANGERS, { isEverywhere: true })) !== null;
