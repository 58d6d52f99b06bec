import { kt2 } from '../../browser/kt2.ts';
import { changeEye, changeNav, eyeGet, eyeSave, navGet, navSave } from '../../browser/records/driver-settings.ts';
import { changeShellSetting, readShellSettings, writeShellSettings } from '../../browser/records/shell-settings.ts';
import { deviceStore } from '../../browser/storage.ts';
import { type EyeSettings, type NavSettings, ROUTE_WISHES } from '../../lib/driver-settings.ts';
import { own } from '../../lib/own.ts';

/*
 * One screen of settings, kept in the records of several ages: whoever reads one of them finds what the driver chose. All
 * get the state that is shown, never its opposite, so that they can't drift apart.
 */

export const FULL_KEY = 'kt2.full.settings.v1';
export const NAVIGATION_KEY = 'kt2.navigation.settings.v1';

export const FULL_DEFAULTS = {
  routePreference: 'fastest',
  economy: false,
  scenic: false,
  voiceGuidance: true,
  korvelEyeAwareness: true,
  passiveListening: true,
  announceTraffic: true,
  speedLimitAlerts: true,
  laneGuidance: true,
  arDriveOverlay: false,
  objectAwareness: false,
  hudBrightness: 65,
  satelliteView: false,
  trafficLayer: true,
  nightMode: 'auto',
  buildings3d: true,
  poiLabels: true,
  navigationVolume: 65,
  muteWhenPhoneSilent: false,
};
export type FullSettings = typeof FULL_DEFAULTS & Record<string, unknown>;

export const NAVIGATION_DEFAULTS = {
  units: 'mph',
  avoidTolls: true,
  avoidHighways: false,
  avoidFerries: false,
  preferScenic: true,
  routePreference: 'fastest',
};
export type NavigationPreferences = typeof NAVIGATION_DEFAULTS & Record<string, unknown>;

/** Of the screen's own record. */
export const SHELL_DEFAULTS: Readonly<Record<string, unknown>> = {
  units: 'MPH',
  avoid_tolls: false,
  avoid_highways: false,
  avoid_ferries: false,
  prefer_scenic: false,
  avoid_traffic: false,
  route_preference: 'fastest',
  voice_guidance: true,
  eye_awareness: true,
  passive_listening: false,
  announce_traffic: true,
  speed_limit_alerts: true,
  lane_guidance: true,
  ar_overlay: false,
  hud_brightness: 80,
  nav_volume: 75,
  map_style: '3d',
  satellite_view: false,
  traffic_layer: true,
  night_mode: 'auto',
  buildings_3d: false,
  poi_labels: true,
  mute_when_silent: false,
  audio_output: 'auto',
  vehicle: 'sedan',
  driving_style: 'balanced',
};

interface Places {
  full?: string;
  navigation?: keyof typeof NAVIGATION_DEFAULTS;
  /** What it means in the records that the settings page and the backend share. */
  nav?: (value: unknown) => Partial<NavSettings>;
  eye?: (value: unknown) => Partial<EyeSettings>;
}

