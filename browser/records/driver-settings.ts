import {
  EYE_DEFAULTS,
  type EyeSettings,
  namesAtBackend,
  NAV_DEFAULTS,
  type NavSettings,
  onePageWishes,
  toBackend,
} from '../../lib/driver-settings.ts';
import type { Change } from '../../lib/outbox.ts';
import { tellBackend } from '../driver-requests.ts';
import { announce } from '../events.ts';
import { deviceStore } from '../storage.ts';
import { getDeviceId } from './device-id.ts';
import { note, waitedSince } from './outbox.ts';
import { readShellSettings, writeShellSettings } from './shell-settings.ts';

/*
 * Two records on the device and their copy at the backend. Whoever edits settings goes through here; other modules
 * read the stored records with fallbacks of their own.
 */
export const NAV_KEY = 'kt_nav_settings_v1';
export const EYE_KEY = 'kt_korvel_eye_settings_v1';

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

const noteChanged = (block: 'navSettings' | 'eyeSettings', fields: object) =>
  note('settings', namesAtBackend(block, Object.keys(fields)).map((name) => `${block}.${name}`));

/** What the driver wants of routes holds in both apps from now on, also before the backend has told the other one. */
export function noteNavChanged(fields: Partial<NavSettings>): void {
  noteChanged('navSettings', fields);
  const wishes = onePageWishes(fields);
  if (Object.keys(wishes).length) writeShellSettings({ ...readShellSettings(), ...wishes });
}

/** Keeps what the driver has just chosen. Answers whether the device took it. */
export function changeNav(fields: Partial<NavSettings>): boolean {
  if (!navSave({ ...navGet(), ...fields })) return false;
  noteNavChanged(fields);
  return true;
}

export function changeEye(fields: Partial<EyeSettings>): boolean {
  if (!eyeSave({ ...eyeGet(), ...fields })) return false;
  noteChanged('eyeSettings', fields);
  return true;
}

/** Nothing but what the driver has chosen: elsewhere they may have chosen otherwise than this phone's defaults. */
export async function sendSettings(changes: Change[]): Promise<void> {
  const whole: Record<string, Record<string, unknown>> = toBackend(navGet(), eyeGet());
  const chosen: typeof whole = {};
  const unsentFor: Record<string, Record<string, number>> = {};
  for (const { of, at } of changes) {
    const [block = '', name = ''] = of.split('.');
    (chosen[block] ??= {})[name] = whole[block]?.[name];
    (unsentFor[block] ??= {})[name] = waitedSince(at).unsentFor;
  }
  await tellBackend('profile/settings', { method: 'PATCH', body: { deviceId: getDeviceId(), ...chosen, unsentFor }, outlivesPage: true });
}
