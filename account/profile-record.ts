import { sendWaiting } from '../browser/records/send-outbox.ts';
import { deviceStore } from '../browser/storage.ts';
import { type DriverProfile, PROFILE_KEY, SHARED_PROFILE_KEY } from '../lib/driver-profile.ts';

const LONGEST_WAIT_MS = 20_000;

/** Throws on a record that is no JSON. */
const parse = (key: string) => JSON.parse(deviceStore.readText(key) || 'null') as DriverProfile | null;

/** The driver's profile as this phone has it. A name in the record that the shell pages share counts as a sign-up. */
export function getProfile(): DriverProfile | null {
  try {
    const profile = parse(PROFILE_KEY);
    if (profile?.signedUp === true) return profile;
    const shared = parse(SHARED_PROFILE_KEY);
    const name = shared?.displayName || shared?.firstName;
    if (!shared || !name) return profile;
    const adopted = {
      firstName: name,
      lastName: '',
      displayName: name,
      email: shared.email || '',
      bio: shared.bio || '',
      signedUp: true,
      signedUpAt: Date.now(),
    };
    deviceStore.writeJson(PROFILE_KEY, adopted);
    return adopted;
  } catch {
    return null;
  }
}

export const isSignedUp = () => getProfile()?.signedUp === true;

/** Sends what the backend doesn't know of the profile yet, and waits for it only so long. */
export async function sendProfile(): Promise<void> {
  const enough = new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS));
  await Promise.race([sendWaiting('profile').catch(() => {}), enough]);
}

export function avatarFromProfile({ avatar, avatarUrl, profileAvatarUrl, avatarBase64 }: DriverProfile): string {
  return String(avatar || avatarUrl || profileAvatarUrl || avatarBase64 || '');
}
