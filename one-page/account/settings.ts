import { announce } from '../../browser/events.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { getDeviceId } from '../../browser/records/device-id.ts';
import { changedSince } from '../../browser/records/outbox.ts';
import { sendSoon, sendWaiting } from '../../browser/records/send-outbox.ts';
import { pullSettings, pushSettingsSoon } from '../../browser/records/settings-exchange.ts';
import { readShellSettings, sendShellSettings } from '../../browser/records/shell-settings.ts';
import { askJson } from '../../browser/requests.ts';
import { deviceStore } from '../../browser/storage.ts';
import { whenBack } from '../../browser/page/when-back.ts';
import {
  chooseSetting,
  FULL_KEY,
  type FullSettings,
  NAVIGATION_KEY,
  type NavigationPreferences,
  readFull,
  readNavigation,
  readShell,
  settingIsOn,
  SHELL_DEFAULTS,
  takeRouteWishes,
  takeSetting,
} from './setting-records.ts';

/* Differs from the settings page: one record of settings for each age of this app, all written at once. */

const ANSWER_WITHIN_MS = 15_000;

/** Guidance is spoken unless the driver wants none. */
export const isVoiceOn = () => settingIsOn('voice_guidance');

const switches = () => document.querySelectorAll<HTMLInputElement>('.kt-screen[data-screen="settings"] input[type="checkbox"][data-setting]');

function paint(): void {
  for (const box of switches()) box.checked = settingIsOn(box.dataset['setting']!);
  const settings = readFull();
  provide({ settingsRuntime: settings, fullSettings: settings, navSettings: readNavigation() });
}

function tell(): void {
  paint();
  announce('kt:full-settings-changed', readFull());
  announce('kt:navigation-settings-changed', readNavigation());
}

function set(key: string, value: unknown): void {
  if (!chooseSetting(key, value)) {
    kt2().hudShowToast?.("Your phone couldn't save that setting.");
    paint();
    return;
  }
  kt2().applySettings?.();
  act(key, value);
  tell();
  pushSettingsSoon();
  sendSoon('one-page settings');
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

const PREFERENCES = '/api/korvel-eye/behavior/preferences';
/**
 * A phone speaks, warns, listens and watches as it was told itself: one that fell silent because another was muted would
 * lead nobody.
 */
const PHONES_OWN = ['voice_guidance', 'nav_volume', 'announce_traffic', 'speed_limit_alerts', 'passive_listening', 'eye_awareness', 'hud_brightness'];

const saveToServer = () => sendWaiting('one-page settings');

/** The backend's copy counts, but never over a change that it hasn't heard of. */
async function loadFromServer(): Promise<void> {
  const deviceId = getDeviceId();
  try {
    // What the driver wants of routes is told and heard with the settings of all pages.
    if (!(await pullSettings())) return;
    await saveToServer();
    const askedAt = Date.now();
    const address = `${PREFERENCES}?deviceId=${encodeURIComponent(deviceId)}`;
    const reply = await askJson<{ preferences?: Record<string, unknown> }>(address, { timeoutMs: ANSWER_WITHIN_MS });
    const own = readShellSettings();
    const mine = [...PHONES_OWN, ...changedSince('one-page settings', askedAt)];
    const news = Object.entries(reply?.preferences ?? {}).filter(([key, value]) => own[key] !== value && !mine.includes(key));
    for (const [key, value] of news) takeSetting(key, value);
    if (!news.length) return;
    kt2().applySettings?.();
    tell();
    // From now on they are this phone's, whatever others change.
    await sendShellSettings([]);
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
  for (const [words, key] of SLIDERS) if (row.includes(words)) chooseSetting(key, Number(target.value));
  announce('kt:settings-slider-change', readFull());
}

function init(): void {
  takeRouteWishes();
  kt2().settings!.data = readShell();
  paint();
  void loadFromServer();
  console.log('[KT2] Settings controller initialized');
}

/** Takes the settings over from the click actions, which know one record only. */
export function installSettings(): void {
  provide({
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
    // Its switch shows what was said, and takes it back.
    guidanceSpeaks: (isOn: boolean) => set('voice_guidance', isOn),
    prefToggle: (key: string, value?: unknown) => set(key, typeof value === 'boolean' ? value : !settingIsOn(key)),
  });
  whenReady(init);
  whenBack(() => void loadFromServer());
  document.addEventListener('input', onInput, true);
  window.addEventListener('kt-screen-change', ({ detail }) => detail?.screen === 'settings' && paint());
  console.log('[KT2] full settings wire controller active');
}
