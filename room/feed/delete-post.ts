import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { ANSWERS_WITHIN_MS } from '../patience.ts';
import { getFeedAuthHeaders, leadToSignIn } from '../session.ts';
import { firstText, recordOf } from '../fields.ts';
import { forgetPost } from './state.ts';
import { isNotice } from './suspension.ts';

export const MISSING_ID = 'Missing post id.';
const GONE = 404;

/** Asks, deletes a post at the platform and takes it off the page. */
export async function krDeletePostById(id: string): Promise<void> {
  const postId = id.trim();
  if (!postId) return alert(MISSING_ID);
  const underWay = (window.__krDeletingPostIds ??= {});
  if (Object.hasOwn(underWay, postId)) return;
  underWay[postId] = true;
  const refusal = confirm('Delete this post?') ? await requestDeletion(postId) : '';
  if (refusal === null) {
    removeFromPage(postId);
    forgetPost(postId);
    return alert('Post deleted.');
  }
  delete underWay[postId];
  if (refusal) alert(refusal);
}

/** Why the post is still there, or null when it isn't. */
async function requestDeletion(postId: string): Promise<string | null> {
  try {
    const request = { method: 'DELETE', headers: getFeedAuthHeaders(), timeoutMs: ANSWERS_WITHIN_MS };
    const response = await fetchInTime(`/posts/${encodeURIComponent(postId)}`, request);
    if (response.ok || response.status === GONE) return null;
    const reply = recordOf(await response.json().catch(() => null));
    // The page has given way to the countdown or to the sign-in.
    if (isNotice(reply) || leadToSignIn(response.status)) return '';
    return `Delete failed: ${response.status} ${firstText(reply, ['error', 'detail'])}`;
  } catch {
    return 'Delete error.';
  }
}

function removeFromPage(postId: string): void {
  for (const element of document.querySelectorAll<HTMLElement>('[data-post-id], [data-clip-id]')) {
    const { postId: post, clipId } = element.dataset;
    if (post !== postId && clipId !== postId) continue;
    // Room that its block still keeps for it would stay as a hole.
    element.closest<HTMLElement>('.feed-block')?.style.removeProperty('min-height');
    (element.closest('article, .postcard, .clipCard') ?? element).remove();
  }
}
