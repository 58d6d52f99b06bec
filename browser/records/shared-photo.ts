import { type DriverProfile, PROFILE_KEY, SHARED_PROFILE_KEY } from '../../lib/driver-profile.ts';
import { askJson } from '../requests.ts';
import { deviceStore } from '../storage.ts';
import { storedDeviceId } from './device-id.ts';
import { isProfileUnsent, markProfileUnsent, sendUnsentProfile } from './unsent-profile.ts';

/**
 * The photo is the driver's on every phone. When more of the profile is unsent, it goes along with that, from here where
 * `saveProfile` can do so, else from the next page that can.
 */
export function sharePhoto(avatarBase64: string, saveProfile?: (profile: DriverProfile) => Promise<unknown>): void {
  const deviceId = storedDeviceId();
  if (!deviceId) return;
  for (const key of [PROFILE_KEY, SHARED_PROFILE_KEY]) {
    const profile = deviceStore.readJson<DriverProfile>(key);
    // Wherever an earlier photo is named, it would be shown in place of this one.
    if (profile) deviceStore.writeJson(key, { ...profile, avatarBase64, avatar: avatarBase64, avatarUrl: '' });
  }
  const isMore = isProfileUnsent();
  markProfileUnsent(['avatarBase64', 'avatar', 'avatarUrl']);
  void sendUnsentProfile(async (profile) => {
    if (isMore) return saveProfile?.(profile);
    const reply = await askJson<{ ok?: boolean }>('/api/korvel-tambo/driver-profile/avatar', { body: { deviceId, avatarBase64 } }).catch(() => null);
    return reply?.ok;
  });
}
