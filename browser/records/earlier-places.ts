import { FIXED_PLACES, FIXED_TYPES } from '../../lib/places/home-and-work.ts';
import { deviceStore } from '../storage.ts';
import { type GivenPlace, PLACES_KEY, readList, type SavedPlace } from './one-page-lists.ts';
import { note } from './outbox.ts';

/** Where older readers look for them. */
export const COPIES = { home: 'kt_saved_home', work: 'kt_saved_work' } as const;

const PROFILE_LIST = 'kt2_profile_saved_places_v1';
const TAKEN = 'kt_store_migrated_v1';

/** Folds the places that earlier versions kept elsewhere into the list, once for each phone and before anything changes either. */
export function withEarlierPlaces(listed: SavedPlace[]): SavedPlace[] {
  if (deviceStore.readText(TAKEN)) return listed;
  const places = [...listed];
  const known = new Set(places.map(({ type, name }) => `${type}::${(name ?? '').toLowerCase()}`));
  const isNew = (type: string, name: string) => {
    const key = `${type}::${name.toLowerCase()}`;
    return !known.has(key) && Boolean(known.add(key));
  };
  for (const place of readList<SavedPlace>(PROFILE_LIST)) {
    const type = place.type || 'custom';
    if (isNew(type, place.name ?? '')) places.push({ ...place, type });
  }
  for (const type of FIXED_TYPES) {
    const { icon, name } = FIXED_PLACES[type];
    const given = deviceStore.readJson<GivenPlace>(COPIES[type]);
    if (!given || !isNew(type, given.name || name)) continue;
    const place: SavedPlace = {
      id: type,
      type,
      icon,
      name: given.name || name,
      address: given.address || given.place_name || '',
      lat: given.lat || given.center?.[1] || null,
      lng: given.lng || given.center?.[0] || null,
    };
    if (type === 'home') places.unshift(place);
    else places.push(place);
  }
  // A full device gets another chance.
  if (!deviceStore.writeJson(PLACES_KEY, places)) return places;
  deviceStore.writeText(TAKEN, '1');
  // Nobody knows when the driver saved them.
  if (places.length) note('places', 'places');
  console.log('[Store] Migration complete —', places.length);
  return places;
}
