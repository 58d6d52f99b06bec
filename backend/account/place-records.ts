import { FIXED_PLACES, FIXED_TYPES, type FixedPlace, isFixed, lastWord, type Word } from '../../lib/places/home-and-work.ts';
import type { ListedPlace } from '../../lib/places/merge-places.ts';
import type { Records } from '../database.ts';
import { readPosition, readText } from '../input.ts';
import { keptBlocks } from './kept-blocks.ts';
import { PLACE_TIMES_BLOCK, PLACES_BLOCK, REMOVED_BLOCK } from './one-page-places.ts';

/** Phones that became one driver's bring what each had, and some kept any number before there was a limit. */
const MOST_LISTED = 1000;

/** One of the profile page's. */
export interface SavedPlace {
  type: string;
  label: string;
  address: string;
  /** Null until somebody has found the address. */
  lat: number | null;
  lng: number | null;
}

type Row = SavedPlace & { changed_at: number };

/** A driver's places as the one-page app lists them, and when each was changed or removed, in ms. */
export interface PlaceList {
  places: ListedPlace[];
  times: Record<string, number>;
}

/**
 * The profile page and the one-page app each have a record of their own, and both hold a Home and a Work. Whoever reads one
 * of them here finds what the driver said last in either.
 */
export function placeRecords(records: Records) {
  const findRows = records.prepare<[string], Row>(
    `SELECT type, label, address, lat, lng, changed_at FROM saved_places WHERE device_id = ? ORDER BY rowid LIMIT ${MOST_LISTED}`,
  );
  const blocks = keptBlocks(records);

  function read(owner: string) {
    const rows = findRows.all(owner);
    const { places = [] } = blocks.read<{ places?: ListedPlace[] }>(owner, PLACES_BLOCK);
    const times = blocks.read<Record<string, number>>(owner, PLACE_TIMES_BLOCK);
    const removed = blocks.read<Record<string, number>>(owner, REMOVED_BLOCK);
    const wordOf = (type: FixedPlace): Word<ListedPlace> => {
      const row = rows.find((row) => row.type === type);
      const listed = places.find((place) => place.type === type);
      const profiles = wordOfRow(type, row, removed[type] ?? 0, listed);
      // Earlier versions noted no times, but phones tell when they made a place.
      return lastWord(profiles, { place: listed, at: times[type] ?? (Date.parse(String(listed?.createdAt)) || 0) });
    };
    return { rows, places, times, last: { home: wordOf('home'), work: wordOf('work') } };
  }

  return {
    listOf(owner: string): PlaceList {
      const { places, times, last } = read(owner);
      const known = FIXED_TYPES.filter((type) => last[type].at);
      const missing = FIXED_TYPES.filter((type) => !places.some((place) => place.type === type));
      const isFirst = (place: ListedPlace) => places.find(({ type }) => type === place.type) === place;
      return {
        places: [
          ...missing.flatMap((type) => last[type].place ?? []),
          ...places.flatMap((place) => (isFixed(place.type) ? ((isFirst(place) && last[place.type].place) || []) : place)),
        ],
        times: { ...times, ...Object.fromEntries(known.map((type) => [type, last[type].at])) },
      };
    },
    profilePlaces(owner: string): SavedPlace[] {
      const { rows, last } = read(owner);
      const labelOf = (type: FixedPlace) => rows.find((row) => row.type === type)?.label ?? FIXED_PLACES[type].name;
      const fixed = FIXED_TYPES.flatMap((type): SavedPlace[] => {
        const { place } = last[type];
        const { lat, lng } = readPosition(place) ?? { lat: null, lng: null };
        return place ? [{ type, label: labelOf(type), address: readText(place.address, 500) ?? '', lat, lng }] : [];
      });
      const others = rows.filter(({ type }) => !isFixed(type));
      return [...fixed, ...others.map(({ type, label, address, lat, lng }) => ({ type, label, address, lat, lng }))];
    },
  };
}

/** In the list's words, and as the same place where it has that address already. */
function wordOfRow(type: FixedPlace, row: Row | undefined, removedAt: number, listed: ListedPlace | undefined): Word<ListedPlace> {
  if (!row || removedAt > row.changed_at) return { place: undefined, at: removedAt };
  const { address, lat, lng, changed_at: at } = row;
  if (listed?.address === address) return { place: lat === null ? listed : { ...listed, lat, lng }, at };
  const createdAt = at ? { createdAt: new Date(at).toISOString() } : {};
  return { place: { id: type, type, ...FIXED_PLACES[type], address, lat, lng, ...createdAt } as ListedPlace, at };
}
