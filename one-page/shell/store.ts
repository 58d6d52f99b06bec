/*
 * Builds the store through which the page reads and writes the driver's places, recent
 * destinations, driving figures, avatar and way of travel, and hangs it on the shared kt2 object.
 * Reads go to device storage at the time of the call, so a change made by another module shows
 * without any refresh here. A place is written first, then handed to sendSoon, then told to the
 * listeners; the other topics are written and told without sending. The lists of listeners are the
 * one thing that lives in memory.
 */
import { kt2 } from '../../browser/kt2.ts';
import { COPIES } from '../../browser/records/earlier-places.ts';
import { type GivenPlace, readList, RECENT_KEY, type SavedPlace } from '../../browser/records/one-page-lists.ts';
import { changePlaces, listedPlaces, placesOnPhone } from '../../browser/records/one-page-places.ts';
import { sendSoon } from '../../browser/records/send-outbox.ts';
import { deviceStore } from '../../browser/storage.ts';
import { PHOTO_KEY } from '../../lib/driver-profile.ts';
import { FIXED_PLACES, type FixedPlace, isFixed } from '../../lib/places/home-and-work.ts';

/*
 * The driver's own small records. Nothing is held in memory, since other modules write some of them too, with fields of
 * their own.
 */
const KEYS = {
  recent: RECENT_KEY,
  stats: 'kt_driving_stats',
  avatar: PHOTO_KEY,
  transport: 'kt_transport_mode',
} as const;

export type RecentPlace = { name?: string; address?: string; lat?: number; lng?: number; ts?: number; useCount?: number };

interface Stats {
  milesDriven: number;
  trips: number;
  hours: number;
  rating: number | null;
}

type Topic = 'places' | 'recent' | 'stats' | 'avatar';

export interface DriverStore {
  getPlaces(): SavedPlace[];
  getHome(): SavedPlace | null;
  getWork(): SavedPlace | null;
  /** Null when the phone has no room for it; so for Home and Work. */
  savePlace(place: GivenPlace): SavedPlace | null;
  saveHome(place: GivenPlace): SavedPlace | null;
  saveWork(place: GivenPlace): SavedPlace | null;
  removePlace(id: string): void;
  getRecent(limit?: number): RecentPlace[];
  addRecent(place: RecentPlace): void;
  getStats(): Stats;
  saveStats(fields: Partial<Stats>): void;
  getAvatar(): string | null;
  saveAvatar(dataUrl: string): void;
  getTransportMode(): string;
  saveTransportMode(mode: string): void;
  on(topic: Topic, listener: () => void): void;
}

const MOST_RECENT = 30;

const listeners: Record<Topic, Array<() => void>> = { places: [], recent: [], stats: [], avatar: [] };

/**
 * Used alone for kt:places-taken, where the profile isn't loaded again as it is by tell.
 */
function tellListeners(topic: Topic): void {
  for (const listener of listeners[topic]) {
    try {
      listener();
    } catch {
      // The others want to know, too.
    }
  }
}

/**
 * Listeners hear first. Then the profile loads again, but only while its screen is the active one,
 * with loaded reset before the call.
 */
function tell(topic: Topic): void {
  tellListeners(topic);
  const { profile } = kt2();
  if (!profile?.load || !document.querySelector('.kt-screen.active[data-screen="profile"]')) return;
  profile.loaded = false;
  profile.load();
}

const placeOfType = (type: string) => placesOnPhone().find((place) => place.type === type) ?? null;

/** Several may come in one moment. */
function freshId(): string {
  // Ids come from the clock in base 36, so two places saved in one millisecond would share one.
  // The time moves on until its id is free: if 1000 (place_rs) is taken, 1001 (place_rt) is tried.
  const taken = new Set(listedPlaces().map(({ id }) => id));
  let at = Date.now();
  while (taken.has(`place_${at.toString(36)}`)) at += 1;
  return `place_${at.toString(36)}`;
}

