/*
 * Asks for the posts, then for the hazards, and brings each reply down to a list of objects or
 * null. Null means not loaded, an empty list means there was nothing, and the feed page words its
 * messages by that difference.
 */
import { askFeed, type Reply } from './driver.ts';
import type { FeedLists } from './feed-entries.ts';
import type { FeedRecord } from './record.ts';

declare global {
  interface Window {
    /** Fills empty lists with samples. */
    KT_DEMO_MODE?: boolean;
  }
}

/** Both lists, the hazards after the posts; one that could not be loaded is null. */
export async function fetchLists(): Promise<{ [Name in keyof FeedLists]: FeedRecord[] | null }> {
  // A failure ends as null inside fetchList, so the hazards are still asked for when the posts
  // fail.
  const posts = await fetchList('ride-posts-feed?limit=200', 'posts');
  const hazards = await fetchList('hazards/feed?limit=200', 'results');
  if (window.KT_DEMO_MODE !== true) return { posts, hazards };
  const { samples } = await import('./samples.ts');
  const { posts: samplePosts, hazards: sampleHazards } = samples();
  // Null and an empty list both give way to samples here.
  return { posts: posts?.length ? posts : samplePosts, hazards: hazards?.length ? hazards : sampleHazards };
}

async function fetchList<Name extends string>(path: string, name: Name): Promise<FeedRecord[] | null> {
  const reply = await askFeed<Reply & { [key in Name]?: unknown }>(path).catch((error: unknown) => {
    console.warn('[KT Feed] list not loaded:', path, error);
    return null;
  });
  const list = reply?.ok ? reply[name] : null;
  // Entries that are no objects are dropped, because later code reads fields straight off them.
  return Array.isArray(list) ? list.filter((record) => record && typeof record === 'object') : null;
}
