/*
 * Builds the element of one post and makes it work. makePostCard renders a template, with media
 * and action buttons from their own helpers, and then hands the finished card to four binders.
 * bindCopyToggle and bindFeedMediaClipEntry find their parts by attribute or class, so those names
 * must change on both sides together. Each call gives a new card with its own listeners, so the
 * same post can stand on the page more than once.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { elementOf } from '../element.ts';
import { bindFeedMediaClipEntry } from './clip-entry.ts';
import type { FeedMediaItem } from './media.ts';
import { modeAvatarFallback } from './pictures.ts';
import { channelPreviewHref, type FeedPost } from './post.ts';
import { FACES, wireFeedReactions } from './reactions.ts';
import { wireFeedUtilityActions } from './share.ts';
import { getUnifiedCommentCount } from './speak-pieces.ts';

/**
 * Passing either limit alone is enough to start a text collapsed.
 */
const LONGEST_OPEN_COPY = 220;
const MOST_OPEN_BREAKS = 4;
const FRAME_RIGHTS = 'autoplay; clipboard-write; encrypted-media; fullscreen; picture-in-picture';

/**
 * Data attributes hold text, and the text "0" is truthy, so a reader must compare with "1".
 */
const flag = (isSet: boolean) => (isSet ? '1' : '0');

/** A whole post in the main list. */
export function makePostCard(post: FeedPost): HTMLElement {
  // An empty mode counts as social for the card's class, the menu and the fallback picture. The
  // line under the name uses the post's own values and leaves the mode out when both are empty.
  const mode = post.mode || 'social';
  // elementOf returns just the first element, so the template needs a single root.
  const card = elementOf(html`
    <article class="postcard mode-${mode}" data-post-id=${post.id} data-profile-id=${post.profileId}>
      <header class="postcard-head">
        <a class="postcard-author" href=${channelPreviewHref(post) ?? nothing}>
          <img class="avatar" src=${post.avatar} alt=${post.user} @error=${{ handleEvent: showModePicture, once: true }} />
          <span class="postcard-meta">
            <b class="postcard-user">${post.user || 'User'}</b>
            <small class="postcard-sub">${[post.time, post.modeLabel || post.mode].filter(Boolean).join(' • ')}</small>
            ${post.headline ? html`<strong class="postcard-headline">${post.headline}</strong>` : nothing}
          </span>
        </a>
        <div class="postcard-tools">
          ${post.copy ? html`<button class="tool-btn more-text-btn postcard-moreBtn" data-copy-toggle="1"></button>` : nothing}
          <button
            class="tool-btn icon-only-btn postcard-menu-btn"
            data-post-action="menu"
            data-can-manage=${flag(post.canManage)}
            data-post-id=${post.id}
            data-post-mode=${mode}
            data-is-pinned=${flag(post.isPinned)}
            aria-label="Post menu"
          >
            ${post.canManage ? '🛠️' : '⋯'}
          </button>
        </div>
      </header>
      ${post.copy
        ? html`<div class="postcard-copy" data-copy-wrap="1"><div class="postcard-copyText" data-copy-text="1">${post.copy}</div></div>`
        : nothing}
      ${mediaHtml(post)} ${actionsHtml(post)}
    </article>
  `);
  // The binders need the finished elements. This one also gives the toggle its label, which the
  // template leaves blank.
  bindCopyToggle(card, post.copy);
  bindFeedMediaClipEntry(card, post);
  wireFeedReactions(card, post);
  wireFeedUtilityActions(card, post);
  return card;

  // Runs at most once for a picture, through `once`. If the fallback failed too, setting it again
  // would raise the next error, without end. As a declaration it is hoisted, so the template can
  // use it although it stands after the return.
  function showModePicture({ target }: Event): void {
    (target as HTMLImageElement).src = modeAvatarFallback(mode);
  }
}

function bindCopyToggle(card: HTMLElement, copy: string): void {
  const toggle = card.querySelector<HTMLElement>('[data-copy-toggle]');
  // The template draws the toggle and the wrap under the same condition, a copy that isn't empty,
  // so past this line the wrap is there.
  if (!toggle) return;
  const wrap = card.querySelector('[data-copy-wrap]')!;
  // Sets class, label and aria state together so that they can't disagree.
  const collapse = (isCollapsed: boolean) => {
    wrap.classList.toggle('is-collapsed', isCollapsed);
    toggle.textContent = isCollapsed ? 'More' : 'Less';
    toggle.ariaExpanded = String(!isCollapsed);
  };
  // The parts of a split number one more than the breaks, hence the - 1. A text of 220 characters
  // with four breaks starts open; 221 characters, or a fifth break, starts it collapsed.
  collapse(copy.length > LONGEST_OPEN_COPY || copy.split('\n').length - 1 > MOST_OPEN_BREAKS);
  // The class on the wrap is the only record of the state, so each click reads it and turns it
  // round.
  toggle.addEventListener('click', () => collapse(!wrap.classList.contains('is-collapsed')));
}

function mediaHtml({ media }: FeedPost): TemplateResult | typeof nothing {
  // Without a band bindFeedMediaClipEntry finds nothing to bind, so a post without media never
  // opens as a clip.
  if (media.length === 0) return nothing;
  return html`
    <div class="postcard-mediaBand">
      <div class="postcard-media"><div class="postcard-trackRow">${media.filter(({ url }) => url).map(trackHtml)}</div></div>
    </div>
  `;
}

/**
 * Items without a url are filtered out before this.
 */
function trackHtml({ type, url, poster }: FeedMediaItem): TemplateResult {
  // Any type but spotify, video and audio, a missing one included, is drawn as a picture and
  // marked "image", so data-media-kind has four possible values. An empty poster leaves the
  // attribute off instead of setting it empty.
  const [kind, content] =
    type === 'spotify'
      ? [type, html`<iframe src=${url} title="Player" loading="lazy" allow=${FRAME_RIGHTS}></iframe>`]
      : type === 'video'
        ? [type, html`<video class="kr-video" src=${url} poster=${poster || nothing} playsinline muted controls preload="metadata"></video>`]
        : type === 'audio'
          ? [type, html`<div class="audioFallbackVisual">KORVEL AUDIO</div><audio src=${url} controls preload="metadata"></audio>`]
          : ['image', html`<img src=${url} alt="" loading="lazy" decoding="async" />`];
  return html`<div class="postcard-track" data-media-kind=${kind}>${content}</div>`;
}

function actionsHtml(post: FeedPost): TemplateResult {
  // Only someone who can manage the post sees these numbers: 7 likes read as the face and 7 for
  // them, as the bare face for others. A null count shows as 0.
  const counted = (face: string, count: number | null) => (post.canManage ? `${face} ${count ?? 0}` : face);
  // Unlike the other counts, this one is shown to everybody.
  const comments = getUnifiedCommentCount(post.id, post.commentCount);
  return html`
    <footer class="postcard-actions">
      <div class="counts">
        <button class="countBtn" data-feed-reaction="positive" data-count="like" aria-label="Like">${counted(FACES.like, post.likeCount)}</button>
        <button class="countBtn" data-feed-reaction="negative" data-count="down" aria-label="Dislike">${counted(FACES.down, post.downCount)}</button>
        <button class="countBtn" data-feed-action="comment" data-count="comment" aria-label="Comments">🤔 ${comments}</button>
        <button class="countBtn countBtn--share" data-feed-action="share" data-count="share" aria-label="Share">${counted(FACES.share, post.shareCount)}</button>
      </div>
    </footer>
  `;
}
