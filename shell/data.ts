/*
 * Keeps the shell's records in `localStorage` as JSON, with key and initial value for each taken
 * from `SHELL_RECORDS`. Everything goes through `read` and `save`, which catch storage and JSON
 * errors: a failed read gives the initial value, a failed write gives false. `KTData` builds its
 * getters, savers and list helpers on these two, and `KorvelTamboState` shows the same records for
 * reading. Nothing is held in memory, so a change to a returned object is lost unless it is saved.
 */
import { PROFILE_KEY } from '../lib/driver-profile.ts';
import {
  type ListEntry,
  overDefaults,
  PROFILE_DEFAULTS,
  SHELL_RECORDS,
  type ShellProfile,
  type ShellRecord,
  type ShellRecordName,
} from '../lib/shell-records.ts';

const MOST_PLACES = 50;
const MOST_SEARCHES = 20;
const MOST_POSTS = 200;

function read<N extends ShellRecordName>(name: N): ShellRecord<N> {
  const { key, initial } = SHELL_RECORDS[name];
  try {
    const text = localStorage.getItem(key);
    if (text) return overDefaults(JSON.parse(text), initial) as ShellRecord<N>;
  } catch (error) {
    console.warn('[KTData] read error:', key, error);
  }
  // Reached when nothing is stored, or when the text cannot be read. The copy matters because
  // `initial` is shared: a caller that changed it would change the defaults for later reads.
  return structuredClone(initial) as ShellRecord<N>;
}

/**
 * Turning the value into text happens inside the `try` as well, so a value that JSON cannot hold,
 * such as a circular one, also answers false instead of throwing.
 */
function save<N extends ShellRecordName>(name: N, value: ShellRecord<N>): boolean {
  const { key } = SHELL_RECORDS[name];
  try {
    localStorage.setItem(key, JSON.stringify(value));
    return true;
  } catch (error) {
    console.warn('[KTData] write error:', key, error);
    return false;
  }
}

/** A phone that only holds the older profile record takes the driver's name over from it. */
function getProfile(): ShellProfile {
  // Can be null, which the code below allows for: spreading null adds nothing, and the last line
  // puts the defaults in its place.
  const profile = read('profile') as ShellProfile | null;
  // A name or an email is enough to count as a profile, and the older record is then not looked
  // at.
  if (profile?.displayName || profile?.email) return profile;
  try {
    const older = JSON.parse(localStorage.getItem(PROFILE_KEY) ?? 'null') as Partial<ShellProfile> | null;
    if (older?.displayName || older?.email) {
      // Later spreads and fields win: defaults first, then what is stored here, then the older
      // record's values. A stored phone of '555' therefore stays while the name is replaced.
      const adopted: ShellProfile = {
        ...structuredClone(PROFILE_DEFAULTS),
        // What else the driver has stored here stays.
        ...profile,
        displayName: older.displayName ?? '',
        username: older.displayName ?? '',
        email: older.email ?? '',
        avatar: String(older['avatarBase64'] || older.avatar || ''),
        bio: older.bio ?? '',
      };
      // Once stored, the next call ends at the first check. If the write is refused, the caller
      // still gets the profile and the adoption is repeated next time.
      save('profile', adopted);
      return adopted;
    }
  } catch {
    // An unreadable older record is no profile.
  }
  return profile ?? structuredClone(PROFILE_DEFAULTS);
}

/** Puts an entry first, stores as many as fit the record and answers the list as built. */
function addFirst(
  name: 'savedPlaces' | 'recentSearches' | 'roadFeedPosts',
  entry: ListEntry,
  most: number,
  keep: (other: ListEntry) => boolean = () => true,
): ListEntry[] {
  // `keep` is asked about the stored entries only, so the new one is never filtered out.
  const list = [entry, ...read(name).filter(keep)];
  // The answer can be longer than the record: with 50 places stored, adding one returns 51 and
  // stores the first 50. It is also returned when the write fails.
  save(name, list.slice(0, most));
  return list;
}

function randomId(): string {
  // The random part, up to six characters after the leading '0.', tells apart posts made in the
  // same millisecond.
  return `post_${Date.now()}_${Math.random().toString(36).slice(2, 8)}`;
}

