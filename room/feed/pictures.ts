import { type Fields, firstText } from '../fields.ts';
import { webAddress } from '../web-address.ts';
import { modeLook } from './mode-looks.ts';

const AVATARS = ['authorAvatarUrl', 'avatar', 'avatarUrl', 'profileAvatar'];
const BANNERS = ['authorBannerUrl', 'bannerUrl', 'coverUrl', 'heroUrl', 'headerUrl', 'profileBannerUrl', 'profileHeaderUrl'];
const AVATAR_ROUTE = '/profiles/avatar/';
/** Names, in lower case, whose pictures under the avatar route are known to be there. */
const ON_AVATAR_ROUTE: string[] = [];

export const modeAvatarFallback = (mode: string): string => `/assets/${modeLook('picture', mode)}-header.webp`;

function isBadAvatarSrc(address: string): boolean {
  return !address || /default-avatar-neutral|placeholder/.test(address) || ['null', 'undefined'].includes(address);
}

function shouldKeepProfileAvatarRoute(post: Fields): boolean {
  return ON_AVATAR_ROUTE.includes(firstText(post, ['authorDisplayName', 'user', 'displayName', 'username']).toLowerCase());
}

/** The author's picture, else their banner, else the picture of the post's mode. */
export function resolveFeedAvatar(post: Fields, mode: string): string {
  const avatar = webAddress(firstText(post, AVATARS));
  if (!isBadAvatarSrc(avatar) && (!avatar.startsWith(AVATAR_ROUTE) || shouldKeepProfileAvatarRoute(post))) return avatar;
  const banner = webAddress(firstText(post, BANNERS));
  return isBadAvatarSrc(banner) ? modeAvatarFallback(mode) : banner;
}

/** The same for a comment. */
export function resolveAvatar(comment: Fields, mode: string): string {
  const own = firstText(comment, ['avatar', 'avatarUrl', 'authorAvatarUrl']) || firstText(comment, ['banner', 'cover', 'hero', 'headerImage']);
  return webAddress(own) || modeAvatarFallback(mode);
}
