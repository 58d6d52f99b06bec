/*
 * Reads the Eye's settings from device storage. Stored settings come back as they are, with no
 * defaults merged in, so a field can be absent.
 */
import { EYE_KEY } from '../../browser/records/driver-settings.ts';
import { deviceStore } from '../../browser/storage.ts';

const UNREADABLE = { voiceGuidance: true, hazard: true, confirm: true, messaging: false };
const DEFAULTS = { ...UNREADABLE, listen: false, wake: true, reminders: true, persona: 'calm', voice: 'korvel' };

/** As the settings page stored them. */
export type EyeSettings = Partial<typeof DEFAULTS>;

export function getEyeSettings(): EyeSettings {
  try {
    // No entry becomes 'null', which parses to null and yields DEFAULTS.
    return (JSON.parse(deviceStore.readText(EYE_KEY) ?? 'null') as Partial<typeof DEFAULTS> | null) ?? DEFAULTS;
  } catch {
    return UNREADABLE;
  }
}