function savePlace(given: GivenPlace): SavedPlace | null {
  const type = given.type || 'custom';
  const place: SavedPlace = {
    // Of a custom place there may be many.
    id: given.id || (type === 'custom' ? freshId() : type),
    type,
    icon: given.icon || '📍',
    name: (given.name ?? '').trim(),
    address: (given.address ?? '').trim(),
    lat: given.lat ?? null,
    lng: given.lng ?? null,
    createdAt: given.createdAt || new Date().toISOString(),
  };
  const places = listedPlaces();
  // For a type other than custom the type alone is a match, so a Home stored under another id is
  // replaced, not doubled. A replaced place keeps its position, and a new one goes to the front.
  const same = places.findIndex(({ id, type }) => id === place.id || (place.type !== 'custom' && type === place.type));
  // When the list can't be written, nothing after this happens: no copy, no sending, no word to
  // listeners.
  if (!changePlaces(same < 0 ? [place, ...places] : places.with(same, place))) return null;
  if (isFixed(type)) deviceStore.writeJson(COPIES[type], place);
  sendSoon('places');
  tell('places');
  return place;
}

/**
 * The caller's fields are spread first, so the fixed id, type and icon win over them; only a name
 * that isn't empty stays the caller's own.
 */
const saveFixed = (type: FixedPlace) => (place: GivenPlace) => {
  const { icon, name } = FIXED_PLACES[type];
  return savePlace({ ...place, id: type, type, icon, name: place.name || name });
};

/**
 * Case is ignored and position isn't compared: "Cafe" without an address gives "cafe::", the same
 * as "CAFE".
 */
const keyOf = ({ name, address }: RecentPlace) => `${name}::${address ?? ''}`.toLowerCase();

function addRecent(place: RecentPlace): void {
  if (!place.name) return;
  // The earlier entry for the same place is dropped, so a place stands in the list once, at the
  // front. With 30 others kept, the new one makes 31 and the last falls off.
  const others = readList<RecentPlace>(KEYS.recent).filter((other) => keyOf(other) !== keyOf(place));
  deviceStore.writeJson(KEYS.recent, [{ ...place, ts: Date.now(), useCount: 1 }, ...others].slice(0, MOST_RECENT));
  tell('recent');
}

/**
 * Stored fields are spread last, so the defaults fill in only what the record lacks.
 */
const getStats = (): Stats => ({ milesDriven: 0, trips: 0, hours: 0, rating: null, ...deviceStore.readJson<Partial<Stats>>(KEYS.stats) });

/** Kept as plain text, and the driver must hear when there is no room for it. */
function writeOrFail(key: string, text: string): void {
  if (!deviceStore.writeText(key, text)) throw new Error(`the device has no room for ${key}`);
}

export function installStore(): void {
  const store: DriverStore = {
    getPlaces: placesOnPhone,
    getHome: () => placeOfType('home'),
    getWork: () => placeOfType('work'),
    savePlace,
    saveHome: saveFixed('home'),
    saveWork: saveFixed('work'),
    removePlace(id) {
      changePlaces(listedPlaces().filter((place) => place.id !== id));
      // saveHome and saveWork use the type as the id, so the id tells which separate copy has to
      // go too.
      if (isFixed(id)) deviceStore.remove(COPIES[id]);
      sendSoon('places');
      tell('places');
    },
    getRecent: (limit = 20) => readList<RecentPlace>(KEYS.recent).slice(0, limit),
    addRecent,
    getStats,
    saveStats(fields) {
      // Merged over the stored figures: saving only trips leaves miles, hours and rating as they
      // were.
      deviceStore.writeJson(KEYS.stats, { ...getStats(), ...fields });
      tell('stats');
    },
    getAvatar: () => deviceStore.readText(KEYS.avatar),
    saveAvatar(dataUrl) {
      // Throws before the listeners are told, so they don't hear of a picture that wasn't kept.
      writeOrFail(KEYS.avatar, dataUrl);
      tell('avatar');
    },
    getTransportMode: () => deviceStore.readText(KEYS.transport) || 'car',
    saveTransportMode: (mode) => writeOrFail(KEYS.transport, mode),
    on: (topic, listener) => void listeners[topic].push(listener),
  };
  // installTravelMode copies this value when it is installed, so the store has to be installed
  // before it.
  kt2().transportMode = store.getTransportMode();
  kt2().store = store;
  window.addEventListener('kt:places-taken', () => tellListeners('places'));
  console.log('[Store] Canonical data store ready —', placesOnPhone().length, 'places', store.getRecent().length, 'recent');
}
