import { freshAddress } from '../browser/page/addresses.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore, tabStore } from '../browser/storage.ts';

/**
 * Where the platform's pages have left who is signed in. Each look-up tries its own keys in their order: a page must
 * not know more of its visitor, or less, than it always has.
 */
const KEYS = {
  requestToken: ['kr_jwt', 'kr_token', 'token', 'jwt', 'authToken', 'accessToken', 'kr_access_token', 'auth.token'],
  requestUser: ['kr_user_id', 'userId', 'currentUserId', 'krUserId', 'x-user-id', 'auth_user_id', 'viewerUserId'],
  viewer: ['kr_userId', 'kr_user_id', 'userId', 'currentUserId', 'krUserId', 'x-user-id', 'auth_user_id', 'viewerUserId'],
  noticeToken: ['kr_jwt', 'kr_token', 'token'],
  noticeUser: ['kr_userId', 'kr_user_id', 'krUserId'],
  channelToken: ['token', 'jwt', 'accessToken', 'korvel_token'],
  vaultUser: ['kr_userId', 'kr_user_id', 'korvel_userId', 'userId', 'currentUserId', 'viewerUserId'],
  vaultToken: ['token', 'kr_token', 'authToken'],
  name: ['kr_display_name', 'displayName', 'username', 'kr_username'],
  picture: ['kr_avatar', 'avatarUrl', 'avatar'],
  profile: ['kr_profile_id', 'profileId', 'activeProfileId'],
};

/** The part of the platform that was looked at last. */
export const MODE_KEY = 'kr_mode';

/** What else goes when somebody signs out. */
const MORE_OF_A_SESSION = ['kr_hdr_userId', 'kr_userRole', 'krUserRole', 'userRole', 'kr_profileId', 'krProfileId', MODE_KEY, 'krMode', 'mode'];

type Search = keyof typeof KEYS;

/** Every value on the device under the keys of a search. */
export const keptValues = (search: Search): string[] => KEYS[search].map((key) => deviceStore.readText(key)?.trim() ?? '');

/** The first value on the device. */
export const findOnDevice = (search: Search): string =>
  KEYS[search].map((key) => deviceStore.readText(key)).find(Boolean)?.trim() ?? '';

/** The first value on the device or in the tab, key by key. */
export const findAnywhere = (search: Search): string =>
  KEYS[search].map((key) => (deviceStore.readText(key) || tabStore.readText(key) || '').trim()).find(Boolean) ?? '';

export const bearer = (token: string): Record<string, string> => (token ? { Authorization: `Bearer ${token}` } : {});

/** The headers of the feed's calls. */
export function getFeedAuthHeaders(): Record<string, string> {
  const userId = findAnywhere('requestUser');
  return {
    'Content-Type': 'application/json',
    ...bearer(findAnywhere('requestToken')),
    ...(userId && { 'X-User-Id': userId }),
  };
}

/** Who looks at the page, or an empty text, which is nobody's id. */
export const currentViewerUserId = (): string => findAnywhere('viewer');

/** What the notification calls say of who asks; nothing when nobody is signed in. */
export function noticeHeaders(): Record<string, string> | null {
  const userId = findOnDevice('noticeUser');
  return userId ? { Accept: 'application/json', ...bearer(findOnDevice('noticeToken')), 'X-User-Id': userId } : null;
}

const SIGN_OUT_MS = 10_000;

/**
 * Ends the session at the platform, then forgets the person on this device. Answers false when the platform can't be
 * reached or is down: its session would outlive a device that has merely forgotten it.
 */
export async function signOut(): Promise<boolean> {
  let isAnswered = false;
  const onStatus = (status: number) => void (isAnswered = status < 500);
  await askJson('/auth/logout', { method: 'POST', headers: getFeedAuthHeaders(), timeoutMs: SIGN_OUT_MS, onStatus }).catch(() => {});
  if (isAnswered) forgetPerson();
  return isAnswered;
}

function forgetPerson(): void {
  for (const key of [...Object.values(KEYS).flat(), ...MORE_OF_A_SESSION]) {
    deviceStore.remove(key);
    tabStore.remove(key);
  }
}

const NOT_SIGNED_IN = 401;

/**
 * Leads to the sign-in whose session the platform has ended, which this device hears of by an answer's status. Answers
 * whether it does; visitors stay.
 */
export function leadToSignIn(status: number): boolean {
  if (status !== NOT_SIGNED_IN || !currentViewerUserId()) return false;
  forgetPerson();
  location.href = freshAddress('/login');
  return true;
}

/** Back may bring a page as somebody else left it. */
export function showNobodyElses(): void {
  const viewer = currentViewerUserId();
  window.addEventListener('pageshow', ({ persisted }) => persisted && currentViewerUserId() !== viewer && location.reload());
}

export const NOT_SIGNED_OUT = "Couldn't sign you out: the platform isn't answering. Try again.";
