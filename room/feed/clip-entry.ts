/*
 * Makes the media band of an eligible post lead to its clip address. A mouse is served by
 * dblclick, touch by timing pairs of touchend; both go through the same check of the target and
 * the same open.
 */
import { clipEntryHref, type FeedPost, isKorvelClipEligible } from './post.ts';

const DOUBLE_TAP_MS = 320;
const NOT_THE_MEDIA = [
  '.countBtn',
  '[data-feed-reaction]',
  '[data-feed-action]',
  '.feedSpeakSheet',
  '.feedSpeakSheetBackdrop',
  '.feedSpeakSheetPanel',
  '.feedSpeakSheetInput',
  '.feedSpeakSheetBtn',
].join(', ');

/** Two taps on a clip open it in the clip viewer. */
export function bindFeedMediaClipEntry(article: HTMLElement, post: FeedPost): void {
  const band = article.querySelector<HTMLElement>('.postcard-mediaBand');
  const address = clipEntryHref(post);
  // An ineligible post gets neither marks nor listeners.
  if (!band || !address || !isKorvelClipEligible(post)) return;
  article.dataset.clipEligible = '1';
  band.dataset.clipEligible = '1';
  band.style.cursor = 'pointer';

  const open = (event: Event) => {
    // Cancelling a touchend also keeps the browser from sending the mouse events that would follow
    // it.
    event.preventDefault();
    event.stopPropagation();
    location.href = address;
  };
  const isOnMedia = ({ target }: Event) => !(target as Element).closest(NOT_THE_MEDIA);
  // Infinitely long ago, so the first tap can't count as a second.
  let lastTap = Number.NEGATIVE_INFINITY;
  band.addEventListener('dblclick', (event) => {
    if (isOnMedia(event)) open(event);
  });
  band.addEventListener('touchend', (event) => {
    if (!isOnMedia(event)) return;
    const now = Date.now();
    const isSecond = now - lastTap <= DOUBLE_TAP_MS;
    // A pair uses up both taps. Taps at 1000 and 1300 ms open the clip, being 300 apart; one at
    // 1500 would begin a new pair.
    lastTap = isSecond ? Number.NEGATIVE_INFINITY : now;
    if (isSecond) open(event);
  });
}
