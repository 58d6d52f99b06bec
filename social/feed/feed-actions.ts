/*
 * Carries out what drivers tap in the feed. A single click listener reads the data attributes that
 * the cards carry and picks the action. Deleting, editing, voting and connecting go through
 * `attempt`, which tells the driver of a failure; the page's hooks run only after a success.
 * Sharing, comments and the way to a place take their own paths. `latestVotes` is the one state
 * kept between taps.
 */
import { pageAddress, plainAddress } from '../../browser/page/addresses.ts';
import { deviceStore } from '../../browser/storage.ts';
import { own } from '../../lib/own.ts';
import { hopTo } from '../../ui/page-hop.ts';
import { showToast } from '../../ui/toast.ts';
import { openCommentView } from './comment-view.ts';
import { askFeed, currentTamboDeviceId, type Reply } from './driver.ts';
import { silenceVideos, toggleSound } from './seen-videos.ts';

/** A post or hazard, as its action row names it. */
export interface Target {
  type: string;
  id: string;
}

/** What the page does about an action that has succeeded. */
export interface FeedHooks {
  reload(): void;
  showVotes(target: Target, votes: { like?: number; dislike?: number }): void;
  addComment(target: Target): void;
  showConnection(driverId: string, connection: unknown): void;
}

interface VoteReply extends Reply {
  counts?: { like?: number; dislike?: number };
}

const PENDING_DESTINATION_KEY = 'kt_pending_destination_v1';

/** The address's words for each kind of record; a link without them leads to a post. */
const LINKED_AS = { ride_post: 'post', hazard_report: 'hazard' };

/** Asks for something that the driver wants; when it isn't done, the driver is told why. */
async function attempt<T extends Reply>(action: string, ...asking: Parameters<typeof askFeed>): Promise<T | null> {
  // Stands only if nothing better turns up, for instance 'delete_failed' for a reply that is null
  // or gives no reason.
  let reason = `${action.toLowerCase()}_failed`;
  try {
    const reply = await askFeed<T>(...asking);
    if (reply?.ok === true) return reply;
    reason = reply?.detail || reply?.error || reason;
  } catch (error) {
    reason = (error as Error).message;
  }
  alert(`${action} failed: ${reason}`);
  return null;
}

const postPath = (id: string) => `ride-posts/${encodeURIComponent(id)}`;

async function deletePost(id: string, { reload }: FeedHooks): Promise<void> {
  // Each step guards the next: without an id the driver isn't asked, and without a yes nothing is
  // sent.
  if (id && confirm('Delete this post?') && (await attempt('Delete', postPath(id), { method: 'DELETE' }))) reload();
}

async function editPost(id: string, button: Element, { reload }: FeedHooks): Promise<void> {
  if (!id) return;
  // The old caption is read from the card on the page; a card without one starts the prompt empty.
  const before = button.closest('.post-card')?.querySelector('.post-info .desc')?.textContent ?? '';
  const caption = prompt('Edit post caption:', before);
  // Cancel gives null and sends nothing, while an emptied prompt gives '' and does clear the
  // caption.
  if (caption !== null && (await attempt('Edit', postPath(id), { method: 'PATCH', body: { caption } }))) reload();
}

const interaction = ({ type, id }: Target, action: string) => ({
  body: { targetType: type, targetId: id, actorDeviceId: currentTamboDeviceId(), action },
});

/** The latest vote of each record: the answer to an earlier one may come later. */
const latestVotes = new Map<string, symbol>();

async function vote(action: 'like' | 'dislike', target: Target, { showVotes }: FeedHooks): Promise<void> {
  const key = `${target.type}:${target.id}`;
  // Each symbol is unique, so two likes in a row differ as well. It has to be stored before the
  // wait, or a later vote couldn't outdate this one.
  const own = Symbol(action);
  latestVotes.set(key, own);
  const reply = await attempt<VoteReply>(action === 'like' ? 'Like' : 'Dislike', 'feed/interactions', interaction(target, action));
  // After a like and a quick dislike, the like's answer no longer holds the latest symbol. Its
  // counts are dropped, even when it comes last.
  if (reply?.counts && latestVotes.get(key) === own) showVotes(target, reply.counts);
}

