import { type CardPlace, cardPlaces } from '../../ui/card-place.ts';
import type { Tab } from './feed-entries.ts';

interface FeedPlace extends CardPlace {
  tab: Tab;
  search?: string;
}

const { placeInSight, returnTo } = cardPlaces('#feed article', 'data-target-id');
export { returnTo };

/** Leaves the place with the page's entry in the history, where only Back finds it. */
export function keepPlace(tab: Tab, search: string): void {
  const place: FeedPlace = { tab, search, ...placeInSight() };
  history.replaceState({ ...history.state, feed: place }, '');
}

export const placeBefore = (): FeedPlace | null => (history.state as { feed?: FeedPlace } | null)?.feed ?? null;
