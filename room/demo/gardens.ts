/*
 * Runs the Gardens feed and the compose screen over the posts in the shared state. Likes and a
 * change of mode redraw the feed through renderFeed, while submitPost adds its post and leaves the
 * rest to showScreen. Nothing here is sent to a server, so likes and new posts last until the page
 * is reloaded or the list is replaced.
 */
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { openGiftModal } from './gift.ts';
import { showScreen } from './screens.ts';
import { type RoomPost, state } from './state.ts';
import { emptyHtml, formatTimeAgo, initialsOrUsual, modeInWords } from './words.ts';

/**
 * Two spellings of one mode: the friends tab shows both, and both get the badge class "friends".
 */
const FRIENDS = ['friends', 'friends_family'];
const badgeClass = (mode: string): string => (FRIENDS.includes(mode) ? 'friends' : mode);

export function setFeedMode(mode: string): void {
  state.feedMode = mode;
  // Compares data-mode to the letter, so a mode that no tab carries leaves none of them active.
  for (const tab of document.querySelectorAll<HTMLElement>('.mode-tab')) tab.classList.toggle('active', tab.dataset.mode === mode);
  renderFeed();
}

export function renderFeed(): void {
  const feed = byId('gardens-feed');
  if (!feed) return;
  const { feedMode } = state;
  // The friends tab also takes posts marked "friends_family". It does not work the other way: a
  // feed mode of "friends_family" shows exact matches alone.
  const isShown = ({ mode }: RoomPost) => feedMode === 'all' || mode === feedMode || (feedMode === 'friends' && FRIENDS.includes(mode));
  const posts = state.posts.filter(isShown);
  render(posts.length > 0 ? posts.map(cardHtml) : emptyHtml('No posts yet', 'Be the first to plant something in the Gardens.'), feed);
}

const cardHtml = (post: RoomPost) => html`
  <article class="card post">
    <header>
      <span class="initials">${initialsOrUsual(post.authorDisplayName)}</span>
      <span class="who"><b>${post.authorDisplayName || post.displayName}</b><small>${formatTimeAgo(post.createdAt)}</small></span>
      <span class="post-mode ${badgeClass(post.mode)}">${modeInWords(post.mode)}</span>
    </header>
    <p>${post.text}</p>
    <footer>
      <button aria-label="Like" @click=${() => likePost(post._id)}>❤️ ${post.likes}</button>
      <button aria-label="Comment" @click=${() => commentPost(post._id)}>💬 ${post.comments}</button>
      <button aria-label="Wink" @click=${() => winkPost(post._id)}>😉 ${post.winks}</button>
      <button aria-label="Gift" @click=${() => giftPost(post._id)}>🎁</button>
    </footer>
  </article>
`;

export function likePost(id: string): void {
  const post = state.posts.find(({ _id }) => _id === id);
  // The buttons hold an id and not the post, so one that has left the list since the feed was
  // drawn changes nothing.
  if (post) post.likes++;
  renderFeed();
}

export const commentPost = (_id: string): void => alert('Comments coming soon');
export const winkPost = (_id: string): void => alert('Wink sent! (1 Wink credit)');
export const giftPost = (_id: string): void => openGiftModal();
export const openCompose = (): void => showScreen('compose');

/** The head of the compose screen. */
export function updateUIForUser(): void {
  const { user, profile } = state;
  if (!user || !profile) return;
  // Matches on how the id begins, so several avatars can be filled as long as their ids start
  // alike.
  for (const avatar of document.querySelectorAll('[id^="compose-avatar"]')) avatar.textContent = initialsOrUsual(profile.displayName);
  byId('compose-name')!.textContent = profile.displayName;
  byId('compose-handle')!.textContent = `@${user.username || 'username'}`;
}

export function submitPost(): void {
  const input = byId<HTMLTextAreaElement>('compose-text')!;
  // Spaces and line breaks alone count as nothing written; the screen then stays open with the
  // input untouched.
  const text = input.value.trim();
  if (!text) return alert('Write something first');
  const { user, profile } = state;
  // Without a profile the post is still made, with an empty name and empty ids.
  const name = profile?.displayName ?? '';
  // Put at the front because renderFeed keeps the order of the list and does not sort by date. The
  // id uses the time in milliseconds, well away from the demo's p1 to p4.
  state.posts.unshift({
    _id: `p${Date.now()}`,
    userId: user?._id ?? '',
    profileId: profile?._id ?? '',
    mode: byId<HTMLSelectElement>('compose-mode')!.value,
    displayName: name,
    authorDisplayName: name,
    avatarUrl: '',
    text,
    createdAt: new Date().toISOString(),
    likes: 0,
    comments: 0,
    winks: 0,
  });
  // The field outlives the screen change, so without this the sent text would be waiting at the
  // next post.
  input.value = '';
  showScreen('gardens');
}
