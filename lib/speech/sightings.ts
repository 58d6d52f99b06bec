import { HAZARD_KEYS, namesOf } from '../hazards/kinds.ts';
import { type HazardKey, REPORTED } from '../hazards/table.ts';
import type { Sentence } from './sentence.ts';
import { isOnTheRoad } from './on-the-road.ts';
import { onlyPhrases, phrases, without } from './phrases.ts';

const SEEN = phrases(
  'there {is} {also}*',
  'you|korvel? see|sees',
  'it is {also}*',
  '{we} {also}* can? see|saw|passed|spotted|noticed|hit {also}*',
  'watch|look out for?',
  'heads up|warning|careful|beware|attention of?',
  'look at?',
  '{the}* {roadpart} {is} {also}*',
);
const ARTICLE = phrases('{the}');
const SIZE = phrases('{the}', '{bad}', '{fine}', 'car|traffic');

const MOVING = phrases('{moving}');
const STANDING = phrases('{the}* {fine}* {vehicle} {is}? {also}* {standing} in|on|blocking|across {the}* {roadpart}');

/** "A broken down truck" */
const WRECK = phrases('{the}* {fine}* {standing} {vehicle}');
/** Whatever lies where others drive */
const OBSTACLE = phrases('a|an|some|something …? …? in|on|across the|our|my middle? of? the? {carriageway}');

/** "It's raining again" */
const VAGUE = onlyPhrases('', 'again|now|here|there|very|pretty|really|bad|huge|and|just|right|guys', 'out there', 'behind {me}', 'i think');

/**
 * What somebody tells of having seen on the road, of the things that are asked for; nothing when they ask, deny it, or read it
 * in the paper. What is seen everywhere counts only where they say that it is on the road.
 */
export function sightingIn({ clauses }: Sentence, things: RegExp, { isEverywhere = false } = {}): string | null {
  for (const { act, words, isWish } of clauses) {
    if (act === 'asks' || act === 'forbids' || isWish) continue;
    const seen = without(SEEN.after(words) ?? words, ARTICLE);
    // "Traffic" alone says how big a jam is, and belongs to a traffic light.
    for (const named of new Set([seen, without(seen, SIZE)])) {
      const heard = things.exec(named);
      if (heard?.index !== 0) continue;
      const rest = without(named.slice(heard[0].length).trim(), MOVING);
      if (isOnTheRoad(rest) && !(isEverywhere && VAGUE.test(rest))) return heard[0];
    }
  }
  return null;
}

const called = (names: string[]) => new RegExp(`(?:${names.toSorted((one, other) => other.length - one.length).join('|')})s?\\b(?! (?:light|signal|sign)s?\\b)`, 'i');
const rankOf = (key: HazardKey) => REPORTED[key].onePageVoice?.rank ?? HAZARD_KEYS.length;
const NAMES = HAZARD_KEYS.map((key) => ({ key, ...namesOf(key) }));
/** Several kinds have some words in common; whose report it is then, the one-page app's own order tells. */
const KINDS = NAMES.map(({ key, ofRoads, elsewhere }) => ({ key, words: called([...ofRoads, ...elsewhere]) })).toSorted(
  (one, other) => rankOf(one.key) - rankOf(other.key),
);

/** Whoever drives and names one of these means the road. */
const ON_ROADS = called([
  ...NAMES.flatMap(({ ofRoads }) => ofRoads),
  '(?:state |highway )?(?:troopers?|patrol)|water on the road|car on fire|(?:going )?wrong way|one way|slippery',
]);
/** Most of these are harmless beside a road. */
const ELSEWHERE = called(NAMES.flatMap(({ elsewhere }) => elsewhere));

/** The words in which somebody tells of something that others should be warned of. */
const hazardSeen = (sentence: Sentence): string | null => sightingIn(sentence, ON_ROADS) ?? sightingIn(sentence, ELSEWHERE, { isEverywhere: true });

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
  tellsOfStanding(sentence) || hazardSeen(sentence) !== null;

const REPORT = phrases('report');

/** The kind of hazard that somebody reports in so many words, or tells of having seen. */
export function hazardTold(sentence: Sentence): HazardKey | null {
  const reported = sentence.clauses.map(({ act, words }) => (act === 'wants' ? REPORT.after(words) : null)).find(Boolean);
  const named = reported ? without(reported, SIZE) : hazardSeen(sentence);
  if (!named) return null;
  const lengthIn = (words: RegExp) => {
    const heard = words.exec(named);
    return heard?.index === 0 ? heard[0].length : 0;
  };
  // A fire truck is no fire.
  const [best] = KINDS.map(({ key, words }) => ({ key, length: lengthIn(words) })).toSorted((one, other) => other.length - one.length);
  return best?.length ? best.key : null;
}
