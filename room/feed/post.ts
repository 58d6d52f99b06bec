/*
 * Turns a post in whatever shape it arrives into the one FeedPost shape that the cards, rails and
 * reactions read, and builds the addresses that lead away from it. normalizePost tries several
 * field names for most values, since the same thing may come under different ones. It also settles
 * which media and text belong together before the card is drawn. The link helpers take the
 * finished FeedPost and rely on its ids being empty strings when unknown.
 */
import { plainAddress } from '../../browser/page/addresses.ts';
import { ageLabel } from '../../lib/ages.ts';
import { countOf, type Fields, firstText, recordOf } from '../fields.ts';
import { currentViewerUserId } from '../session.ts';
import { extractLegacyLinkedMedia, type FeedMediaItem, isClip, normalizeMediaItem } from './media.ts';
import { resolveFeedAvatar } from './pictures.ts';
import { getUnifiedCommentCount } from './speak-pieces.ts';

/**
 * The object is not frozen after normalizing: applyFeedReactionCounts writes new counts into it,
 * so that a later drawing of the card shows them.
 */
export interface FeedPost {
  id: string;
  profileId: string;
  userId: string;
  mode: string;
  modeLabel: string;
  submode: string;
  username: string;
  handle: string;
  user: string;
  avatar: string;
  headline: string;
  copy: string;
  media: FeedMediaItem[];
  time: string;
  /** The viewer may edit, pin and delete it. */
  canManage: boolean;
  /**
   * null means that no count was found, which is kept apart from a real 0. Only commentCount
   * replaces it with 0.
   */
  likeCount: number | null;
  downCount: number | null;
  commentCount: number;
  shareCount: number | null;
  isPinned: boolean;
  pinStatus: string;
  pinTier: string;
  /**
   * Hours as a number; a missing or unreadable value becomes 0.
   */
  pinDurationHours: number;
  pinStartedAt: unknown;
  pinExpiresAt: unknown;
  pinPaymentMethod: string;
  isAd: boolean;
}

/**
 * Spellings that are folded into the friends mode. They are compared after lower-casing, so
 * "Friends/Family" becomes "friends" as well.
 */
const ALSO_FRIENDS = ['friends_family', 'friends/family', 'family_friends'];

/** A post as the page shows it, from whatever the platform has sent. */
export function normalizePost(reply: unknown): FeedPost {
  const post = recordOf(reply);
  const text = (...names: string[]) => firstText(post, names);
  const id = text('id', '_id');
  const userId = text('authorUserId', 'userId');
  const sentMode = text('mode').toLowerCase() || 'social';
  const mode = ALSO_FRIENDS.includes(sentMode) ? 'friends' : sentMode;
  const title = text('title', 'headline');
  const body = text('body', 'copy', 'text');
  const linked = extractLegacyLinkedMedia(body);
  const own = (Array.isArray(post.media) ? post.media : []).map(normalizeMediaItem).filter((item) => item !== null);
  // Media and text are chosen as a pair. A post with media of its own keeps its body untouched,
  // links included; otherwise the linked items become the media and their links leave the text.
  // Mixing the two would show a link beside its player, or drop a link that nothing plays.
  const media = own.length > 0 ? own : linked.media;
  const copy = own.length > 0 ? body : linked.text;
  // The id is tested for being empty further down, because a viewer without an id would otherwise
  // match a post without an author id and be offered its menu.
  const viewerId = currentViewerUserId();
  // A title without a body or media moves into copy and leaves headline empty, so it is not shown
  // twice. If the body was just a song link, copy ends up empty, the player is in media, and the
  // title stays the headline, because that choice looks at the body as it was sent.
  return {
    id,
    profileId: text('profileId', 'authorProfileId'),
    userId,
    mode,
    modeLabel: mode,
    submode: text('submode').toLowerCase(),
    username: text('username', 'authorUsername', 'handle', 'authorHandle'),
    handle: text('handle', 'authorHandle', 'username', 'authorUsername'),
    user: text('authorDisplayName', 'user', 'displayName') || 'User',
    avatar: resolveFeedAvatar(post, mode),
    headline: body ? title : '',
    copy: copy || (media.length > 0 ? '' : title),
    media,
    time: ageLabel('post', text('createdAt', 'updatedAt')) || text('time'),
    canManage: post.canManage === true || (viewerId !== '' && viewerId === userId),
    likeCount: countOf(post.positiveMirzoCount),
    downCount: countOf(post.negativeMirzoCount),
    commentCount: getUnifiedCommentCount(id, countOf(post.commentCount) ?? 0),
    shareCount: countOf(post.shareCount),
    isPinned: Boolean(post.isPinned),
    pinStatus: text('pinStatus'),
    pinTier: text('pinTier'),
    pinDurationHours: Number(post.pinDurationHours) || 0,
    pinStartedAt: post.pinStartedAt ?? null,
    pinExpiresAt: post.pinExpiresAt ?? null,
    pinPaymentMethod: text('pinPaymentMethod'),
    isAd: Boolean(post.isAd),
  };
}

/**
 * One video among the media is enough, whatever else the post carries.
 */
export const isKorvelClipEligible = ({ media }: FeedPost): boolean => isClip(media);

/** The platform's clip viewer, or an empty text for a post without an id. */
export const clipEntryHref = ({ id, mode }: FeedPost): string => (id ? plainAddress('/korvel-clips', { clip: id, mode: mode || 'social' }) : '');

/** The author's page, if anybody knows who that is. */
export function channelPreviewHref({ userId, profileId, mode }: FeedPost): string | undefined {
  if (!userId && !profileId) return undefined;
  // Spreading an empty string adds no key, so just the ids that are known reach the address.
  const who: Fields = { ...(userId && { userId }), ...(profileId && { profileId }) };
  // The current time makes the address differ from one call to the next.
  return plainAddress('/original-profile-preview-v2', { ...(who as Record<string, string>), mode: mode.toLowerCase() || 'social', t: Date.now() });
}
