import { onlyPhrases, type Phrases, wholePhrases } from './phrases.ts';

/** "I have to mail a package" */
const ERRANDS: Array<[deed: Pick<Phrases, 'test'>, place: string]> = [
  [wholePhrases('when', 'mail|send|ship|return|drop off? {the}* package|parcel|letter|postcard|mail'), 'post office'],
  [wholePhrases('when', 'get|withdraw|take {the}* out? cash|money out?'), 'ATM'],
  [wholePhrases('when', 'go|do {the}* grocery|food shopping', 'do {the}* groceries'), 'grocery store'],
  [wholePhrases('when', 'do|wash {the}* laundry|clothes'), 'laundromat'],
  [wholePhrases('when', 'wash {the}* car|truck', 'get {the}* car|truck washed|cleaned'), 'car wash'],
  [
    wholePhrases(
      'when',
      'fix|repair {the}* car|truck|tire|brakes',
      'get {the}* car|truck|tire|tires|brakes|oil {also}* fixed|repaired|serviced|checked|changed|replaced|rotated|inspected',
    ),
    'mechanic',
  ],
  [wholePhrases('when', 'pick up {the}* prescription|prescriptions', 'fill|refill|get|pick {the}* up? prescription|prescriptions filled?'), 'pharmacy'],
  [wholePhrases('when', 'pee', 'use {the} bathroom|restroom|toilet', 'go to {the} bathroom|restroom|toilet'), 'restroom'],
  [wholePhrases('when', 'fill up? {the}* car|truck|tank', 'fill up', 'get {the}* gas|fuel', 'refuel'), 'gas station'],
  [wholePhrases('when', 'leave|park {the}* car|truck', 'park'), 'parking'],
  [wholePhrases('when', 'charge {the}* car|battery', 'charge up'), 'charging station'],
  [wholePhrases('when', 'go? shopping'), 'shopping center'],
];

/** What everybody does, wherever they are, unless they ask for a place to do it: "somewhere to eat". */
const OCCASIONS: typeof ERRANDS = [
  [wholePhrases('when', 'eat|dine', '{the}* lunch|dinner|breakfast|brunch|food'), 'restaurant'],
  [wholePhrases('when', 'rest|stop|relax and? rest|relax|sleep|eat?', 'take {the}* break|nap|rest'), 'rest stop'],
  [wholePhrases('when', 'sleep|stay', 'spend the night'), 'hotel'],
  [wholePhrases('when', 'charge {the}* …?'), 'charging station'],
  [wholePhrases('when', 'go? for? a walk', 'walk {the} dog'), 'park'],
  [wholePhrases('when', '{the}* cash'), 'ATM'],
];

/** What is sold is searched for by the shops that sell it; a pizza is called as the place is. */
const SOLD_AT: Array<[goods: Pick<Phrases, 'test'>, place: string]> = [
  [onlyPhrases('{fine}|{the}', 'gas|gasoline|fuel|petrol|diesel'), 'gas station'],
  [onlyPhrases('{fine}|{the}', '{provisions}'), 'grocery store'],
  [onlyPhrases('{fine}|{the}', '{wares}'), 'shopping center'],
  [onlyPhrases('{fine}|{the}', '{brew}|caffeine'), 'coffee shop'],
  [onlyPhrases('{fine}|{the}', 'prescription|medicine|medication'), 'pharmacy'],
  [onlyPhrases('{fine}|{the}', 'haircut'), 'barbershop'],
  [onlyPhrases('{fine}|{the}', 'bite|snack|meal', 'to eat'), 'restaurant'],
  [onlyPhrases('{fine}|{the}', 'pit stop'), 'rest stop'],
];

export const placeSelling = (goods: string): string | undefined => SOLD_AT.find(([one]) => one.test(goods))?.[1];

/** What a place is called for what one does or gets there. */
export const placeFor = (deed: string): string | undefined => [...ERRANDS, ...OCCASIONS].find(([one]) => one.test(deed))?.[1];

/** "I have a flat tire" */
const FLAT = wholePhrases(
  'when',
  '{we} {also}* have|got {also}* a flat tire|tyre?',
  '{we} {also}* have|got a|an blowout|puncture',
  '{the}* {near}* front|rear|back? left|right? tire|tyre {is}|went|just flat|punctured|blown',
);

/** "Where can I get my car fixed?" */
const DONE_WHERE = /^where (?:can|could|do|should|would|might|am|are) (?:i|we) (?:able to |go to |go |stop to |take (?:my|our|the) \w+ to )?(.+)$/i;

/** "Where can we eat with kids?" */
const WITH_THEM = / with (?:\w+ )?(?:kids|children|a baby|a dog)$/i;

/** "I need to park somewhere cheap" */
const DONE_SOMEWHERE = /^(.+?) (?:somewhere|someplace|anywhere)\b/i;

/** The kind of place that somebody needs who has to do something, or asks where it is done. */
export function errandIn(words: string, isWish: boolean): string | undefined {
  if (!isWish && FLAT.test(words)) return 'mechanic';
  const somewhere = (isWish ? DONE_SOMEWHERE : DONE_WHERE).exec(words)?.[1];
  if (somewhere) return placeFor(somewhere.replace(WITH_THEM, ''));
  return isWish ? ERRANDS.find(([one]) => one.test(words))?.[1] : undefined;
}
