import { type Located, whereItWas } from './saved-address.ts';

/** The two places that a driver has one of, in whichever app they save them. */
export const FIXED_PLACES = {
  home: { icon: '🏠', name: 'Home' },
  work: { icon: '💼', name: 'Work' },
} as const;
export type FixedPlace = keyof typeof FIXED_PLACES;

export const FIXED_TYPES = Object.keys(FIXED_PLACES) as FixedPlace[];
export const isFixed = (type: string | undefined): type is FixedPlace => Object.hasOwn(FIXED_PLACES, type ?? '');

/** What a record says of Home or Work: nothing where the driver has removed it, or never had one there. */
export interface Word<Place> {
  place: Place | undefined;
  /** When the driver said so, in ms; 0 where nobody knows. */
  at: number;
}

/** Which one it is: what the driver said last, a removal as well. Where nobody knows when, it's the profile page's. */
export function lastWord<Place extends Located>(profiles: Word<Place>, lists: Word<Place>): Word<Place> {
  const isLists = lists.at > profiles.at || (!profiles.place && !profiles.at);
  const [last, other] = isLists ? [lists, profiles] : [profiles, lists];
  return { at: last.at, place: last.place && whereItWas(last.place, other.place) };
}
