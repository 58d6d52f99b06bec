import { isFixed } from './home-and-work.ts';
import { type Located, whereItWas } from './saved-address.ts';

/** As much of a saved place as tells it from others. */
export interface ListedPlace extends Located {
  id: string;
  type: string;
  /** ISO text. */
  createdAt?: string;
}

export const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** Who has only found out where a place is hasn't changed it. */
const isUnchanged = <Place extends ListedPlace>(before: Place | undefined, now: Place | undefined) =>
  isSame(before && whereItWas(before, now), now);

export const keyOf = ({ id, type }: ListedPlace) => (isFixed(type) ? type : id);
const find = <Place extends ListedPlace>(places: Place[], key: string) => places.find((place) => keyOf(place) === key);

/** As `places`, but some still as the other list has them, or hasn't. */
export function withTheirs<Place extends ListedPlace>(places: Place[], theirs: Place[], isTheirs: (key: string) => boolean): Place[] {
  const added = places.filter((place) => !find(theirs, keyOf(place)) && !isTheirs(keyOf(place)));
  return [...added, ...theirs.flatMap((place) => (isTheirs(keyOf(place)) ? place : (find(places, keyOf(place)) ?? [])))];
}

/** What differs between two lists. */
export function changedKeys<Place extends ListedPlace>(before: Place[], now: Place[]): string[] {
  const [old, fresh] = [before, now].map((places) => new Map(places.map((place) => [keyOf(place), place])));
  return [...new Map([...old!, ...fresh!]).keys()].filter((key) => !isUnchanged(old!.get(key), fresh!.get(key)));
}

/**
 * Brings a phone's places and those of its driver's account together. It takes over what other phones have added, changed
 * and removed since both had the `common` ones, except where this one has done so itself. What was changed on both sides is
 * as it was said last: `isOlderHere` tells, where that is known.
 */
export function mergePlaces<Place extends ListedPlace>(
  own: Place[],
  accounts: Place[],
  common: Place[],
  isOlderHere: (key: string) => boolean | undefined = () => undefined,
): Place[] {
  const added = own.filter((place) => !find(accounts, keyOf(place)));
  const keys = new Set([...added, ...accounts].map(keyOf));
  return [...keys].flatMap((key) => {
    const [mine, theirs, before] = [own, accounts, common].map((places) => find(places, key));
    const isNews = !before || !isUnchanged(before, theirs);
    const isOlder = isNews && (isOlderHere(key) ?? (mine && theirs && (mine.createdAt ?? '') <= (theirs.createdAt ?? '')));
    // Who never had it here hasn't removed it, unless they are known to have said so since.
    const isUntouched = before ? isUnchanged(before, mine) : !mine && isOlder !== false;
    const [newer, older] = isOlder || isUntouched ? [theirs, mine] : [mine, theirs];
    return newer ? whereItWas(newer, older) : [];
  });
}
