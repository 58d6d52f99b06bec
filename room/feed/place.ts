import { whenBack } from '../../browser/page/when-back.ts';
import { type CardPlace, cardPlaces } from '../../ui/card-place.ts';
import { showMode } from './header.ts';
import { boot, REST_MS } from './layout.ts';
import { state } from './state.ts';

interface FeedPlace extends CardPlace {
  mode: string;
}

/** Who only looks at a message meanwhile goes on reading. */
const OUT_OF_DATE_MS = 30 * 60_000;

const { placeInSight, returnTo } = cardPlaces('.postcard', 'data-post-id');

/** Loads the feed; whoever comes back from a clip or a channel finds the tab and the post that they left. */
export function openFeed(): void {
  window.addEventListener('pagehide', () => {
    const place: FeedPlace = { mode: state.mode, ...placeInSight() };
    history.replaceState({ ...history.state, feed: place }, '');
  });
  const left = (history.state as { feed?: FeedPlace } | null)?.feed;
  if (left) showMode(left.mode);
  void boot().then(() => left && showPlace(left));

  let leftAt: number | undefined;
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) leftAt ??= Date.now();
  });
  whenBack(async () => {
    if (leftAt === undefined) return;
    const isGood = Date.now() - leftAt < OUT_OF_DATE_MS || (await refresh());
    // Without an answer the next connection brings the posts.
    if (isGood) leftAt = undefined;
  });
}

async function refresh(): Promise<boolean> {
  let place: CardPlace = {};
  const isLoaded = await boot(() => (place = placeInSight()));
  if (isLoaded) showPlace(place);
  return isLoaded;
}

function showPlace(place: CardPlace): void {
  // The later posts follow a moment after the first.
  if (!returnTo(place)) setTimeout(() => returnTo(place), 2 * REST_MS);
}
