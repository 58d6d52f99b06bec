/*
 * Leaves the tab, the search and the card in sight under the name 'feed' when the page goes, and
 * reads them back by the same name.
 */
import { leavePage, pageAsLeft } from '../../browser/records/left-page.ts';
import { type CardPlace, cardPlaces } from '../../ui/card-place.ts';
import type { Tab } from './feed-entries.ts';

interface FeedPlace extends CardPlace {
  tab: Tab;
  search?: string;
}

const { placeInSight, returnTo } = cardPlaces('#feed article', 'data-target-id');
export { placeInSight, returnTo };

export const keepPlace = (tab: Tab, search: string) => leavePage('feed', { tab, search, ...placeInSight() } satisfies FeedPlace);
export const placeBefore = () => pageAsLeft<FeedPlace>('feed');
