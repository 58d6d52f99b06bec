/*
 * Waits for the page to load, then fetches the user, posts, nearby creators and threads one after
 * another and puts them into window.state in place of the demo's. The normalize functions bring
 * each reply into the shape the screens draw, with pick and listOf supplying fallbacks for what is
 * missing. State and renderers are reached through window, so the demo must be installed before
 * this runs.
 */
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { recordOf } from '../fields.ts';
import { findAnywhere } from '../session.ts';
import type { RadarProfile, RoomPost, RoomProfile, RoomThread } from './state.ts';

/** Turns the demo into a view of the platform: asks it for everything once, and hands its answers to the page. */
const SETTLE_MS = 250;
const NOBODY = 'Korvel User';

/**
 * The first array wins even if it is empty; with none at all the answer is an empty list.
 */
const listOf = (...values: unknown[]): unknown[] => (values.find(Array.isArray) as unknown[] | undefined) ?? [];

/** The first value that holds something, of the kind of what is taken otherwise. */
function pick<T extends string | number>(otherwise: T, ...values: unknown[]): T {
  // Passes over empty values as well as those of another type: pick(0, "5", 7) gives 7, and
  // pick("social", "", null) gives "social".
  return (values.find((value) => value && typeof value === typeof otherwise) as T | undefined) ?? otherwise;
}

// A failed request ends the loading without a message. Parts already replaced stay replaced, the
// others keep their demo content, and the renderers are not called.
window.addEventListener('load', () => void setTimeout(() => void loadLiveData().catch(() => {}), SETTLE_MS));

async function krFetch(path: string, options: RequestInit = {}): Promise<unknown> {
  const userId = findAnywhere('requestUser');
  // Without a user id the header is left out. Headers from the options come last and win; they
  // must be a plain object, as a Headers instance would spread to nothing.
  const headers = { Accept: 'application/json', ...(userId && { 'X-User-Id': userId }), ...(options.headers as Record<string, string>) };
  const body = await (await fetchInTime(path, { ...options, headers })).text();
  try {
    // The HTTP status is not looked at. An error reply comes back as a value like any other, and a
    // caller that finds no list in it takes an empty one.
    return JSON.parse(body);
  } catch {
    return { ok: false, error: 'non_json_response', text: body.slice(0, 160) };
  }
}

async function loadLiveData(): Promise<void> {
  const { state } = window;
  // Without the demo's state on window there is nothing to fill, so no request is made.
  if (!state) return;
  const who = recordOf(await krFetch('/api/whoami'));
  const _id = findAnywhere('requestUser');
  const displayName = pick(NOBODY, who.displayName);
  state.user = { _id, displayName, username: pick('', who.username), walletPublicKey: '', walletVerified: false };
  state.profile = liveProfile(_id, displayName);

  const posts = await krFetch('/api/posts');
  // The posts may be the reply itself or sit under results or posts; they are looked for in that
  // order.
  state.posts = listOf(posts, recordOf(posts).results, recordOf(posts).posts).map(normalizePost);
  state.radarProfiles = listOf(recordOf(await krFetch('/api/radar/discover')).results).map(normalizeRadar);
  state.threads = listOf(recordOf(await krFetch('/api/threads')).results).map(normalizeThread);

  // Drawn after the last reply, so these calls see all the new parts together. A function that the
  // page doesn't have is skipped.
  window.updateUIForUser?.();
  window.renderFeed?.();
  window.renderRadar?.();
  window.renderThreads?.();
  window.renderProfile?.();
}

/**
 * Only the id and name are live; the rest is fixed, as no profile is fetched. The prices equal the
 * demo's.
 */
const liveProfile = (userId: string, displayName: string): RoomProfile => ({
  _id: 'live-profile',
  userId,
  mode: 'social',
  displayName,
  bio: 'Live Korvel Room profile.',
  avatarUrl: '',
  coverUrl: '',
  radarEnabled: true,
  radarRadiusMiles: 75,
  badges: ['Live'],
  amaPricingModel: 'ZANTO_ONLY',
  amaTextPriceZantoAtomic: '100',
  amaAudioPriceZantoAtomic: '300',
  amaVideoPriceZantoAtomic: '500',
});

function normalizePost(value: unknown): RoomPost {
  const post = recordOf(value);
  // Used for both name fields, so the initials and the name on a card come from the same text.
  const name = pick(NOBODY, post.authorDisplayName, post.displayName);
  // Where several fields are named, the first filled one wins, such as body before text before
  // title. A post without a date gets the time of loading.
  return {
    _id: pick('', post._id),
    userId: pick('', post.authorUserId, post.userId),
    profileId: pick('', post.profileId),
    mode: pick('social', post.mode),
    displayName: name,
    authorDisplayName: name,
    avatarUrl: pick('', post.authorAvatarUrl, post.avatarUrl),
    text: pick('', post.body, post.text, post.title),
    createdAt: pick(new Date().toISOString(), post.createdAt),
    likes: pick(0, post.likeCount, post.likes, post.positiveMirzoCount),
    comments: pick(0, post.commentCount),
    winks: pick(0, post.positiveMirzoCount, post.winks),
    media: listOf(post.media),
  };
}

function normalizeRadar(value: unknown): RadarProfile {
  const found = recordOf(value);
  // Multiplying by 10 before rounding keeps one decimal: 5000 metres are about 3.107 miles and
  // become 3.1. A missing distance becomes 0, and a missing bio falls back to the mode.
  return {
    userId: pick('', found.userId),
    displayName: pick(NOBODY, found.displayName),
    bio: pick('Nearby on radar', found.bio, found.mode),
    distance: Math.round((pick(0, found.distanceMeters) / METRES_PER_MILE) * 10) / 10,
    media: listOf(found.media).map(recordOf),
    mode: pick('social', found.mode),
  };
}

function normalizeThread(value: unknown): RoomThread {
  const thread = recordOf(value);
  const other = recordOf(thread.otherUser);
  // The time of the last message goes before the thread's own dates, and the time of loading
  // stands in when there is none.
  return {
    _id: pick('', thread._id),
    otherUserId: pick('', other.userId),
    name: pick(NOBODY, other.displayName),
    preview: pick('Open thread', thread.lastMessageText),
    updatedAt: pick(new Date().toISOString(), thread.lastMessageAt, thread.updatedAt, thread.createdAt),
    unread: pick(0, thread.unreadCount),
  };
}