export const KTData = {
  getProfile,
  saveProfile: (value: ShellRecord<'profile'>) => save('profile', value),
  getPreferences: () => read('preferences'),
  savePreferences: (value: ShellRecord<'preferences'>) => save('preferences', value),
  getSavedPlaces: () => read('savedPlaces'),
  saveSavedPlaces: (value: ListEntry[]) => save('savedPlaces', value),
  getRecentSearches: () => read('recentSearches'),
  saveRecentSearches: (value: ListEntry[]) => save('recentSearches', value),
  getRoutePickerState: () => read('routePickerState'),
  saveRoutePickerState: (value: ShellRecord<'routePickerState'>) => save('routePickerState', value),
  getOpenDriveState: () => read('openDriveState'),
  saveOpenDriveState: (value: ShellRecord<'openDriveState'>) => save('openDriveState', value),
  getRoadFeedPosts: () => read('roadFeedPosts'),
  saveRoadFeedPosts: (value: ListEntry[]) => save('roadFeedPosts', value),
  getMusicState: () => read('musicConnections'),
  saveMusicState: (value: ShellRecord<'musicConnections'>) => save('musicConnections', value),
  getInstallState: () => read('installState'),
  saveInstallState: (value: ShellRecord<'installState'>) => save('installState', value),

  // The time comes after the spread, so a `savedAt` passed in is overwritten.
  addSavedPlace: (place: ListEntry) => addFirst('savedPlaces', { ...place, savedAt: Date.now() }, MOST_PLACES),
  // A repeated query moves to the front instead of appearing twice. The comparison is exact, so
  // 'Cafe' and 'cafe' are both kept.
  addRecentSearch: (search: ListEntry) =>
    addFirst(
      'recentSearches',
      { ...search, searchedAt: Date.now() },
      MOST_SEARCHES,
      (other) => other['query'] !== search['query'],
    ),
  addRoadFeedPost: (post: ListEntry) => {
    // Goes through `getProfile` rather than `read`, so that a name held only in the older record
    // signs the post too. The name is copied into the post, and a later change of profile leaves
    // older posts as they were.
    const { displayName, avatar, username } = getProfile();
    const signed = {
      ...post,
      id: post['id'] || randomId(),
      createdAt: Date.now(),
      authorName: displayName || 'Anonymous',
      authorAvatar: avatar || '',
      authorHandle: username || '',
    };
    return addFirst('roadFeedPosts', signed, MOST_POSTS);
  },

  clearDemoData: () => {
    for (const { key } of Object.values(SHELL_RECORDS)) localStorage.removeItem(key);
    console.log('[KTData] All demo data cleared.');
  },
  // The profile is read through `getProfile`, so an older record is adopted first and travels with
  // the export.
  exportState: () =>
    Object.fromEntries(
      (Object.keys(SHELL_RECORDS) as ShellRecordName[]).map((name) => [name, name === 'profile' ? getProfile() : read(name)]),
    ),
  importState: (state: Partial<Record<ShellRecordName, unknown>>) => {
    // Goes by the known names, so other keys in `state` are ignored. A record that is absent or
    // falsy there stays as it is; the others are replaced whole, not merged.
    for (const name of Object.keys(SHELL_RECORDS) as ShellRecordName[]) {
      if (state[name]) save(name, state[name] as never);
    }
  },
};

/** A view without setters; each field is read afresh. */
const KorvelTamboState = {
  get profile() {
    return getProfile();
  },
  get email() {
    return getProfile().email;
  },
  get preferences() {
    return read('preferences');
  },
  get savedPlaces() {
    return read('savedPlaces');
  },
  get recentSearches() {
    return read('recentSearches');
  },
  // Has no record of its own but is a part of the route picker's.
  get selectedDestination() {
    return read('routePickerState').destination;
  },
  get routePickerState() {
    return read('routePickerState');
  },
  get openDriveState() {
    return read('openDriveState');
  },
  get roadFeedPosts() {
    return read('roadFeedPosts');
  },
  get musicPreferences() {
    return read('musicConnections');
  },
  get installState() {
    return read('installState');
  },
};

const KT_ENDPOINTS = {
  profileGet: null,
  profileSave: null,
  savedPlaces: null,
  recentSearches: null,
  routeState: null,
  posts: null,
  preferences: null,
  musicConnections: null,
  hazardReports: null,
};

declare global {
  // Optional, because they exist only once `installData` has run.
  interface Window {
    KTData?: typeof KTData;
    KorvelTamboState?: typeof KorvelTamboState;
    KT_ENDPOINTS?: typeof KT_ENDPOINTS;
  }
}

export function installData(): void {
  Object.assign(window, { KTData, KorvelTamboState, KT_ENDPOINTS });
  console.log('[KTData] Shared data layer loaded.');
}
