import { isNight } from '../../lib/night.ts';
import { deviceStore } from '../storage.ts';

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

/** "auto", "day" or "night". */
export const readNightMode = () => deviceStore.readText(NIGHT_KEY) || 'auto';
/** Whether it is night for the driver, by the clock or by their own choice. */
export const isNightNow = (mode = readNightMode()) => isNight(mode, new Date().getHours());
export const writeNightMode = (mode: string) => deviceStore.writeText(NIGHT_KEY, mode);
