import {
  type BackendSettings,
  changedFields,
  EYE_DEFAULTS,
  type EyeSettings,
  fromBackend,
  NAV_DEFAULTS,
  type NavSettings,
  toBackend,
} from '../../lib/driver-settings.ts';
import { announce } from '../events.ts';
import { askJson } from '../requests.ts';
import { deviceStore } from '../storage.ts';
import { storedDeviceId } from './device-id.ts';
import { learnAnswer } from './signing-in.ts';

/*
 * Two records on the device and their copy at the backend. Whoever edits settings goes through here; other modules
 * read the stored records with fallbacks of their own.
 */
export const NAV_KEY = 'kt_nav_settings_v1';
export const EYE_KEY = 'kt_korvel_eye_settings_v1';
/** There while the backend may lack a change, when its older copy must not undo it: the time of each, by its field. */
const UNSENT_KEY = 'kt_settings_unsent';
export const SETTINGS_PATH = '/api/korvel-tambo/profile/settings';
const PUSH_DELAY_MS = 400;

declare global {
  interface WindowEventMap {
    'kt-nav-settings-changed': CustomEvent<NavSettings>;
    'kt-eye-settings-changed': CustomEvent<EyeSettings>;
  }
}

export const navGet = (): NavSettings => ({ ...NAV_DEFAULTS, ...deviceStore.readJson<Partial<NavSettings>>(NAV_KEY) });
export const eyeGet = (): EyeSettings => ({ ...EYE_DEFAULTS, ...deviceStore.readJson<Partial<EyeSettings>>(EYE_KEY) });

/** Answers whether the device took it. */
export function navSave(settings: NavSettings): boolean {
  const isSaved = deviceStore.writeJson(NAV_KEY, settings);
  announce('kt-nav-settings-changed', settings);
  return isSaved;
}

export function eyeSave(settings: EyeSettings): boolean {
  const isSaved = deviceStore.writeJson(EYE_KEY, settings);
  announce('kt-eye-settings-changed', settings);
  return isSaved;
}

export const areSettingsUnsent = () => deviceStore.readText(UNSENT_KEY) !== null;

/** Nothing where an earlier version has left one time for all: any of them may have been changed. */
function unsentChanges(): Record<string, number> | undefined {
  const stored = deviceStore.readJson<Record<string, number> | number>(UNSENT_KEY) ?? {};
  return typeof stored === 'object' ? stored : undefined;
}

/** What the driver has just changed of them, and the backend may not tell yet. */
export function unsentNavSettings(): Partial<NavSettings> {
  const changes = unsentChanges() ?? {};
  return Object.fromEntries(Object.entries(navGet()).filter(([field]) => field in changes));
}

export const markUnsent = (...fields: string[]) =>
  deviceStore.writeJson(UNSENT_KEY, { ...unsentChanges(), ...Object.fromEntries(fields.map((field) => [field, Date.now()])) });

/** Says of each change how long it has waited: the driver may have changed their mind on another phone since. */
export function asSent(settings: BackendSettings): object {
  const changes = unsentChanges();
  const waited = changes && Object.entries(changes).map(([field, time]) => [field, Math.max(0, Date.now() - time)]);
  return { deviceId: storedDeviceId(), ...settings, ...(waited && { changedMsAgo: Object.fromEntries(waited) }) };
}

/**
 * A push doesn't tell whether it has arrived, so whoever is about to read the backend's copy sends the last changes
 * again first. Rejects when they don't get through.
 */
export async function sendUnsent(): Promise<void> {
  const mark = deviceStore.readText(UNSENT_KEY);
  if (!mark) return;
  const { ok, status } = await patch(JSON.stringify(asSent(toBackend(navGet(), eyeGet()))));
  if (!ok) throw new Error(`http_${status}`);
  if (deviceStore.readText(UNSENT_KEY) === mark) deviceStore.remove(UNSENT_KEY);
}

/** Takes over what the backend holds for this device; true when the reply was a good one. */
export async function pullSettings(): Promise<boolean> {
  await learnAnswer();
  const id = storedDeviceId();
  if (!id) return false;
  const asked = { nav: navGet(), eye: eyeGet() };
  try {
    await sendUnsent();
    const reply = await askJson<BackendSettings & { ok?: boolean }>(`${SETTINGS_PATH}?deviceId=${encodeURIComponent(id)}`);
    if (!reply?.ok) return false;
    const [nav, eye] = [navGet(), eyeGet()];
    const merged = fromBackend(reply, nav, eye);
    // What the driver has changed meanwhile is newer than the reply.
    if (reply.navSettings) navSave({ ...merged.nav, ...changedFields(asked.nav, nav) });
    if (reply.eyeSettings) eyeSave({ ...merged.eye, ...changedFields(asked.eye, eye) });
    return true;
  } catch {
    return false;
  }
}

let pending: ReturnType<typeof setTimeout> | undefined;

/** Sends both records to the backend once a burst of changes is over, or the page is left. */
export function pushSettingsSoon(...changed: string[]): void {
  markUnsent(...changed);
  clearTimeout(pending);
  pending = setTimeout(pushPending, PUSH_DELAY_MS);
  window.addEventListener('pagehide', pushPending);
}

function pushPending(): void {
  clearTimeout(pending);
  window.removeEventListener('pagehide', pushPending);
  pushSettings();
}

/** Fields that aren't sent stay as the backend has them. */
export function pushSettings(settings: BackendSettings = toBackend(navGet(), eyeGet())): void {
  if (!storedDeviceId()) return;
  const body = JSON.stringify(asSent(settings));
  if (isQueuedAsBeacon(body)) return;
  patch(body).catch(() => {});
}

const patch = (body: string) => fetch(SETTINGS_PATH, { method: 'PATCH', headers: { 'Content-Type': 'application/json' }, body });

/** A beacon still leaves when the page is being left. */
function isQueuedAsBeacon(body: string): boolean {
  try {
    return navigator.sendBeacon(SETTINGS_PATH, new Blob([body], { type: 'application/json' }));
  } catch {
    return false;
  }
}
