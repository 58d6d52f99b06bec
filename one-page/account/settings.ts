import { announce } from '../../browser/events.ts';
import { kt2 } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/ready.ts';
import { getDeviceId } from '../../browser/records/device-id.ts';
import { areSettingsUnsent, pullSettings, unsentNavSettings } from '../../browser/records/driver-settings.ts';
import { readShellSettings } from '../../browser/records/shell-settings.ts';
import { askJson } from '../../browser/requests.ts';
import { deviceStore } from '../../browser/storage.ts';
import { whenBack } from '../../browser/when-back.ts';
import { onePageWishes } from '../../lib/driver-settings.ts';
import {
  chooseSetting,
  FULL_KEY,
  type FullSettings,
  keepSetting,
  NAVIGATION_KEY,
  type NavigationPreferences,
  readFull,
  readNavigation,
  readShell,
  settingIsOn,
  SHELL_DEFAULTS,
} from './setting-records.ts';

/* Differs from the settings page: one record of settings for each age of this app, all written at once. */

const ANSWER_WITHIN_MS = 15_000;

/** Guidance is spoken unless the driver wants none. */
export const isVoiceOn = () => settingIsOn('voice_guidance');

const switches = () => document.querySelectorAll<HTMLInputElement>('.kt-screen[data-screen="settings"] input[type="checkbox"][data-setting]');

function paint(): void {
  for (const box of switches()) box.checked = settingIsOn(box.dataset['setting']!);
  const settings = readFull();
  Object.assign(kt2(), { settingsRuntime: settings, fullSettings: settings, navSettings: readNavigation() });
}

function tell(): void {
  paint();
  announce('kt:full-settings-changed', readFull());
  announce('kt:navigation-settings-changed', readNavigation());
}

function set(key: string, value: unknown): void {
  if (!chooseSetting(key, value)) {
    kt2().hudShowToast?.("The phone couldn't keep that setting.");
    paint();
    return;
  }
  kt2().applySettings?.();
  act(key, value);
  tell();
  saveToServer().catch(() => {});
}

/** What a change means at once, beyond the map and the next route. */
function act(key: string, value: unknown): void {
  if (key === 'voice_guidance' && !value) kt2().voiceStop?.();
  // Once all have heard of the switch.
  if (key === 'eye_awareness' && value) setTimeout(() => void allowCamera());
  if (key !== 'passive_listening') return;
  if (value) kt2().eyeListenStart?.('user');
  else kt2().eyeListenStop?.();
}

/** A camera that is kept ready asks for nothing later, so the driver is asked at the switch. */
async function allowCamera(): Promise<void> {
  const permissions = window.KTPermissions;
  if (!permissions || permissions.get('camera') || (await permissions.request('camera')) === 'granted') return;
  kt2().hudShowToast?.('Camera permission denied or unavailable');
  set('eye_awareness', false);
}

function saveFullSettings(patch: Partial<FullSettings>): FullSettings {
  const settings: FullSettings = { ...readFull(), ...patch };
  if (!deviceStore.writeJson(FULL_KEY, settings)) throw new Error('the device has no room for the settings');
  kt2().fullSettings = settings;
  announce('kt:full-settings-changed', settings);
  return settings;
}

function saveNavigationPreferences(patch: Partial<NavigationPreferences>): NavigationPreferences {
  const preferences: NavigationPreferences = { ...readNavigation(), ...patch };
  if (!deviceStore.writeJson(NAVIGATION_KEY, preferences)) throw new Error('the device has no room for the settings');
  kt2().navSettings = preferences;
  announce('kt:navigation-settings-changed', preferences);
  kt2().hudShowToast?.('Settings saved');
  return preferences;
}

/** What the backend has of the phone's settings, as text: one that differs has been changed since. */
const SENT_KEY = 'kt_settings_sent';
/** What passes these on takes no headers of ours: the driver is named in the request itself. */
const PREFERENCES = '/api/korvel-eye/behavior';
/**
 * A phone speaks, warns, listens and watches as it was told itself: one that fell silent because another was muted would
 * lead nobody.
 */
const PHONES_OWN = ['voice_guidance', 'nav_volume', 'announce_traffic', 'speed_limit_alerts', 'passive_listening', 'eye_awareness', 'hud_brightness'];

