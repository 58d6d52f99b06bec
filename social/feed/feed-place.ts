import type { Tab } from './feed-entries.ts';

/** Where in the feed the driver was: the tab, and the first card in sight with its distance from the top. */
interface FeedPlace {
  tab: Tab;
  id?: string;
  top?: number;
}

const MIDDLE = 0.5;
const SETTLES_IN_FRAMES = 4;
const cardWith = (id: string) => document.querySelector(`#feed [data-target-id="${CSS.escape(id)}"]`)?.closest('article');

/** Leaves the place with the page's entry in the history, where only Back finds it. */
export function keepPlace(tab: Tab): void {
  const card = document.elementFromPoint(innerWidth * MIDDLE, innerHeight * MIDDLE)?.closest('#feed article');
  const id = card?.querySelector<HTMLElement>('[data-target-id]')?.dataset['targetId'];
  const place: FeedPlace = { tab, ...(card && id && { id, top: card.getBoundingClientRect().top }) };
  history.replaceState({ ...history.state, feed: place }, '');
}

export const placeBefore = (): FeedPlace | null => (history.state as { feed?: FeedPlace } | null)?.feed ?? null;

/** Brings the card back to where it was on the screen. Cards around it get their true heights as they come into sight. */
export function returnTo(place: FeedPlace, frames = SETTLES_IN_FRAMES): void {
  const card = place.id && frames ? cardWith(place.id) : null;
  if (!card) return;
  scrollBy(0, card.getBoundingClientRect().top - place.top!);
  requestAnimationFrame(() => returnTo(place, frames - 1));
}
