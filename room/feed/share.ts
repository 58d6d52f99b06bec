/*
 * Gives a card's comment and share buttons their actions: one opens the speak sheet for the post,
 * the other hands an address to the device. A post with a clip is shared by its clip page, any
 * other by the address of the current page at the time of the click.
 */
import { clipEntryHref, type FeedPost, isKorvelClipEligible } from './post.ts';
import { openFeedSpeakSheet } from './speak-sheet.ts';

/** The comment and share buttons of a card. */
export function wireFeedUtilityActions(article: HTMLElement, post: FeedPost): void {
  const bind = (action: string, act: () => void) => {
    const button = article.querySelector<HTMLElement>(`[data-feed-action="${action}"]`);
    if (!button || button.dataset.bound) return;
    button.dataset.bound = '1';
    button.addEventListener('click', (event) => {
      event.preventDefault();
      event.stopPropagation();
      act();
    });
  };
  bind('comment', () => openFeedSpeakSheet({ postId: post.id, mode: post.mode || 'social', user: post.user || 'this post' }));
  bind('share', () => void share(isKorvelClipEligible(post) ? location.origin + clipEntryHref(post) : location.href));
}

async function share(url: string): Promise<void> {
  // Partial, because share and clipboard are missing in some browsers and contexts.
  const device: Partial<Navigator> = navigator;
  try {
    // The await matters: without it a cancelled share would reject past the catch below.
    if (device.share) return await device.share({ title: 'Korvel Room', url });
    if (!device.clipboard) return alert(url);
    await device.clipboard.writeText(url);
    alert('Post link copied.');
  } catch {
    // Cancelled, or refused by the viewer.
  }
}
