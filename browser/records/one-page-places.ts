import type { LatLng } from '../../lib/geo.ts';
import { FIXED_PLACES, FIXED_TYPES, type FixedPlace, isFixed } from '../../lib/places/home-and-work.ts';
import { changedKeys, isSame, keyOf, mergePlaces, withTheirs } from '../../lib/places/merge-places.ts';
import { type Change, withLater } from '../../lib/outbox.ts';
import { whereItWas } from '../../lib/places/saved-address.ts';
import { askAsDriver } from '../driver-requests.ts';
import type { Asking } from '../requests.ts';
import { announce } from '../events.ts';
import { deviceStore } from '../storage.ts';
import { getDeviceId, storedDeviceId } from './device-id.ts';
import { isSignedIn } from './driver-name.ts';
import { COPIES, withEarlierPlaces } from './earlier-places.ts';
import { type GivenPlace, PLACES_KEY, readList, type SavedPlace } from './one-page-lists.ts';
import { note, waitedSince, waiting } from './outbox.ts';

/* The one-page app's saved places, which the phone keeps itself and shares with the driver's account. */

/** The older core lists places for the driver to fill in; until then they are none. */
const UNFILLED = 'City, ST';
const isFilled = ({ lat, address }: SavedPlace) => Boolean(lat) || address !== UNFILLED;

/** All entries. */
export const listedPlaces = (): SavedPlace[] => withEarlierPlaces(readList(PLACES_KEY));

/** The list has several writers, who name the same things differently. */
export const placesOnPhone = (): SavedPlace[] =>
  listedPlaces()
    .filter(isFilled)
    .map((place: GivenPlace): SavedPlace => {
      const type = place.type || (isFixed(place.id) ? place.id : 'custom');
      const icon = place.icon || (isFixed(type) ? FIXED_PLACES[type].icon : '📍');
      return { ...place, type, icon, name: place.name || place.label || '' } as SavedPlace;
    });

/** Keeps the list as the driver has just changed it. False when the phone has no room for it. */
export function changePlaces(places: SavedPlace[]): boolean {
  const before = placesOnPhone();
  if (!deviceStore.writeJson(PLACES_KEY, places)) return false;
  const changed = changedKeys(before, placesOnPhone());
  // Where a place is goes to the account as well, but is no later word of the driver's.
  note('places', changed.length ? changed : 'places');
  return true;
}

/** Home or Work as the driver has just said it on another page: the one-page app has no other. Null for one that they have removed. */
export function changeFixed(type: FixedPlace, told: { address: string; lat?: number; lng?: number } | null): void {
  const places = listedPlaces();
  const isIt = ({ id, type: kind }: SavedPlace) => (kind || id) === type;
  const { address = '', lat = null, lng = null } = told ?? {};
  const place = { id: type, type, ...FIXED_PLACES[type], address, lat, lng, createdAt: new Date().toISOString() };
  const kept = told ? [whereItWas(place, places.find(isIt))] : [];
  if (changePlaces([...kept, ...places.filter((place) => !isIt(place))])) tellOthers(placesOnPhone());
}

declare global {
  interface WindowEventMap {
    /** Places have come from the driver's account, or been found. */
    'kt:places-taken': CustomEvent<SavedPlace[]>;
  }
}

/** Keeps where Home or Work is, which the account knows already. What the driver says of it meanwhile stays. */
export function learnPosition(type: FixedPlace, told: string, located: LatLng & { address: string }): void {
  const places = listedPlaces();
  const at = places.findIndex(({ id, type: kind, address }) => (kind || id) === type && address === told);
  if (at >= 0 && deviceStore.writeJson(PLACES_KEY, places.with(at, { ...places[at]!, ...located }))) tellOthers(placesOnPhone());
}

/** Keeps where a place is that was only an address. False when the phone doesn't have it so. */
export function locatePlace({ id, address }: { id?: string; address?: string }, located: LatLng & { address: string }): boolean {
  const places = listedPlaces();
  const at = places.findIndex((place) => place.id === id && place.address === address);
  if (at < 0 || !changePlaces(places.with(at, { ...places[at]!, ...located }))) return false;
  tellOthers(placesOnPhone());
  return true;
}

/** All at once, as the account has them. */
function takePlaces(places: SavedPlace[]): boolean {
  const unfilled = listedPlaces().filter((place) => !isFilled(place));
  if (!deviceStore.writeJson(PLACES_KEY, [...places, ...unfilled])) return false;
  tellOthers(places);
  return true;
}

function tellOthers(places: SavedPlace[]): void {
  for (const type of FIXED_TYPES) {
    const place = places.find((place) => place.type === type);
    if (place) deviceStore.writeJson(COPIES[type], place);
    else deviceStore.remove(COPIES[type]);
  }
  announce('kt:places-taken', places);
}

