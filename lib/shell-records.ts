import { SHARED_PROFILE_KEY } from './driver-profile.ts';
import { OPEN_DRIVE_KEY } from './open-drive.ts';
import { PICKER_KEY } from './picker-state.ts';

/**
 * The records that the shell pages share on the device: their keys and what each holds before anyone has written it.
 * Pages read several of these keys themselves, so names, keys and defaults are a contract. Export and clearing visit
 * them in this order.
 */
const permission = { status: 'not_requested', granted: false };
const account = { connected: false, username: '' };

export const PROFILE_DEFAULTS = {
  displayName: '',
  username: '',
  email: '',
  avatar: '',
  bio: '',
  homeCity: '',
  preferredTravelStyle: '',
  driverLevel: 1,
  tierName: 'Bronze',
  driverRole: 'Korvel Driver',
  xpCurrent: 0,
  xpTarget: 1000,
  driverRating: 0,
  milesDriven: 0,
  totalTrips: 0,
  totalHours: 0,
  emergencyContact: null as unknown,
};

export type ShellProfile = typeof PROFILE_DEFAULTS & Record<string, unknown>;
export type ListEntry = Record<string, unknown>;

export const SHELL_RECORDS = {
  profile: { key: SHARED_PROFILE_KEY, initial: PROFILE_DEFAULTS },
  preferences: {
    key: 'kt_user_preferences_v1',
    initial: {
      avoidTolls: false,
      avoidHighways: false,
      avoidFerries: false,
      preferScenic: false,
      avoidHeavyTraffic: false,
      voiceGuidance: false,
      musicSafeMode: true,
      hazardAlerts: true,
      trafficAlerts: true,
      speedAlerts: true,
      korvelEyeTalkativeness: 'balanced',
      cameraBehavior: 'ask',
      arOverlay: 'minimal',
      units: 'imperial',
    },
  },
  savedPlaces: { key: 'kt_saved_places_v1', initial: [] as ListEntry[] },
  recentSearches: { key: 'kt_recent_searches_v1', initial: [] as ListEntry[] },
  routePickerState: {
    key: PICKER_KEY,
    initial: { destination: null as unknown, route: null as unknown, preferences: null as unknown, selectedAt: null as unknown },
  },
  openDriveState: {
    key: OPEN_DRIVE_KEY,
    initial: { active: false, startedAt: null as unknown, vibe: null as unknown, duration: null as unknown },
  },
  roadFeedPosts: { key: 'kt_road_feed_posts_v1', initial: [] as ListEntry[] },
  musicConnections: {
    key: 'kt_music_connections_v1',
    initial: {
      spotify: account,
      appleMusic: account,
      youtubeMusic: account,
      localDevice: { connected: false },
      preferredSource: null as unknown,
    },
  },
  installState: {
    key: 'kt_install_state_v1',
    initial: {
      installed: false,
      installPromptShown: false,
      permissions: {
        location: permission,
        camera: permission,
        microphone: permission,
        notifications: permission,
        motion: permission,
      },
    },
  },
} as const;

export type ShellRecordName = keyof typeof SHELL_RECORDS;
export type ShellRecord<N extends ShellRecordName> = (typeof SHELL_RECORDS)[N]['initial'];

const isPlainObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** A stored object's fields over the defaults, one level deep; anything else stored is the record itself. */
export function overDefaults<T>(stored: unknown, initial: T): T {
  if (isPlainObject(stored) && isPlainObject(initial)) return { ...structuredClone(initial), ...stored };
  return stored as T;
}
