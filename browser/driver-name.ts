import { deviceStore } from './storage.ts';

/** How the driver is spoken to, or an empty text for one who hasn't said. */
export function spokenName(): string {
  const key = deviceStore.readText('kt_user_profile_v1') ? 'kt_user_profile_v1' : 'kt_user_profile';
  const profile = deviceStore.readJson<{ displayName?: unknown; firstName?: unknown }>(key);
  const name = String(profile?.displayName || profile?.firstName || '').trim();
  return name === 'Driver' ? '' : name;
}