/**
 * What the phone and its driver's account had in common last: what differs from it has been changed since. By driver, since
 * a phone that was signed out is another one until it comes back.
 */
const COMMON_KEY = 'kt_places_in_common';
const commonPlaces = () => deviceStore.readJson<Record<string, SavedPlace[] | undefined>>(COMMON_KEY);

/** From then on the phone's own list is the whole one. */
export const hasSharedPlaces = (): boolean => commonPlaces() !== null;

/** How many of the phone's places no account has as they are. */
export function unsentPlaces(): number {
  const textOf = ({ id, name, address, lat }: SavedPlace) => JSON.stringify([id, name, address, lat]);
  const sent = new Set(Object.values(commonPlaces() ?? {}).flatMap((places) => (places ?? []).map(textOf)));
  return listedPlaces().filter((place) => !sent.has(textOf(place))).length;
}

/** As much of the driver's record at the backend as matters here. */
interface Account {
  signedIn?: boolean;
  driverId?: string;
  savedPlaces?: object[];
  /** How many ms ago each was changed or removed, by its key. */
  placesChangedAgo?: Record<string, number>;
}

const ANSWER_WITHIN_MS = 15_000;

/** Rejects also when the phone is another driver's by the time of the answer: nothing of the one before goes to them. */
async function askForOneDriver<T>(path: string, asking: Asking = {}): Promise<T> {
  // Made now, if there is none yet.
  getDeviceId();
  const whose = storedDeviceId();
  const answer = await askAsDriver<T>(path, { ...asking, timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true });
  if (storedDeviceId() !== whose) throw new Error('the phone has been handed over');
  return answer;
}

/** One look at the account after the other: an older one would lack what has been shared since, and so seem to remove it. */
let looking: Promise<unknown> = Promise.resolve();

/**
 * Reads the driver's record, and brings its places and the phone's together on both sides. Rejects when they aren't yet.
 * `learn` hears of them before that, also on a phone without room for them.
 */
export function shareWithAccount<Record extends Account>(take?: (record: Record) => void, learn?: (places: SavedPlace[]) => void): Promise<void> {
  const look = looking.then(async () => {
    const askedAt = Date.now();
    const unsent = waiting();
    const record = await askForOneDriver<Record>('user/profile');
    take?.(record);
    // First the driver has to hear of it, and the phone to hide what it has.
    if (record.signedIn === false && isSignedIn()) throw new Error('signed out by a new password');
    // What arrives meanwhile may be missing in the answer.
    await share(record, askedAt, withLater(unsent, waiting()), learn);
  });
  looking = look.catch(() => {});
  return look;
}

/** Only Home and Work are in the profile page's record as well. */
const isAbout = (key: string, { kind, of }: Change) => of === key && (kind === 'places' || (kind === 'profile place' && isFixed(key)));

async function share(
  { driverId = '', savedPlaces, placesChangedAgo = {} }: Account,
  askedAt: number,
  unsent: Change[],
  learn?: (places: SavedPlace[]) => void,
): Promise<void> {
  const accounts = (savedPlaces ?? []) as SavedPlace[];
  const earlier = commonPlaces();
  // Another account, or a backend that tells no places, has removed none.
  const common = (savedPlaces && earlier?.[driverId]) ?? [];
  const own = placesOnPhone();
  // What doesn't wait was still made at some time by this phone's clock, but for what the oldest versions have left.
  const madeAt = (key: string) => Date.parse(own.find((place) => keyOf(place) === key)?.createdAt ?? '') || 0;
  const changedAt = (key: string) => unsent.find((change) => isAbout(key, change))?.at ?? madeAt(key);
  const isOlderHere = (key: string) => {
    const ago = placesChangedAgo[key];
    return ago === undefined ? undefined : askedAt - changedAt(key) > ago;
  };
  const places = mergePlaces(own, accounts, common, isOlderHere);
  learn?.(places);
  if (!isSame(places, own) && !takePlaces(places)) throw new Error('no room for the places');
  const agreeOn = (places: SavedPlace[]) => deviceStore.writeJson(COMMON_KEY, { ...earlier, [driverId]: places });
  agreeOn(accounts);
  // Home as the profile page has it goes there by itself.
  const isApart = (key: string) => unsent.some((change) => change.kind === 'profile place' && isAbout(key, change));
  const told = withTheirs(places, accounts, isApart);
  if (isSame(told, accounts)) return;
  const changed = [...unsent.filter(({ kind }) => kind === 'places').map(({ of }) => of), ...FIXED_TYPES];
  const unsentFor = Object.fromEntries(changed.map((key) => [key, waitedSince(changedAt(key)).unsentFor]));
  await askForOneDriver('user/saved-places', { body: { places: told, known: accounts, unsentFor } });
  agreeOn(told);
}
