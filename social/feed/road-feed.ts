/*
 * Runs the feed page: it loads posts and hazards, keeps them in module state and draws the current
 * tab from them. Tabs, search, retry and coming back all go through loadFeed, which draws what is
 * there, fetches, and draws again. Votes, comments and connections skip the fetch: the hooks
 * replace the records concerned and redraw. draw reads the tab, the search, the lists and what is
 * missing, so these have to be set before it is called.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { pageAddress } from '../../browser/page/addresses.ts';
import { byId } from '../../browser/dom.ts';
import { mapPage } from '../../browser/map-page.ts';
import { whenBack } from '../../browser/page/when-back.ts';
import { emptyState, emptyText, type WayOn } from '../../ui/empty-text.ts';
import { keepOffControls } from '../../ui/float-button.ts';
import { hopTo } from '../../ui/page-hop.ts';
import { afterWallDrawn, installWallUpkeep } from '../wall/upkeep.ts';
import { rotateScanText, wall } from '../wall/wall.ts';
import { currentTamboDeviceId } from './driver.ts';
import { reportCard } from './eye-report-row.ts';
import { type FeedHooks, installFeedActions } from './feed-actions.ts';
import { entriesOf, type FeedEntry, type FeedLists, matching, type Tab, uniqueKeys } from './feed-entries.ts';
import { keepPlace, placeBefore, placeInSight, returnTo } from './feed-place.ts';
import { hazardCard } from './hazard-card.ts';
import { fetchLists } from './load-lists.ts';
import { ownerId, postCard } from './post-card.ts';
import { type FeedRecord, hazardId, postId } from './record.ts';
import { watchVideos } from './seen-videos.ts';
import { readSharedLink, sharedFirst } from './shared-link.ts';

const SEARCH_AFTER_MS = 180;

const openComposer = () => void hopTo(pageAddress('create-post'));
const WRITE = { text: 'Write a post', go: openComposer };
/** Hazards are reported where they are seen. */
const TO_MAP = { text: 'Open the map', go: () => void hopTo(pageAddress(mapPage())) };

/** What a tab says while there is nothing for it, and what the driver can do about that. */
const EMPTY: Record<Exclude<Tab, 'korvel'>, [picture: string, title: string, text: string, way: WayOn]> = {
  all: ['📰', 'No feed items yet.', 'Be the first to share a road moment.', WRITE],
  posts: ['📝', 'No road reports yet.', 'Reports will appear here after users submit confirmed posts.', WRITE],
  hazards: ['⚠️', 'No community hazards nearby yet.', 'Reports will appear here after users submit confirmed hazards.', TO_MAP],
};

let currentTab: Tab = 'all';
let searchText = '';
/** As last loaded; null until something was. */
let lists: FeedLists | null = null;
/** The lists that the last load didn't bring. */
let missing: (keyof FeedLists)[] = [];
/**
 * The token of the newest load, by which an older one finds out that it has been overtaken.
 */
let latestLoad: symbol | null = null;
const sharedLink = readSharedLink(location.search);

/**
 * Loads both lists. What is there already stays until they have come, and of several loads the newest counts. Whoever reads
 * on goes on where they are, below what is new: some phones would show them another post there.
 */
async function loadFeed({ readsOn = false } = {}): Promise<void> {
  const load = Symbol('load');
  latestLoad = load;
  // This goes before draw, because notLoaded reads the loading mark from the body. The first draw
  // already shows a new tab or search with the records at hand.
  showState(true);
  draw();
  const { posts, hazards } = await fetchLists();
  // An overtaken load changes nothing, not even the loading mark, which the newer one still needs.
  if (latestLoad !== load) return;
  missing = [...(posts ? [] : ['posts' as const]), ...(hazards ? [] : ['hazards' as const])];
  // A list that failed keeps its earlier copy: new hazards can stand beside old posts. If both
  // failed, the lists stay as they were.
  if (posts || hazards) lists = { posts: posts ?? lists?.posts ?? [], hazards: hazards ?? lists?.hazards ?? [] };
  // Read before the redraw moves the cards. At the very top no place is kept, so what is new comes
  // into view.
  const place = readsOn && scrollY > 0 ? placeInSight() : {};
  // Cleared before the draw, or a failed first load would go on saying 'Loading feed...' and offer
  // no way to try again.
  showState(false);
  draw();
  returnTo(place);
}

