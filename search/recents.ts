/*
 * Keeps the places that the driver has picked, newest first, in the device's storage. Each change
 * reads the list, builds a new one with a pure function and writes that back whole. Entries pass
 * through toPlace on reading, so the other functions can rely on filled-in fields.
 */
import { deviceStore } from '../browser/storage.ts';
import type { LatLng } from '../lib/geo.ts';
import { placePosition } from '../lib/places/place-position.ts';
import type { PickedDestination } from '../lib/picker-state.ts';
import { rememberPick } from './brand-preferences.ts';
import { homeRegion } from './home-region.ts';
import { type Place, toPlace } from './place.ts';
import { measureDistance } from './place-distance.ts';

const KEY = 'kt_recent_searches_v2';
const CLEANED_KEY = 'kt_recent_searches_v2_locality_lock_cleaned_20260708_v2';
const MOST_RECENTS = 200;
const MOST_AFTER_CLEANUP = 10;

export interface RecentPlace extends Place {
  savedAt?: number;
  liveDistanceUpdatedAt?: number;
}

/** Coordinates to about a metre: the same name somewhere else is another place. */
function identity(place: Place): string {
  // Without a position the name alone decides, as in "gym||", so two such places of the same name
  // count as one.
  const at = placePosition(place);
  return `${place.name.toLowerCase().trim()}|${at?.lat.toFixed(5) ?? ''}|${at?.lng.toFixed(5) ?? ''}`;
}

export function withRecent(recents: RecentPlace[], place: Place, now: number): RecentPlace[] {
  const others = recents.filter((other) => identity(other) !== identity(place));
  // The new time follows the spread, so it replaces a savedAt that the place already carries.
  return [{ ...place, savedAt: now }, ...others].slice(0, MOST_RECENTS);
}

export function withDistances(recents: RecentPlace[], from: LatLng, now: number): RecentPlace[] {
  return recents.map((place) => {
    const distance = measureDistance(from, place);
    // A place that can't be measured keeps the distance it was stored with.
    return distance ? { ...place, ...distance, liveDistanceUpdatedAt: now } : place;
  });
}

export function withoutUnwanted(recents: RecentPlace[], unwanted = homeRegion.unwantedRecents): RecentPlace[] {
  const isUnwanted = ({ name, address }: RecentPlace) => {
    const words = `${name} ${address}`.toLowerCase();
    // The place's words are in lower case, so an entry's text and exception must be too, or they
    // never match.
    return unwanted.some(({ text, unless }) => words.includes(text) && !(unless && words.includes(unless)));
  };
  return recents.filter((place) => !isUnwanted(place)).slice(0, MOST_AFTER_CLEANUP);
}

function readRecents(): RecentPlace[] {
  const stored = deviceStore.readJson<unknown>(KEY);
  if (!Array.isArray(stored)) return [];
  return stored.filter((entry) => typeof entry === 'object' && entry !== null).map((entry) => toPlace(entry, entry.kind));
}

export function saveRecent(destination: PickedDestination): void {
  const place = toPlace(destination);
  rememberPick(place);
  deviceStore.writeJson(KEY, withRecent(readRecents(), place, Date.now()));
}

export const clearRecents = (): void => void deviceStore.writeJson(KEY, []);

/** The stored list with today's distances, which are stored with it. */
export function measureRecents(from: LatLng | null): RecentPlace[] {
  const recents = readRecents();
  // With no driver or no place to measure, nothing is written and the stored distances stand.
  if (!from || !recents.some(placePosition)) return recents;
  const measured = withDistances(recents, from, Date.now());
  deviceStore.writeJson(KEY, measured);
  return measured;
}

/** Earlier versions left entries that nobody chose. Runs once on each device. */
export function cleanRecentsOnce(): void {
  if (deviceStore.readText(CLEANED_KEY) === '1') return;
  // The mark is set only after the cleaned list is stored, so a refused write lets the cleanup run
  // again.
  if (deviceStore.writeJson(KEY, withoutUnwanted(readRecents()))) deviceStore.writeText(CLEANED_KEY, '1');
}
