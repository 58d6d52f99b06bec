/*
 * Sends a viewer's reaction to a post and brings the card into line with the counts that come
 * back. A click goes through react, which posts the reaction, writes the reply into both the card
 * and its FeedPost, and marks the button as pressed. When the reaction is already there, the
 * viewer is asked whether to take it back, and the same request goes out again with confirmRemove
 * set. Other refusals end in a message, unless the page has been given over to something else.
 */
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { inWords } from '../../browser/requests.ts';
import { ANSWERS_WITHIN_MS } from '../patience.ts';
import { getFeedAuthHeaders, leadToSignIn } from '../session.ts';
import { type Fields, recordOf } from '../fields.ts';
import type { FeedPost } from './post.ts';
import { isNotice } from './suspension.ts';

export const FACES = { like: '😉', down: '😮‍💨', share: '📤' };

/** What people are told when the platform refuses; anything else is shown as it comes. */
const REFUSALS = new Map([
  ['reaction_cooldown_active', 'You already reacted to this post in this mode within the last 24 hours.'],
  ['login_required', 'You need to be logged in to react to posts.'],
  ['', 'Could not update reaction right now.'],
]);

/**
 * Carries the whole reply along with the code, because react needs the counts in it, and the
 * status to tell whether a sign-in is due.
 */
class ReactionError extends Error {
  constructor(
    message: string,
    readonly data: Fields,
    readonly status: number,
  ) {
    super(message);
  }
}

async function sendCanonicalReaction(postId: string, value: string, mode: string, surface = 'feed', confirmRemove = false): Promise<Fields> {
  const response = await fetchInTime(`/posts/${encodeURIComponent(postId)}/react`, {
    method: 'POST',
    headers: getFeedAuthHeaders(),
    body: JSON.stringify({ value, mode: mode || 'social', surface, confirmRemove }),
    timeoutMs: ANSWERS_WITHIN_MS,
  });
  const reply = recordOf(await response.json().catch(() => null));
  // Success takes an explicit ok: true, whatever the HTTP status. A refusal without an error text
  // is named by its status, such as "react_http_502".
  if (reply.ok !== true) throw new ReactionError(String(reply.error || `react_http_${response.status}`), reply, response.status);
  return reply;
}

/** Writes a reply's counts into one card. Only who manages the post sees numbers. */
function applyFeedReactionCounts(article: HTMLElement, post: FeedPost, data: Fields): void {
  // The card may be drawn again.
  post.likeCount = Number(data.positiveMirzoCount) || 0;
  post.downCount = Number(data.negativeMirzoCount) || 0;
  const isManager = article.querySelector<HTMLElement>('[data-can-manage]')?.dataset.canManage === '1';
  // With 3 likes, whoever manages the post reads "😉 3" and everybody else just "😉".
  const show = (name: keyof typeof FACES, count: number) => {
    const button = article.querySelector(`[data-count="${name}"]`);
    if (button) button.textContent = isManager ? `${FACES[name]} ${count}` : FACES[name];
  };
  show('like', post.likeCount);
  show('down', post.downCount);
  // A reply without a share count leaves the shown one as it was, instead of turning it into 0.
  if (!isManager || data.shareCount === undefined) return;
  post.shareCount = Number(data.shareCount) || 0;
  show('share', post.shareCount);
}

export function wireFeedReactions(article: HTMLElement, post: FeedPost): void {
  if (!post.id) return;
  for (const button of article.querySelectorAll<HTMLButtonElement>('[data-feed-reaction]')) {
    // The mark sits on the button itself, so wiring the same card again does not send a reaction
    // twice per click.
    if (button.dataset.bound) continue;
    button.dataset.bound = '1';
    button.addEventListener('click', (event) => {
      event.preventDefault();
      event.stopPropagation();
      void react(article, post, button);
    });
  }
}

async function react(article: HTMLElement, post: FeedPost, button: HTMLButtonElement): Promise<void> {
  const value = button.dataset.feedReaction;
  if (!value) return;
  // Sends and then shows the outcome: false sets the reaction and presses the button, true removes
  // it and releases the button. If the request fails, neither the counts nor the button change.
  const send = async (confirmRemove: boolean) => {
    applyFeedReactionCounts(article, post, await sendCanonicalReaction(post.id, value, post.mode, 'feed', confirmRemove));
    button.ariaPressed = String(!confirmRemove);
  };
  // Stays disabled while the request and the question are open, so a second tap cannot start
  // another reaction.
  button.disabled = true;
  try {
    await send(false);
  } catch (error) {
    console.error('feed reaction failed', error);
    // The page has given way to the countdown or to the sign-in.
    if (error instanceof ReactionError && (isNotice(error.data) || leadToSignIn(error.status))) return;
    const { message } = inWords(error) as Error;
    if (message !== 'reaction_already_exists') return alert(REFUSALS.get(message) ?? message);
    // This refusal is read like a reply: its data refreshes the card before the question, so the
    // state is right even if the viewer answers no.
    applyFeedReactionCounts(article, post, (error as ReactionError).data);
    button.ariaPressed = 'true';
    const word = value === 'positive' ? 'like' : 'reaction';
    if (!confirm(`You already liked this post. Remove your ${word}?`)) return;
    // Needs its own catch, since the surrounding one does not cover errors thrown inside itself
    // and the caller ignores the promise.
    await send(true).catch((failure: unknown) => {
      console.error('feed reaction failed', failure);
      alert(`Your ${word} is still there. Try again.`);
    });
  } finally {
    // Also reached by the early returns above, so the button does not stay disabled.
    button.disabled = false;
  }
}
