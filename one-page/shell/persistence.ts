/*
 * Keeps the driver's records in step between two sets of storage keys and publishes the bridge as
 * kt2().v2persist. Plain getters read the newer key, while the field and place setters start from
 * the older one and then write both through set. When the page is ready, init first lets migrate
 * fill whichever side is empty, then startSync carries later changes from other pages over to the
 * newer keys.
 */
import { kt2 } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { PLACES_KEY, RECENT_KEY } from '../../browser/records/one-page-lists.ts';
import { NAME_KEY } from '../../lib/driver-profile.ts';

/** Each record lies under an older key and a newer one, since other pages know the older ones only. */
const KEY_MAP = {
  kt_settings: 'kt2.settings',
  kt_profile_name: 'kt2.profile.name',
  [PLACES_KEY]: 'kt2.savedPlaces',
  [RECENT_KEY]: 'kt2.recentSearches',
  kt_music_prefs: 'kt2.music.prefs',
  kt_music_provider: 'kt2.music.provider',
  kt_od_prefs: 'kt2.openDrive.prefs',
  kt_route_prefs: 'kt2.routePrefs',
  kt_avatar: 'kt2.profile.avatar',
  kt_stats: 'kt2.profile.stats',
  kt_contacts: 'kt2.profile.contacts',
  kt_trusted_contacts: 'kt2.profile.trustedContacts',
} as const;
type OlderKey = keyof typeof KEY_MAP;

/** Their readers expect the bare text. */
const PLAIN: readonly string[] = [NAME_KEY, 'kt_avatar', 'kt_music_provider'];

type Fields = Record<string, unknown>;
type Place = Fields & { id?: unknown };

export interface PersistenceBridge {
  keyMap: typeof KEY_MAP;
  init(): void;
  migrate(): void;
  startSync(): void;
  get<T>(path: string, fallback: T): T;
  set(path: string, value: unknown): void;
  getProfile(): Fields;
  setProfileField(field: string, value: unknown): void;
  getSettings(): Fields;
  setSetting(key: string, value: unknown): void;
  getSavedPlaces(): Place[];
  addSavedPlace(place: Fields): void;
  updateSavedPlace(id: unknown, updates: Fields): void;
  removeSavedPlace(id: unknown): void;
  getMusicPrefs(): Fields;
  setMusicPref(key: string, value: unknown): void;
  getOpenDrivePrefs(): Fields;
  setOpenDrivePref(key: string, value: unknown): void;
  getRoutePrefs(): Fields;
  setRoutePref(key: string, value: unknown): void;
}

/** JSON, or the bare text where it is none. */
function parsed(text: string): unknown {
  try {
    // 'Ann' is no JSON and comes back as it stands, while '42' becomes the number 42.
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** A refused write is the caller's to handle, so this goes to the storage itself. */
const write = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value));

function writeOlder(key: string, value: unknown): void {
  // For the plain keys null and undefined become an empty text, not the words.
  if (PLAIN.includes(key)) localStorage.setItem(key, typeof value === 'string' ? value : String(value ?? ''));
  else write(key, value);
}

/**
 * Missing, empty or broken text gives the fallback, but a stored JSON null is returned as null.
 */
function get<T>(path: string, fallback: T): T {
  const text = localStorage.getItem(`kt2.${path}`);
  if (!text) return fallback;
  try {
    return JSON.parse(text) as T;
  } catch {
    return fallback;
  }
}

const pairs = Object.entries(KEY_MAP) as Array<[OlderKey, string]>;
/**
 * Undefined for a path without a pair, such as 'profile'; set then writes the newer key alone.
 */
const olderKeyOf = (newer: string) => pairs.find(([, key]) => key === newer)?.[0];

function set(path: string, value: unknown): void {
  write(`kt2.${path}`, value);
  const older = olderKeyOf(`kt2.${path}`);
  if (older) writeOlder(older, value);
}

/**
 * A change begins with what the older key holds now: its other writers don't know of the newer one, and their changes
 * must not be lost.
 */
