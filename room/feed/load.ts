import { html } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { inWords } from '../../browser/requests.ts';
import { elementOf } from '../element.ts';
import { ANSWERS_WITHIN_MS } from '../patience.ts';
import { getFeedAuthHeaders } from '../session.ts';
import { recordOf } from '../fields.ts';
import { state, takePosts } from './state.ts';

const MOST_POSTS = 100;
let newest = 0;
let failure = '';

/** Why there are no posts, when it is because the last load failed. */
export const lastFailure = (): string => failure;

/**
 * Asks for the posts of the chosen mode. False when the viewer has chosen another one meanwhile; rejects when it fails,
 * unless the posts that are there are to stay then.
 */
export async function loadFeed(isRefresh = false): Promise<boolean> {
  const load = ++newest;
  const isOutdated = () => load !== newest;
  try {
    const address = `/feed?mode=${encodeURIComponent(state.mode)}&limit=${MOST_POSTS}`;
    const response = await fetchInTime(address, { headers: getFeedAuthHeaders(), cache: 'no-store', timeoutMs: ANSWERS_WITHIN_MS });
    if (!response.ok) throw new Error(`feed_http_${response.status}`);
    const { posts } = recordOf(await response.json());
    if (isOutdated()) return false;
    takePosts(Array.isArray(posts) ? posts : []);
    failure = '';
    return true;
  } catch (error) {
    if (isOutdated() || isRefresh) return false;
    takePosts([]);
    console.error('loadFeed failed:', error);
    failure = `Feed failed: ${messageOf(inWords(error))}`;
    showInFeed('feed-empty', failure);
    throw error;
  }
}

export const messageOf = (error: unknown): string => (error instanceof Error && error.message) || 'unknown error';

/** One line in place of the posts. */
export function showInFeed(className: string, text: string): void {
  byId('feedList')?.replaceChildren(elementOf(html`<div class=${className}>${text}</div>`));
}
