import { type DriverProfile, PROFILE_KEY } from '../../lib/driver-profile.ts';
import { deviceStore } from '../storage.ts';

/** There while the backend may lack what the driver has changed in their profile, when its older copy must not undo it. */
const UNSENT_KEY = 'kt_profile_unsent';

export const markProfileUnsent = () => deviceStore.writeText(UNSENT_KEY, String(Date.now()));
export const isProfileUnsent = () => deviceStore.readText(UNSENT_KEY) !== null;

/** Sends the phone's profile again if that is needed. False when it didn't get through. */
export async function sendUnsentProfile(save: (profile: DriverProfile) => Promise<unknown>): Promise<boolean> {
  const mark = deviceStore.readText(UNSENT_KEY);
  if (!mark) return true;
  const profile = deviceStore.readJson<DriverProfile>(PROFILE_KEY);
  if (profile && !(await save(profile))) return false;
  if (deviceStore.readText(UNSENT_KEY) === mark) deviceStore.remove(UNSENT_KEY);
  return true;
}