async function share(target: Target): Promise<void> {
  const name = own(LINKED_AS, target.type) ?? 'post';
  const url = location.origin + plainAddress('road-feed', { [name]: target.id });
  // The sharing itself is done by then, so a failed log is ignored without bothering the driver.
  const log = () => void askFeed('feed/interactions', interaction(target, 'share')).catch(() => {});
  if (navigator.share) {
    // Closing the share sheet rejects too; it counts as not shared, and neither an alert nor a log
    // follows.
    const isShared = await navigator.share({ title: 'Korvel Tambo', url }).then(
      () => true,
      () => false,
    );
    if (isShared) log();
  } else if (navigator.clipboard) {
    try {
      await navigator.clipboard.writeText(url);
    } catch {
      return alert('Could not copy link.');
    }
    alert('Link copied.');
    log();
  } else alert('Sharing not supported on this device.');
}

/** The map page takes the place over and asks for the way. */
function takeThere({ goLat = '', goLng = '', goName }: DOMStringMap): void {
  const name = goName || 'Destination';
  // Written before the hop, while this page is still there. The address carries the same place,
  // with the coordinates as text.
  deviceStore.writeJson(PENDING_DESTINATION_KEY, { name, lat: Number(goLat), lng: Number(goLng), source: 'feed', createdAt: Date.now() });
  void hopTo(pageAddress('/kt', { destLat: goLat, destLng: goLng, destName: name }));
}

async function connect(button: HTMLButtonElement, { showConnection }: FeedHooks): Promise<void> {
  const targetId = button.dataset['connectId']!;
  // Keeps a second tap from sending a second request. The button surely comes back, because
  // `attempt` answers null on failure and doesn't reject.
  button.disabled = true;
  const reply = await attempt<Reply & { connection?: unknown }>('Connect', 'connections', { body: { targetId } });
  button.disabled = false;
  if (!reply) return;
  // A reply that names no connection counts as a request that is waiting, 'asked'.
  showConnection(targetId, reply.connection ?? 'asked');
  showToast(reply.connection === 'connected' ? 'Connected! You can send each other messages.' : 'Connect request sent.');
}

/** One listener for all cards: the marks on what was tapped say what to do. */
export function installFeedActions(feed: HTMLElement, hooks: FeedHooks): void {
  feed.addEventListener('click', ({ target }) => {
    const tapped = target as Element;
    // Looks upwards from the tapped element, so a tap on the count inside a button finds the
    // button's mark.
    const marked = (mark: string) => tapped.closest<HTMLElement>(`[data-${mark}]`);

    const deletes = marked('delete-post-id');
    if (deletes) return void deletePost(deletes.dataset['deletePostId']!, hooks);
    const edits = marked('edit-post-id');
    if (edits) return void editPost(edits.dataset['editPostId']!, edits, hooks);

    const action = marked('action')?.dataset['action'];
    // The button says what to do and the row around it says to what, so both must be found.
    const row = marked('target-type');
    if (action && row) {
      const on = { type: row.dataset['targetType']!, id: row.dataset['targetId'] ?? '' };
      if (action === 'like' || action === 'dislike') void vote(action, on, hooks);
      if (action === 'share') void share(on);
      if (action === 'comment') {
        silenceVideos();
        // The card lends the view its name, text and media; outside an article it is null and
        // those stay empty.
        openCommentView(on, row.closest('article'), () => hooks.addComment(on));
      }
      return;
    }

    const goes = marked('go-lat');
    if (goes) return takeThere(goes.dataset);
    const connects = marked('connect-id');
    if (connects) return void connect(connects as HTMLButtonElement, hooks);
    // Comes last, for taps that no mark has claimed, and only when the video itself was hit.
    if (tapped.matches('.kt-loop-video')) toggleSound(tapped as HTMLVideoElement);
  });
}