function showState(isLoading: boolean): void {
  document.body.toggleAttribute('data-loading', isLoading);
  // The notice is for a page that still has lists to show; with none, notLoaded says it in the
  // feed itself.
  byId('feedNotice')!.hidden = isLoading || !missing.length || !lists;
}

function draw(): void {
  const feed = byId('feed')!;
  try {
    // content() builds the cards before render touches the page, so a record that breaks its card
    // ends in the message below and not in an unhandled error.
    render(content(), feed);
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    render(html`<div class="kt-card"><b>Feed render error</b><br />${reason}</div>`, feed);
  }
  watchVideos();
  if (currentTab === 'korvel') afterWallDrawn();
}

function content(): TemplateResult {
  if (!lists) return notLoaded();
  // The search is done here on loaded records and isn't sent to the backend.
  const found = { posts: matching(searchText, lists.posts), hazards: matching(searchText, lists.hazards) };
  if (currentTab === 'korvel') return wall(found);

  const entries = entriesOf(currentTab, found);
  const isSearched = searchText !== '';
  if (!entries.length) {
    // An empty list that also failed to load is unknown, not empty. If the posts failed and the
    // hazards came back with none, the posts tab says that loading failed while the hazards tab
    // says there are none.
    const isUnknown = (name: keyof FeedLists) => !lists![name].length && (currentTab === 'all' || currentTab === name);
    if (missing.some(isUnknown)) return notLoaded();
    return isSearched
      ? box(emptyState('🔍', `Nothing found for “${searchText}”.`, '', { text: 'Clear search', go: clearSearch }))
      : box(emptyState(...EMPTY[currentTab]));
  }
  // A shared link only matters on the unsearched first tab; elsewhere its entry may be absent for
  // good reason.
  if (currentTab !== 'all' || isSearched || !sharedLink) return cards(entries);
  const ordered = sharedFirst(entries, sharedLink);
  if (ordered) return html`<p class="feed-shared">Shared with you</p>${cards(ordered)}`;
  const notice = html`<p class="feed-shared">The ${sharedLink.kind} that was shared with you is no longer in the feed.</p>`;
  // While a list is missing, the shared entry may be in it, so nothing is said about its being
  // gone.
  return html`${missing.length ? nothing : notice}${cards(entries)}`;
}

/** What couldn't be loaded isn't an empty road. */
function notLoaded(): TemplateResult {
  // Before the first load has finished nothing is missing yet, and that too reads as loading.
  if (!missing.length || document.body.hasAttribute('data-loading')) return box(emptyText('Loading feed...'));
  const tryAgain = { text: 'Try again', go: () => void loadFeed() };
  const failure = emptyState('⚠️', 'The feed could not be loaded.', 'Your connection may be weak. Nothing you posted is lost.', tryAgain);
  return html`<div class="feed-failed">${box(failure)}</div>`;
}

const box = (content: TemplateResult) => html`<div class="feed-empty">${content}</div>`;

function cards(entries: FeedEntry[]): TemplateResult {
  const deviceId = currentTamboDeviceId();
  const cardOf = ({ kind, record }: FeedEntry) => {
    if (kind === 'post') return postCard(record, deviceId);
    return kind === 'hazard' ? hazardCard(record) : reportCard(record);
  };
  // Built before anything is drawn: a card that can't be leaves no half-drawn list.
  const built = uniqueKeys(entries).map((key, index) => ({ key, card: cardOf(entries[index]!) }));
  // The keys let lit move existing cards instead of filling them with other records. They have to
  // be unique, which is why two posts with the id 7 become '1:post:7' and '2:post:7'.
  return html`${repeat(
    built,
    ({ key }) => key,
    ({ card }) => card,
  )}`;
}

/** Changes what has happened to loaded records since, and shows it. */
function change(name: keyof FeedLists, isMeant: (record: FeedRecord) => boolean, changes: (record: FeedRecord) => FeedRecord): void {
  if (!lists) return;
  // Records are copied, never altered in place. The change lasts until a later load replaces the
  // list.
  lists = { ...lists, [name]: lists[name].map((record) => (isMeant(record) ? { ...record, ...changes(record) } : record)) };
  draw();
}

