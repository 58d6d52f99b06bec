import { whenReady } from '../browser/page/ready.ts';
import { getDeviceId } from '../browser/records/device-id.ts';
import { isSignedIn } from '../browser/records/driver-name.ts';
import { withChanges } from '../browser/records/profile-changes.ts';
import { sendWaiting } from '../browser/records/send-outbox.ts';
import { noteSession } from '../browser/sign-in/signed-out.ts';
import { isAnswerMissing, learnAnswer } from '../browser/sign-in/signing-in.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore } from '../browser/storage.ts';
import { type DriverProfile, fullProfile, PROFILE_KEY, profileFromShared, sharedProfileFields } from '../lib/driver-profile.ts';
import { SHELL_RECORDS } from '../lib/shell-records.ts';

const SHARED_KEY = SHELL_RECORDS.profile.key;
const PATH = '/api/korvel-tambo/driver-profile';

interface ProfileReply {
  ok?: boolean;
  found?: boolean;
  profile?: DriverProfile;
  error?: string;
}

/** Whoever knows the identity can act as the driver, so the console shows only its end. */
const masked = (id: string) => `…${id.slice(-4)}`;

const messageOf = (error: unknown) => (error instanceof Error ? error.message : error);

/** The saved profile as the backend keeps it, or null. */
async function saveToBackend(profile?: DriverProfile | null, eyeSettings?: unknown, navSettings?: unknown): Promise<DriverProfile | null> {
  const body = {
    deviceId: getDeviceId(),
    ...profile,
    ...(eyeSettings ? { eyeSettings } : {}),
    ...(navSettings ? { navSettings } : {}),
  };
  try {
    const reply = await askJson<ProfileReply>(PATH, { body });
    if (reply.ok) {
      console.log('[KTDevice] Profile saved to backend');
      return reply.profile ?? null;
    }
    console.warn('[KTDevice] Backend save failed:', reply.error);
  } catch (error) {
    console.warn('[KTDevice] Backend save error:', messageOf(error));
  }
  return null;
}

/** Brings the device's two profile records up to date. The settings records are the settings page's alone. */
async function loadFromBackend(): Promise<DriverProfile | null> {
  try {
    await learnAnswer();
    if (isAnswerMissing()) return null;
    await Promise.all([sendWaiting('profile'), sendWaiting('name')]);
    const askedAt = Date.now();
    const [id, wasSignedIn] = [getDeviceId(), isSignedIn()];
    const { ok, found, profile: told } = await askJson<ProfileReply>(`${PATH}?deviceId=${encodeURIComponent(id)}`);
    const profile = told && withChanges(told, askedAt);
    // An account always has a profile.
    const isIn = found === false ? false : profile?.signedIn;
    // Somebody may have signed in meanwhile, and the phone be another driver's by now.
    if (!ok || id !== getDeviceId() || (isIn === false && !wasSignedIn && isSignedIn())) return null;
    noteSession(isIn);
    if (!found || !profile) return null;
    // The shared record keeps what only this device knows, such as the driver's phone number.
    const shared = deviceStore.readJson<object>(SHARED_KEY);
    const known = deviceStore.readJson<DriverProfile>(PROFILE_KEY);
    // Until the driver signs in again, the profile page says that a new password has signed the phone out.
    const isSignedOut = profile.signedIn === false && known?.wasSignedIn;
    const whole = isSignedOut ? { ...fullProfile({ ...known, ...profile, signedUp: true }), wasSignedIn: true } : fullProfile(profile);
    if (deviceStore.writeJson(PROFILE_KEY, whole)) {
      deviceStore.writeJson(SHARED_KEY, { ...shared, ...sharedProfileFields(profile) });
    }
    console.log('[KTDevice] Profile loaded from backend for', profile.displayName || masked(id));
    return profile;
  } catch (error) {
    console.warn('[KTDevice] Backend load error:', messageOf(error));
    return null;
  }
}

/**
 * Links this device to the profile kept for an address, and answers that profile. Asked without a code, the backend
 * sends one to the address and nothing else happens; the code then proves that the driver reads mail there.
 */
async function recoverByEmail(email: string, code = ''): Promise<DriverProfile | null> {
  try {
    const { ok, found, profile } = await askJson<ProfileReply>(`${PATH}/by-email?email=${encodeURIComponent(email)}`, {
      headers: code ? { 'X-Email-Code': code } : {},
    });
    if (!ok || !found || !profile) return null;
    const linked = await KTDevice.saveToBackend({ ...profile, deviceId: getDeviceId() });
    return linked && profile;
  } catch (error) {
    console.warn('[KTDevice] Recovery error:', messageOf(error));
    return null;
  }
}

export const KTDevice = { getDeviceId, saveToBackend, loadFromBackend, recoverByEmail };

declare global {
  interface Window {
    KTDevice?: typeof KTDevice;
  }
}

function adoptSharedProfile(): void {
  const shared = deviceStore.readJson<Parameters<typeof profileFromShared>[0]>(SHARED_KEY);
  if (!shared || deviceStore.readText(PROFILE_KEY)) return;
  if (deviceStore.writeJson(PROFILE_KEY, profileFromShared(shared))) {
    console.log('[KTDevice] Migrated kt_user_profile_v1 -> kt_user_profile');
  }
}

/** Gives the device its identity and keeps the driver's profile in step with the backend. */
export function installDevice(): void {
  adoptSharedProfile();
  window.KTDevice = KTDevice;
  whenReady(() => void window.KTDevice?.loadFromBackend());
  console.log('[KTDevice] kt-device loaded, deviceId:', masked(getDeviceId()));
}
