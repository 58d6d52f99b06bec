import { deviceStore } from './storage.ts';
import { PROFILE_KEY, SHARED_PROFILE_KEY } from '../lib/driver-profile.ts';

/** How the driver is spoken to, or an empty text for one who hasn't said. */
export function spokenName(): string {
  const key = deviceStore.readText(SHARED_PROFILE_KEY) ? SHARED_PROFILE_KEY : PROFILE_KEY;
  const profile = deviceStore.readJson<{ displayName?: unknown; firstName?: unknown }>(key);
  const name = String(profile?.displayName || profile?.firstName || '').trim();
  return name === 'Driver' ? '' : name;
}
