import { recordOf } from '../fields.ts';
import { type FeedPost, isKorvelClipEligible, normalizePost } from './post.ts';

/** Everything that the feed page shows. A post can stand in all three lists. */
export const state = {
  mode: 'all',
  searchQuery: '',
  posts: [] as FeedPost[],
  pins: [] as FeedPost[],
  clips: [] as FeedPost[],
};

/** Takes the posts of a reply that belong into the public feed. */
export function takePosts(replies: unknown[]): void {
  const posts = replies
    .map(recordOf)
    .filter(({ status, visibilityScope, isAd }) => status === 'public' && visibilityScope === 'public_feed' && !isAd)
    .map(normalizePost)
    .filter(({ copy, media }) => copy !== '' || media.length > 0);
  Object.assign(state, { posts, pins: posts.filter(isPinRunning), clips: posts.filter(isKorvelClipEligible) });
}

function isPinRunning({ isPinned, pinStatus, pinExpiresAt }: FeedPost): boolean {
  return isPinned && ['', 'active'].includes(pinStatus) && !(Date.parse(String(pinExpiresAt)) <= Date.now());
}

export function forgetPost(postId: string): void {
  for (const list of ['posts', 'pins', 'clips'] as const) state[list] = state[list].filter(({ id }) => id !== postId);
}

const searchableText = ({ user, username, handle, headline, copy, mode, modeLabel, submode }: FeedPost) =>
  [user, username, handle, headline, copy, mode, modeLabel, submode].filter(Boolean).join(' ').toLowerCase();

const matchesSearch = (post: FeedPost) => searchableText(post).includes(state.searchQuery.trim().toLowerCase());
const isOfMode = ({ mode }: FeedPost) => state.mode === 'all' || mode === state.mode;
/** The rails mix modes, except at work. */
const isOfRail = (post: FeedPost) => state.mode !== 'work' || isOfMode(post);

export const filteredPosts = (): FeedPost[] => state.posts.filter(isOfMode).filter(matchesSearch);
export const filteredPins = (): FeedPost[] => state.pins.filter(isOfRail).filter(matchesSearch);
export const filteredClips = (): FeedPost[] => state.clips.filter(isOfRail).filter(matchesSearch);
/** What the sections between the posts repeat; searching doesn't thin it out. */
export const paidPinsForCurrentMode = (): FeedPost[] => state.pins.filter(isOfMode);