function present<T>(path: string, fallback: T): T {
  const older = olderKeyOf(`kt2.${path}`);
  const text = older && localStorage.getItem(older);
  const value = text ? parsed(text) : null;
  // The older value counts only if it has the fallback's shape. For savedPlaces with the fallback
  // [], a stored object or bare text is passed over and the newer key is read instead.
  return value !== null && typeof value === 'object' && Array.isArray(value) === Array.isArray(fallback) ? (value as T) : get(path, fallback);
}

const setField = (path: string) => (key: string, value: unknown) => set(path, { ...present<Fields>(path, {}), [key]: value });
const changePlaces = (change: (places: Place[]) => Place[]) => set('savedPlaces', change(present<Place[]>('savedPlaces', [])));

/**
 * Where both sides hold something, neither is touched, even if they differ. A newer value of
 * false, 0 or an empty text counts as absent.
 */
function migrate(): void {
  for (const [older, newer] of pairs) {
    const olderText = localStorage.getItem(older);
    // get puts the prefix back on, so it is cut off here: 'kt2.music.prefs' is asked for as
    // 'music.prefs'.
    const newerValue = get<unknown>(newer.slice('kt2.'.length), null);
    if (olderText && !newerValue) {
      write(newer, parsed(olderText));
      console.log('[KT2] Migrated', older, newer);
    } else if (!olderText && newerValue) {
      writeOlder(older, newerValue);
    }
  }
}

/** Takes over what other open pages change. */
function startSync(): void {
  // The browser sends this event only to the other documents, so a page never hears its own
  // writes.
  window.addEventListener('storage', ({ key, newValue }) => {
    // The key is null when the whole storage is cleared, and the new value is null on removal;
    // neither is carried over. Only the newer key is written, since the older one already holds
    // the change.
    if (key && newValue && Object.hasOwn(KEY_MAP, key)) write(KEY_MAP[key as OlderKey], parsed(newValue));
  });
}

export function installPersistence(): void {
  const setSetting = setField('settings');
  const bridge: PersistenceBridge = {
    keyMap: KEY_MAP,
    init() {
      bridge.migrate();
      bridge.startSync();
      console.log('[KT2] Persistence bridge initialized');
    },
    migrate,
    startSync,
    get,
    set,
    getProfile: () => get('profile', {}),
    setProfileField(field, value) {
      // The combined profile has no older key of its own, so name and avatar are passed on one by
      // one below.
      write('kt2.profile', { ...get<Fields>('profile', {}), [field]: value });
      if (field === 'name' || field === 'avatar') writeOlder(field === 'name' ? NAME_KEY : 'kt_avatar', value);
    },
    getSettings: () => get('settings', {}),
    setSetting(key, value) {
      // This calls the constant above and not the method itself, whose shorthand name isn't in
      // scope in its own body.
      setSetting(key, value);
      kt2().settings?.syncToDOM?.();
    },
    getSavedPlaces: () => get('savedPlaces', []),
    // Ids made here are numbers, and the strict comparisons below won't find such a place by the
    // same digits as text.
    addSavedPlace: (place) => changePlaces((places) => [...places, { ...place, id: Date.now(), addedAt: Date.now() }]),
    updateSavedPlace: (id, updates) => changePlaces((places) => places.map((place) => (place.id === id ? { ...place, ...updates } : place))),
    removeSavedPlace: (id) => changePlaces((places) => places.filter((place) => place.id !== id)),
    getMusicPrefs: () => get('music.prefs', {}),
    setMusicPref: setField('music.prefs'),
    getOpenDrivePrefs: () => get('openDrive.prefs', {}),
    setOpenDrivePref: setField('openDrive.prefs'),
    getRoutePrefs: () => get('routePrefs', {}),
    setRoutePref: setField('routePrefs'),
  };
  kt2().v2persist = bridge;
  // The bridge can be reached before this runs, but until then older records may not have been
  // carried over.
  whenReady(() => bridge.init());
}
