import { randomDigits } from '../lib/random-digits.ts';
import { deviceStore } from './storage.ts';

export const DEVICE_ID_KEY = 'kt_device_id';
const SHORTEST_ID = 16;

/** The identity that this phone has, if it has one yet. */
export const storedDeviceId = () => deviceStore.readText(DEVICE_ID_KEY);

/** The phone's identity, made at the first need. Without working storage each call answers another one. */
export function getDeviceId(): string {
  const stored = storedDeviceId();
  if (stored && stored.length >= SHORTEST_ID) return stored;
  const id = `ktd-${Date.now().toString(36)}-${randomDigits(8)}`;
  return deviceStore.writeText(DEVICE_ID_KEY, id) ? id : `ktd-fallback-${randomDigits(11)}`;
}