const hooks: FeedHooks = {
  reload: () => void loadFeed(),
  // Dislikes of a hazard are written to its dismissals, so the redraw can also change its
  // confidence and ring.
  showVotes: ({ type, id }, { like, dislike }) => {
    if (type === 'ride_post') change('posts', (post) => postId(post) === id, () => ({ likes: like, dislikes: dislike }));
    else change('hazards', (hazard) => hazardId(hazard) === id, () => ({ likes: like, dismissals: dislike }));
  },
  addComment: ({ type, id }) => {
    // A missing count starts from 0, and a count sent as the text '4' becomes 5 and not '41'.
    if (type === 'ride_post') change('posts', (post) => postId(post) === id, ({ commentCount }) => ({ commentCount: Number(commentCount ?? 0) + 1 }));
    else change('hazards', (hazard) => hazardId(hazard) === id, ({ comments }) => ({ comments: Number(comments ?? 0) + 1 }));
  },
  showConnection: (driverId, connection) => change('posts', (post) => ownerId(post) === driverId, () => ({ connection })),
};

function searchFor(text: string): void {
  // Setting the value from code fires no input event, so this starts no delayed load.
  byId<HTMLInputElement>('feedSearch')!.value = text;
  searchText = text;
}

function clearSearch(): void {
  searchFor('');
  // No load is needed: the lists were never cut down to the search.
  draw();
}

const tabs = () => document.querySelectorAll<HTMLElement>('.tab');

/**
 * Only marks the tab; the callers load and draw afterwards.
 */
function showTab(name: Tab): void {
  currentTab = name;
  for (const tab of tabs()) {
    const isCurrent = tab.dataset['tab'] === name;
    tab.classList.toggle('active', isCurrent);
    tab.setAttribute('aria-pressed', String(isCurrent));
  }
}

function installTabs(): void {
  for (const tab of tabs()) {
    tab.addEventListener('click', () => {
      showTab(tab.dataset['tab'] as Tab);
      scrollTo(0, 0);
      void loadFeed();
    });
  }
}

function installSearch(): void {
  const input = byId<HTMLInputElement>('feedSearch')!;
  let pending: ReturnType<typeof setTimeout> | undefined;
  input.addEventListener('input', () => {
    clearTimeout(pending);
    // The text counts at once and only the load waits for a pause in typing. A vote in between
    // already redraws with the new search.
    searchText = input.value.trim();
    pending = setTimeout(() => {
      scrollTo(0, 0);
      void loadFeed();
    }, SEARCH_AFTER_MS);
  });
  byId('filterBtn')!.addEventListener('click', () => {
    input.scrollIntoView({ behavior: 'smooth', block: 'center' });
    // Focusing would otherwise jump to the field and cut the smooth scrolling short.
    input.focus({ preventScroll: true });
  });
}

/** What drivers tell each other, and what the Eye has seen. */
export function installRoadFeed(): void {
  const feed = byId('feed')!;
  installFeedActions(feed, hooks);
  installWallUpkeep(feed);
  installTabs();
  installSearch();
  rotateScanText();
  byId('fabCreate')!.addEventListener('click', openComposer);
  keepOffControls(byId('fabCreate')!);
  byId('feedRetry')!.addEventListener('click', () => void loadFeed());
  // A page that Back brings out of the browser's memory is as old as the visit.
  window.addEventListener('pageshow', ({ persisted }) => {
    // pageshow also fires on an ordinary opening, with persisted false; that one is served by the
    // load at the end.
    if (persisted) void loadFeed({ readsOn: true });
  });
  whenBack(() => void loadFeed({ readsOn: true }));
  // Saved at the last moment, so the place is the one the driver really left.
  window.addEventListener('pagehide', () => keepPlace(currentTab, searchText));
  const place = placeBefore();
  // Tab and search are put back before the load, so its first draw is already the right one.
  if (place) {
    showTab(place.tab);
    searchFor(place.search ?? '');
  }
  // The place can only be found once the cards are drawn, so the return waits for the load.
  void loadFeed().then(() => place && returnTo(place));
}
