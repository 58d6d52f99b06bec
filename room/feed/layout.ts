import { byId } from '../../browser/dom.ts';
import { appendDistributedFeedChunk, keepNearBlocks } from './blocks.ts';
import { makePostCard } from './card.ts';
import { lastFailure, loadFeed, messageOf, showInFeed } from './load.ts';
import { applySectionMode, renderClips, renderPins } from './rails.ts';
import { filteredPosts, state } from './state.ts';

const FIRST_CARDS = 36;
export const REST_MS = 250;
const BATCH = 24;
const BATCH_PAUSE_MS = 350;
const BEFORE_END_PX = 1400;
/** Cycles of the later cards, so that their pins and clips begin elsewhere. */
const REST_CYCLE = 3;
const LOOP_CYCLE = 4;

let rest: ReturnType<typeof setTimeout> | undefined;

/**
 * Loads the posts of the chosen mode and shows them. Answers whether it has. With `beforeNew`, which is called then, those
 * that are there stay until the new ones have come.
 */
export async function boot(beforeNew?: () => void): Promise<boolean> {
  const again = byId<HTMLButtonElement>('feedAgain');
  if (!beforeNew) {
    clearTimeout(rest);
    showInFeed('loading', 'Loading feed…');
    // Under another tab it would be taken for one of its posts, and push what is said of them off the screen.
    byId('topSpotlightSlot')?.replaceChildren();
    if (again) Object.assign(again, { hidden: true, onclick: () => void boot() });
  }
  try {
    if (!(await loadFeed(beforeNew !== undefined))) return false;
  } catch (error) {
    console.error('boot loadFeed failed:', error);
    if (again) again.hidden = false;
    renderPins();
    renderClips();
    applySectionMode();
    return false;
  }
  if (again) again.hidden = true;
  beforeNew?.();
  try {
    renderPins();
    renderClips();
    renderFeed();
    applySectionMode();
  } catch (error) {
    console.error(error);
    showInFeed('error', `Feed load failed: ${messageOf(error)}`);
  }
  return true;
}

/** The newest post in the spotlight, the others below it. */
export function renderFeed(): void {
  const list = byId('feedList');
  if (!list) return;
  const posts = filteredPosts();
  window.__krFeedLoopCursor = 0;
  window.__krFeedLoopCycle = LOOP_CYCLE;
  window.__krFeedLoopBusy = false;
  clearTimeout(rest);
  list.replaceChildren();
  const spotlight = byId('topSpotlightSlot');
  spotlight?.replaceChildren();

  const [newest, ...others] = posts;
  if (!newest) {
    const query = state.searchQuery.trim();
    showInFeed('feed-empty', lastFailure() || (query ? `No results for “${query}”.` : 'No public posts right now.'));
    return renderClips();
  }
  (spotlight ?? list).append(makePostCard(newest));
  renderClips();
  appendDistributedFeedChunk(list, others.slice(0, FIRST_CARDS), 0);
  applySectionMode();
  if (others.length > FIRST_CARDS) rest = setTimeout(() => appendAtOnce(others.slice(FIRST_CARDS), REST_CYCLE), REST_MS);
}

function appendAtOnce(posts: typeof state.posts, cycle: number): void {
  const together = document.createDocumentFragment();
  appendDistributedFeedChunk(together, posts, cycle);
  byId('feedList')?.append(together);
  applySectionMode();
}

/** The posts again, for as long as somebody scrolls. */
function appendInfiniteFeedLoopBatch(): void {
  if (!byId('feedList') || window.__krFeedLoopBusy) return;
  const posts = filteredPosts();
  const source = posts.length > 1 ? posts.slice(1) : posts;
  if (source.length === 0) return;
  window.__krFeedLoopBusy = true;
  const cursor = window.__krFeedLoopCursor ?? 0;
  const cycle = window.__krFeedLoopCycle ?? LOOP_CYCLE;
  appendAtOnce(
    Array.from({ length: BATCH }, (_, index) => source[(cursor + index) % source.length]!),
    cycle,
  );
  window.__krFeedLoopCursor = cursor + BATCH;
  window.__krFeedLoopCycle = cycle + 2;
  setTimeout(() => void (window.__krFeedLoopBusy = false), BATCH_PAUSE_MS);
}

export function bindInfiniteFeedLoop(): void {
  if (window.__krInfiniteFeedLoopBound) return;
  window.__krInfiniteFeedLoopBound = true;
  let isDue = false;
  const onScroll = () => {
    const height = Math.max(document.body.scrollHeight, document.documentElement.scrollHeight);
    if (height - scrollY - innerHeight < BEFORE_END_PX) appendInfiniteFeedLoopBatch();
    if (isDue) return;
    isDue = true;
    requestAnimationFrame(() => {
      isDue = false;
      keepNearBlocks();
    });
  };
  window.addEventListener('scroll', onScroll, { passive: true });
}
