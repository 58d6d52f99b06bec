import { type DriverProfile, PHOTO_KEY, PROFILE_KEY, SHARED_PROFILE_KEY } from '../../lib/driver-profile.ts';
import { breakOffUploads } from '../media/uploads.ts';
import { askJson } from '../requests.ts';
import { deviceStore, writeMakingRoom } from '../storage.ts';
import { getDeviceId, renewDeviceId } from '../records/device-id.ts';
import { noteSignedIn } from './signed-out.ts';

/**
 * The identity that the phone has asked for with its sign-in, there until it knows the answer: that can get lost on the way,
 * and the phone be signed in all the same.
 */
const ASKED_KEY = 'kt_sign_in_asked';
const ANSWER_WITHIN_MS = 15_000;

/** This page has asked, and still waits: until then the backend can't tell how it ends. */
let isAsking = false;

/** With a code the phone gets another identity, which no copy of it has. */
export function identityToAskFor(hasCode: boolean): string {
  isAsking = true;
  if (hasCode) breakOffUploads();
  const id = hasCode ? `ktd-${crypto.randomUUID()}` : getDeviceId();
  deviceStore.writeText(ASKED_KEY, id);
  return id;
}
export function noteAnswer(): void {
  isAsking = false;
  deviceStore.remove(ASKED_KEY);
}
export const noteNoAnswer = () => void (isAsking = false);
export const isAnswerMissing = () => deviceStore.readText(ASKED_KEY) !== null;

/** Learns how a sign-in has ended whose answer got lost. Until then nobody here can tell whose the phone is. */
export async function learnAnswer(): Promise<void> {
  const id = deviceStore.readText(ASKED_KEY);
  if (!id || isAsking) return;
  try {
    const address = `/api/korvel-tambo/driver-profile?deviceId=${encodeURIComponent(id)}`;
    const { ok, profile } = await askJson<{ ok?: boolean; profile?: DriverProfile }>(address, { timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true });
    // The driver may have tried again meanwhile.
    if (!ok || deviceStore.readText(ASKED_KEY) !== id) return;
    if (profile?.signedIn) {
      if (!renewDeviceId(id)) return;
      keepProfile(profile);
    }
    noteAnswer();
  } catch (error) {
    console.warn('[KT] Sign-in still without an answer:', error);
  }
}

/** Throws when the phone has no room for the profile. */
export function keepProfile(profile: DriverProfile): void {
  const { deviceId, id, userId } = profile;
  const whole = { ...profile, signedUp: true, signedUpAt: profile.signedUpAt || Date.now() };
  const shared = { ...whole, id: deviceId || id || '', userId: deviceId || userId || id || '' };
  if (!writeMakingRoom(PROFILE_KEY, whole) || !writeMakingRoom(SHARED_PROFILE_KEY, shared)) throw new Error('storage full');
  const picture = profile['avatar'] || profile.avatarUrl || profile.avatarBase64;
  if (picture) deviceStore.writeText(PHOTO_KEY, String(picture));
  noteSignedIn();
}
