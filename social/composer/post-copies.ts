import { deviceStore } from '../../browser/storage.ts';
import type { LocalRidePost } from './ride-post.ts';

const POSTS_KEY = 'kt_feed_posts_v1';
const MOST_POSTS = 50;

const withoutData = (picture: string) => (picture.startsWith('data:') ? '' : picture);
export const withoutPictures = (post: LocalRidePost): LocalRidePost => ({
  ...post,
  mediaDataUrl: null,
  avatar: withoutData(String(post.avatar ?? '')),
});

/** Keeps a copy of a post, the newest first and without pictures: those of a few posts would fill a phone. */
export function keepCopy(post: LocalRidePost): void {
  const stored = deviceStore.readJson<unknown>(POSTS_KEY);
  const others = Array.isArray(stored) ? (stored as LocalRidePost[]).filter((copy) => copy && copy.id !== post.id) : [];
  const copies = [post, ...others].slice(0, MOST_POSTS);
  // No page reads them yet, so a full phone goes without.
  deviceStore.writeJson(POSTS_KEY, copies.map(withoutPictures));
}
