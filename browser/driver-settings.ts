import {
  type BackendSettings,
  EYE_DEFAULTS,
  type EyeSettings,
  fromBackend,
  NAV_DEFAULTS,
  type NavSettings,
  toBackend,
} from '../lib/driver-settings.ts';
import { announce } from './events.ts';
import { askJson } from './requests.ts';
import { deviceStore } from './storage.ts';

/*
 * Two records on the device and their copy at the backend. Whoever edits settings goes through here; other modules
 * read the stored records with fallbacks of their own.
 */
const NAV_KEY = 'kt_nav_settings_v1';
const EYE_KEY = 'kt_korvel_eye_settings_v1';
const PATH = '/api/korvel-tambo/profile/settings';
const PUSH_DELAY_MS = 400;

declare global {
  interface WindowEventMap {
    'kt-nav-settings-changed': CustomEvent<NavSettings>;
    'kt-eye-settings-changed': CustomEvent<EyeSettings>;
  }
}

export const navGet = (): NavSettings => ({ ...NAV_DEFAULTS, ...deviceStore.readJson<Partial<NavSettings>>(NAV_KEY) });
export const eyeGet = (): EyeSettings => ({ ...EYE_DEFAULTS, ...deviceStore.readJson<Partial<EyeSettings>>(EYE_KEY) });

export function navSave(settings: NavSettings): void {
  deviceStore.writeJson(NAV_KEY, settings);
  announce('kt-nav-settings-changed', settings);
}

export function eyeSave(settings: EyeSettings): void {
  deviceStore.writeJson(EYE_KEY, settings);
  announce('kt-eye-settings-changed', settings);
}

const deviceId = () => deviceStore.readText('kt_device_id');

/** Takes over what the backend holds for this device; true when the reply was a good one. */
export async function pullSettings(): Promise<boolean> {
  const id = deviceId();
  if (!id) return false;
  try {
    const reply = await askJson<BackendSettings & { ok?: boolean }>(`${PATH}?deviceId=${encodeURIComponent(id)}`);
    if (!reply?.ok) return false;
    const merged = fromBackend(reply, navGet(), eyeGet());
    if (reply.navSettings) navSave(merged.nav);
    if (reply.eyeSettings) eyeSave(merged.eye);
    return true;
  } catch {
    return false;
  }
}

let pending: ReturnType<typeof setTimeout> | undefined;

/** Sends both records to the backend once a burst of changes is over. */
export function pushSettingsSoon(): void {
  clearTimeout(pending);
  pending = setTimeout(pushSettings, PUSH_DELAY_MS);
}

/** Fields that aren't sent stay as the backend has them. */
export function pushSettings(settings: BackendSettings = toBackend(navGet(), eyeGet())): void {
  const id = deviceId();
  if (!id) return;
  const body = JSON.stringify({ deviceId: id, ...settings });
  if (isQueuedAsBeacon(body)) return;
  fetch(PATH, { method: 'PATCH', headers: { 'Content-Type': 'application/json' }, body }).catch(() => {});
}

/** A beacon still leaves when the page is being left. */
function isQueuedAsBeacon(body: string): boolean {
  try {
    return navigator.sendBeacon(PATH, new Blob([body], { type: 'application/json' }));
  } catch {
    return false;
  }
}
