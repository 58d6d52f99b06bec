import { type DriverProfile, PHOTO_KEY, PROFILE_KEY, SHARED_PROFILE_KEY } from '../../lib/driver-profile.ts';
import type { Change } from '../../lib/outbox.ts';
import { tellBackend } from '../driver-requests.ts';
import { deviceStore, writeMakingRoom } from '../storage.ts';
import { getDeviceId } from './device-id.ts';
import { changedSince, note, waitedEach, waitedSince } from './outbox.ts';

/** Wherever an earlier photo is named, it would be shown in place of a new one. */
const PHOTO_FIELDS = ['avatarBase64', 'avatar', 'avatarUrl'];

/** These are for the backend to say. */
const SESSION_FIELDS = ['signedIn', 'wasSignedIn'];

const profile = () => deviceStore.readJson<DriverProfile>(PROFILE_KEY);

/** Keeps what the driver says of themselves. Answers whether the phone has room for it. */
export function changeProfile(whole: DriverProfile): boolean {
  if (!writeMakingRoom(PROFILE_KEY, whole)) return false;
  note('profile', Object.keys(whole).filter((name) => !SESSION_FIELDS.includes(name)));
  return true;
}

/** The photo is the driver's on every phone. */
export function changePhoto(avatarBase64: string): void {
  for (const key of [PROFILE_KEY, SHARED_PROFILE_KEY]) {
    const known = deviceStore.readJson<DriverProfile>(key);
    if (known) deviceStore.writeJson(key, { ...known, avatarBase64, avatar: avatarBase64, avatarUrl: '' });
  }
  note('profile', PHOTO_FIELDS);
}

/** A profile as the backend tells it, with what the driver has changed here since it was asked. */
export function withChanges(told: DriverProfile, askedAt: number): DriverProfile {
  const known = profile();
  return { ...told, ...Object.fromEntries(changedSince('profile', askedAt).map((name) => [name, known?.[name]])) };
}

export async function sendProfile(changes: Change[]): Promise<void> {
  const deviceId = getDeviceId();
  // The one-page app has a photo also of drivers without a profile.
  const known = { avatarBase64: deviceStore.readText(PHOTO_KEY) ?? '', ...profile() };
  const isPhotoOnly = changes.every(({ of }) => PHOTO_FIELDS.includes(of));
  const photo = { deviceId, avatarBase64: known.avatarBase64, ...waitedSince(changes[0]!.at) };
  if (isPhotoOnly && (await tellBackend('driver-profile/avatar', { body: photo }))) return;
  const fields = Object.fromEntries(changes.map(({ of }) => [of, known[of as keyof typeof known]]));
  await tellBackend('driver-profile', { body: { deviceId, ...fields, ...waitedEach(changes) } });
}
