import { type DriverProfile, PROFILE_KEY, SHARED_PROFILE_KEY } from '../../lib/driver-profile.ts';
import { deviceStore } from '../storage.ts';

/** The driver's profile as pages show it: the record that the shell pages share, or else the whole one. */
export function shownProfile(): DriverProfile | null {
  return deviceStore.readJson<DriverProfile>(deviceStore.readText(SHARED_PROFILE_KEY) ? SHARED_PROFILE_KEY : PROFILE_KEY);
}

/** Whether all that the driver has is in an account, where other phones find it. */
export const isSignedIn = () => deviceStore.readJson<DriverProfile>(PROFILE_KEY)?.signedIn === true;

/** The driver's name as other drivers read it. */
export function shownName(): string {
  const profile = shownProfile();
  return String(profile?.displayName || profile?.firstName || '').trim() || 'Driver';
}

/** How the driver is spoken to, or an empty text for one who hasn't said. */
export function spokenName(): string {
  const name = shownName();
  return name === 'Driver' ? '' : name;
}