/** Where each setting stands besides the screen's own record. */
const PLACES: Record<string, Places> = {
  avoid_highways: { full: 'avoidHighways', navigation: 'avoidHighways', nav: (on) => ({ avoidHighways: Boolean(on) }) },
  avoid_tolls: { full: 'economy', navigation: 'avoidTolls', nav: (on) => ({ allowTolls: !on, avoidTolls: Boolean(on) }) },
  avoid_ferries: { full: 'avoid_ferries', navigation: 'avoidFerries', nav: (on) => ({ avoidFerries: Boolean(on) }) },
  prefer_scenic: { full: 'scenic', navigation: 'preferScenic', nav: (on) => ({ preferScenic: Boolean(on) }) },
  avoid_traffic: { full: 'avoidTraffic' },
  voice_guidance: { full: 'voiceGuidance', nav: (on) => ({ voiceGuidance: Boolean(on) }) },
  eye_awareness: { full: 'korvelEyeAwareness', eye: (on) => ({ korvelEyeAwareness: Boolean(on) }) },
  // Off means deaf to its name, too.
  passive_listening: { full: 'passiveListening', eye: (on) => (on ? { wake: true } : { wake: false, listen: false }) },
  announce_traffic: { full: 'announceTraffic' },
  notifications: { full: 'announceTraffic' },
  speed_limit_alerts: { full: 'speedLimitAlerts' },
  lane_guidance: { full: 'laneGuidance' },
  ar_enabled: { full: 'arDriveOverlay' },
  object_detection: { full: 'objectAwareness' },
  satellite_view: { full: 'satelliteView' },
  traffic_layer: { full: 'trafficLayer' },
  buildings_3d: { full: 'buildings3d' },
  poi_labels: { full: 'poiLabels' },
  mute_when_silent: { full: 'muteWhenPhoneSilent' },
  route_pref: { full: 'routePreference', navigation: 'routePreference' },
  nav_volume: { full: 'navigationVolume' },
  hud_brightness: { full: 'hudBrightness' },
  units: { full: 'units', navigation: 'units' },
};

export const readFull = (): FullSettings => ({ ...FULL_DEFAULTS, ...deviceStore.readJson<Partial<FullSettings>>(FULL_KEY) });
export const readShell = (): Record<string, unknown> => ({ ...SHELL_DEFAULTS, ...readShellSettings() });
export const readNavigation = (): NavigationPreferences => ({
  ...NAVIGATION_DEFAULTS,
  ...deviceStore.readJson<Partial<NavigationPreferences>>(NAVIGATION_KEY),
});

/** How a setting gets into the records that other pages and phones have, too. */
interface Writers {
  shell: (key: string, value: unknown) => boolean;
  nav: (fields: Partial<NavSettings>) => boolean;
  eye: (fields: Partial<EyeSettings>) => boolean;
}

/** Writes a setting into every record that has it. False when the phone has no room for it. */
function write(key: string, value: unknown, { shell, nav, eye }: Writers): boolean {
  const places = own(PLACES, key) ?? { full: key };
  if (!shell(key, value)) return false;
  if (places.full) deviceStore.writeJson(FULL_KEY, { ...readFull(), [places.full]: value });
  if (places.navigation) deviceStore.writeJson(NAVIGATION_KEY, { ...readNavigation(), [places.navigation]: value });
  if (places.nav) nav(places.nav(value));
  if (places.eye) eye(places.eye(value));
  return true;
}

/** What the driver has just chosen, which the settings page and other phones are to know. */
export const chooseSetting = (key: string, value: unknown): boolean =>
  write(key, value, { shell: changeShellSetting, nav: changeNav, eye: changeEye });

/** The same for what was chosen elsewhere. */
export const takeSetting = (key: string, value: unknown): boolean =>
  write(key, value, {
    shell: (key, value) => writeShellSettings({ ...readShellSettings(), [key]: value }),
    nav: (fields) => navSave({ ...navGet(), ...fields }),
    eye: (fields) => eyeSave({ ...eyeGet(), ...fields }),
  });

/** What the driver wants of routes may have been chosen on another page of this phone, which knows two of the records. */
export function takeRouteWishes(): void {
  for (const key of Object.values(ROUTE_WISHES)) {
    const value = readShellSettings()[key];
    const { navigation } = PLACES[key]!;
    if (value !== undefined && readNavigation()[navigation!] !== value) takeSetting(key, value);
  }
}

/** What a switch shows. */
export function settingIsOn(key: string): boolean {
  // Phones listen only once the driver has allowed it, whatever the records say.
  if (key === 'passive_listening') return kt2().eyeListeningStatus?.().enabled === true;
  const stored = readShellSettings()[key];
  if (stored !== undefined) return Boolean(stored);
  const { full } = own(PLACES, key) ?? {};
  return key === 'eye_awareness' ? eyeGet().korvelEyeAwareness === true : Boolean(full && readFull()[full]);
}
