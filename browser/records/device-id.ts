import { randomDigits } from '../../lib/random-digits.ts';
import { CATEGORY_CACHE_KEY, deviceStore } from '../storage.ts';

export const DEVICE_ID_KEY = 'kt_device_id';
const SHORTEST_ID = 16;

/** Earlier versions kept the identity under other names. Each page looks in its own places; the first that holds something counts. */
const KNOWN_PLACES = {
  wallet: [DEVICE_ID_KEY, 'korvel_tambo_device_id', 'korvelTamboDeviceId', 'deviceId', 'kt_profile_device_id'],
  feed: [DEVICE_ID_KEY, 'ktDeviceId', 'korvelTamboDeviceId', 'kt_current_device_id', 'kt_profile_device_id'],
};

/** The identity that this phone has, if it has one yet. */
export const storedDeviceId = () => deviceStore.readText(DEVICE_ID_KEY);

export const findDeviceId = (page: keyof typeof KNOWN_PLACES): string | undefined =>
  KNOWN_PLACES[page].map((key) => deviceStore.readText(key)?.trim()).find(Boolean);

/** Answers whether the phone has it from now on. */
export function renewDeviceId(id: string): boolean {
  if (deviceStore.writeText(DEVICE_ID_KEY, id)) return true;
  deviceStore.remove(CATEGORY_CACHE_KEY);
  return deviceStore.writeText(DEVICE_ID_KEY, id);
}

/** The phone's identity, made at the first need. Without working storage each call answers another one. */
export function getDeviceId(): string {
  const stored = storedDeviceId();
  if (stored && stored.length >= SHORTEST_ID) return stored;
  const id = `ktd-${Date.now().toString(36)}-${randomDigits(8)}`;
  return deviceStore.writeText(DEVICE_ID_KEY, id) ? id : `ktd-fallback-${randomDigits(11)}`;
}
