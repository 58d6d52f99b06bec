import { byId } from '../../browser/dom.ts';
import { makePostCard } from './card.ts';
import type { FeedPost } from './post.ts';
import { makeRepeatSection } from './rails.ts';
import { filteredClips, paidPinsForCurrentMode, state } from './state.ts';

/** Cards before the pins of a block; one more follows between the pins and the clips. */
const CARDS_BEFORE_PINS = 12;
const BLOCK = CARDS_BEFORE_PINS + 1;
/** So many cards the page holds at most, or an old phone runs out of memory. */
const MOST_CARDS = 100;
/** Blocks nearer than this to what is seen are always drawn. */
const NEAR_PX = 1400;

interface Block {
  posts: FeedPost[];
  cycle: number;
}

const blocks = new WeakMap<Element, Block>();

/** The list turned left by some items. */
function rotatedItems<T>(items: T[], offset: number): T[] {
  const start = items.length > 0 ? Math.abs(offset) % items.length : 0;
  return [...items.slice(start), ...items.slice(0, start)];
}

/** Lays posts out in blocks: cards, pins, one card, clips. */
export function appendDistributedFeedChunk(container: ParentNode, posts: FeedPost[], cycle: number): void {
  for (let start = 0; start < posts.length; start += BLOCK, cycle++) {
    const element = document.createElement('div');
    element.className = 'feed-block';
    const block = { posts: posts.slice(start, start + BLOCK), cycle };
    blocks.set(element, block);
    draw(element, block);
    container.append(element);
  }
}

function draw(element: HTMLElement, { posts, cycle }: Block): void {
  element.append(...posts.slice(0, CARDS_BEFORE_PINS).map(makePostCard));
  const last = posts[CARDS_BEFORE_PINS];
  if (!last) return;
  const [pins, clips] = [paidPinsForCurrentMode(), filteredClips()];
  if (pins.length > 0) element.append(makeRepeatSection('pins', rotatedItems(pins, 2 * cycle)));
  element.append(makePostCard(last));
  if (clips.length > 0) element.append(makeRepeatSection('clips', rotatedItems(clips, 2 * cycle)));
}

/** Empties the blocks farthest from what is seen, which keep their height, and draws those that come near again. */
export function keepNearBlocks(): void {
  const all = [...(byId('feedList')?.children ?? [])].flatMap((element) => {
    const block = blocks.get(element);
    if (!block) return [];
    const { top, bottom } = element.getBoundingClientRect();
    return [{ element: element as HTMLElement, block, distance: Math.max(top - innerHeight, -bottom) }];
  });
  for (const { element, block, distance } of all) {
    if (element.childElementCount === 0 && distance < NEAR_PX) redraw(element, block);
  }
  let cards = all.reduce((sum, { element, block }) => sum + (element.childElementCount > 0 ? block.posts.length : 0), 0);
  for (const { element, block, distance } of all.sort((a, b) => b.distance - a.distance)) {
    if (cards <= MOST_CARDS || distance < NEAR_PX) return;
    if (element.childElementCount === 0) continue;
    element.style.height = `${element.offsetHeight}px`;
    element.replaceChildren();
    cards -= block.posts.length;
  }
}

function redraw(element: HTMLElement, block: Block): void {
  const posts = block.posts.filter((post) => state.posts.includes(post));
  // Pictures that are still to come would let the page jump.
  element.style.minHeight = posts.length === block.posts.length ? element.style.height : '';
  element.style.height = '';
  block.posts = posts;
  draw(element, block);
}
