/*
 * Reads from the phone's storage who is posting. The composer page turns away whoever hasn't
 * signed up, keeps its local copy of a post under the shown author and sends the request under the
 * other. Each is looked up in its own way, so the two can differ.
 */
import { byId } from '../../browser/dom.ts';
import { getDeviceId } from '../../browser/records/device-id.ts';
import { shownName } from '../../browser/records/driver-name.ts';
import { deviceStore } from '../../browser/storage.ts';
import { type DriverProfile, PHOTO_KEY, PROFILE_KEY, SHARED_PROFILE_KEY } from '../../lib/driver-profile.ts';
import type { Author } from './ride-post.ts';

/** Where phones may keep the name and picture under which a driver posts; the first that holds something counts. */
const NAME_KEYS = [
  'kt_display_name',
  'korvel_tambo_display_name',
  'korvelTamboDisplayName',
  'displayName',
  'profileDisplayName',
  'kt_profile_display_name',
  'kt_username',
  'username',
];
/**
 * Order decides: a picture under an earlier key wins over the one at PHOTO_KEY, which the page
 * shows.
 */
const AVATAR_KEYS = [
  'kt_avatar_base64',
  'kt_avatar_url',
  'korvel_tambo_avatar',
  'korvelTamboAvatar',
  'avatarBase64',
  'avatarUrl',
  'profileImageUrl',
  'profileAvatar',
  PHOTO_KEY,
  'kt_profile_image',
];
/**
 * Blank text counts as missing: with '  ' under the first key and 'Ana' under the second, this
 * gives 'Ana'.
 */
const firstText = (keys: string[]) => keys.map((key) => deviceStore.readText(key)?.trim()).find(Boolean) ?? '';

/**
 * One profile of the two is enough, but only a real true counts.
 */
export const isSignedUp = (): boolean =>
  [SHARED_PROFILE_KEY, PROFILE_KEY].some((key) => deviceStore.readJson<DriverProfile>(key)?.signedUp === true);

/** The driver as the page shows them, and as the backend is told. */
export const shownAuthor = (): Author => ({
  deviceId: getDeviceId(),
  displayName: shownName(),
  avatar: deviceStore.readText(PHOTO_KEY) ?? '',
});
export const sentAuthor = (): Author => ({
  deviceId: getDeviceId(),
  displayName: firstText(NAME_KEYS) || 'Driver',
  avatar: firstText(AVATAR_KEYS),
});

export function showAuthor(): void {
  const { displayName, avatar } = shownAuthor();
  byId('cpAuthorName')!.textContent = displayName;
  // Without a picture, what the page already holds there stays.
  if (avatar) byId('cpAvatar')!.replaceChildren(Object.assign(new Image(), { src: avatar, alt: '' }));
}
