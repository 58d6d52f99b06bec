import { isNight } from '../../lib/night.ts';
import type { Change } from '../../lib/outbox.ts';
import { tellBackend } from '../driver-requests.ts';
import { deviceStore } from '../storage.ts';
import { getDeviceId } from './device-id.ts';
import { note, waitedEach } from './outbox.ts';

/*
 * The settings of the one-page app. The main map page keeps them too, for drivers who go from one to the other; the
 * settings page has records of its own, in `driver-settings.ts`.
 */
const KEY = 'kt_settings';
const NIGHT_KEY = 'kt_night_mode';

/** Only what has been set; every reader has defaults of its own. */
export type ShellSettings = Record<string, unknown>;

export function readShellSettings(): ShellSettings {
  const stored = deviceStore.readJson<unknown>(KEY);
  return stored !== null && typeof stored === 'object' && !Array.isArray(stored) ? { ...stored } : {};
}

/** Answers whether the device took it. */
export const writeShellSettings = (settings: ShellSettings) => deviceStore.writeJson(KEY, settings);

/** The same for one that the driver has just chosen. */
export function changeShellSetting(key: string, value: unknown): boolean {
  if (!writeShellSettings({ ...readShellSettings(), [key]: value })) return false;
  note('one-page settings', key);
  return true;
}

/** All of them, so that the backend has what is this phone's own; `changes` are the driver's word, which their next phone takes up. */
export async function sendShellSettings(changes: Change[]): Promise<void> {
  // What passes these on takes no headers of ours: the driver is named in the request itself.
  const body = { ...readShellSettings(), deviceId: getDeviceId(), ...waitedEach(changes) };
  await tellBackend('/api/korvel-eye/behavior/update', { body });
}

/** "auto", "day" or "night". */
export const readNightMode = () => deviceStore.readText(NIGHT_KEY) || 'auto';
/** Whether it is night for the driver, by the clock or by their own choice. */
export const isNightNow = (mode = readNightMode()) => isNight(mode, new Date().getHours());
export const writeNightMode = (mode: string) => deviceStore.writeText(NIGHT_KEY, mode);
