import type { ListedPlace } from '../../lib/merge-places.ts';
import { deviceStore } from '../storage.ts';
import { PLACES_KEY } from './one-page-lists.ts';

/**
 * What the phone and its driver's account had in common last: what differs from it has been changed since. By driver, since
 * a phone that was signed out is another one until it comes back.
 */
const COMMON_KEY = 'kt_saved_places_common';

export type CommonPlaces<Place> = Record<string, Place[] | undefined>;

export const commonPlaces = <Place extends ListedPlace>() => deviceStore.readJson<CommonPlaces<Place>>(COMMON_KEY);
export const keepCommonPlaces = <Place extends ListedPlace>(places: CommonPlaces<Place>) => deviceStore.writeJson(COMMON_KEY, places);

/** How many of the phone's places no account has as they are. */
export function unsentPlaces(): number {
  const textOf = (place: Partial<Record<'id' | 'name' | 'address' | 'lat', unknown>>) => JSON.stringify([place.id, place.name, place.address, place.lat]);
  const sent = new Set(Object.values(commonPlaces() ?? {}).flatMap((places) => (places ?? []).map(textOf)));
  const own = deviceStore.readJson<unknown>(PLACES_KEY);
  return (Array.isArray(own) ? own : []).filter((place) => place && !sent.has(textOf(place))).length;
}