const isSent = () => (deviceStore.readText(SENT_KEY) ?? '{}') === JSON.stringify(readShellSettings());

/** The whole record, so that a change made without a connection arrives with the next one. */
async function saveToServer(): Promise<void> {
  const settings = readShellSettings();
  const reply = await askJson<{ ok?: boolean }>(`${PREFERENCES}/update`, {
    body: { ...settings, deviceId: getDeviceId() },
    timeoutMs: ANSWER_WITHIN_MS,
  });
  if (reply?.ok === true) deviceStore.writeJson(SENT_KEY, settings);
}

/** The backend's copy counts, but never over a change that it hasn't heard of. */
async function loadFromServer(): Promise<void> {
  getDeviceId();
  try {
    // What the driver wants of routes is told and heard with the settings of all pages.
    if (!(await pullSettings())) return;
    if (!isSent()) await saveToServer();
    if (!isSent()) return;
    const asked = readShellSettings();
    const reply = await askJson<{ preferences?: Record<string, unknown> }>(
      `${PREFERENCES}/preferences?deviceId=${encodeURIComponent(getDeviceId())}`,
      { timeoutMs: ANSWER_WITHIN_MS },
    );
    // Changed just now, and still on its way.
    if (areSettingsUnsent()) return;
    const own = readShellSettings();
    const news = Object.entries(reply?.preferences ?? {}).filter(
      ([key, value]) => own[key] === asked[key] && own[key] !== value && !PHONES_OWN.includes(key),
    );
    for (const [key, value] of news) keepSetting(key, value);
    if (!news.length) return;
    kt2().applySettings?.();
    tell();
    // From now on they are this phone's, whatever others change.
    await saveToServer();
  } catch (error) {
    console.warn('[KT2] Settings server load failed:', error);
  }
}

const pick = (...keys: string[]) => Object.fromEntries(keys.map((key) => [key, readShell()[key]]));

/** Sliders are known by the words beside them, and kept while they move. */
const SLIDERS = [
  ['hud brightness', 'hud_brightness'],
  ['navigation volume', 'nav_volume'],
] as const;

function onInput({ target }: Event): void {
  if (!(target instanceof HTMLInputElement) || !Number.isFinite(Number(target.value))) return;
  const row = (target.closest('div, label, section')?.textContent ?? '').replace(/\s+/g, ' ').toLowerCase();
  for (const [words, key] of SLIDERS) if (row.includes(words)) keepSetting(key, Number(target.value));
  announce('kt:settings-slider-change', readFull());
}

function init(): void {
  // Chosen on this phone's settings page a moment ago: the next route mustn't wait for the backend to tell of it.
  for (const [key, value] of Object.entries(onePageWishes(unsentNavSettings()))) if (readShellSettings()[key] !== value) keepSetting(key, value);
  kt2().settings!.data = readShell();
  paint();
  void loadFromServer();
  console.log('[KT2] Settings controller initialized');
}

/** Takes the settings over from the click actions, which know one record only. */
export function installSettings(): void {
  const shared = kt2();
  Object.assign(shared, {
    _settingsFullWireLoaded: true,
    getFullSettings: readFull,
    saveFullSettings,
    navSettings: readNavigation(),
    getNavigationPreferences: readNavigation,
    saveNavigationPreferences,
    settings: {
      data: readShell(),
      defaults: SHELL_DEFAULTS,
      init,
      get: (key: string) => readShell()[key],
      set,
      getRoutePrefs: () => pick('avoid_tolls', 'avoid_highways', 'avoid_ferries', 'prefer_scenic', 'route_preference'),
      getDrivePrefs: () => pick('avoid_highways', 'avoid_tolls', 'prefer_scenic', 'avoid_traffic'),
      syncToDOM: paint,
      loadFromServer,
      saveToServer,
    },
    realSettingSet: set,
    prefSet: set,
    prefToggle: (key: string, value?: unknown) => set(key, typeof value === 'boolean' ? value : !settingIsOn(key)),
  });
  whenReady(init);
  whenBack(() => void loadFromServer());
  document.addEventListener('input', onInput, true);
  window.addEventListener('kt-screen-change', ({ detail }) => detail?.screen === 'settings' && paint());
  console.log('[KT2] full settings wire controller active');
}
