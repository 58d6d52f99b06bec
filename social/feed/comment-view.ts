/*
 * Shows the comments on one post or hazard in a dialog and sends the driver's own. Each opening
 * has its own state in the closure of `openCommentView`, and whatever changes it calls `draw` to
 * show it. Loading and posting run side by side, so a comment can arrive before the list does;
 * `draw` merges the two. Drafts and the last refused comment live outside the view and outlast it,
 * until the page goes.
 */
import './comment-view.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { randomDigits } from '../../lib/random-digits.ts';
import { avatar } from '../../ui/avatar.ts';
import { openSheet } from '../../ui/sheet.ts';
import { askFeed, currentTamboDeviceId, currentTamboProfile, type Reply } from './driver.ts';
import { asText, type FeedRecord } from './record.ts';

/**
 * `maxlength` holds back typing only; a text that code puts into the field isn't cut.
 */
const LONGEST_COMMENT = 1000;
const PATH = 'feed/comments';

interface Target {
  type: string;
  id: string;
}

/** What was typed and not posted, by target: Back closes the view in the middle of a word, too. */
const drafts = new Map<string, string>();
/** What wasn't taken last. Sent again it is the same comment. */
let refused = { target: '', text: '', clientId: '' };

/** Shows what drivers have said about a post or hazard, and takes the driver's own words. `onPosted` is told of each comment that arrived. */
export function openCommentView({ type, id }: Target, card: Element | null, onPosted: () => void): void {
  // There is one view at a time, as its parts are found by id. An earlier one that is removed here
  // counts as closed for its late replies: see `isOpen`.
  document.getElementById('ktCommentOverlay')?.remove();
  const view = document.createElement('dialog');
  view.id = 'ktCommentOverlay';
  view.className = 'kt-sheet';
  document.body.append(view);
  const target = `${type}:${id}`;

  // This text also marks that the list is still loading: `postComment` compares with it and leaves
  // it for `loadComments` to replace.
  let notice = 'Loading comments...';
  let loaded: FeedRecord[] = [];
  /** Comments of this driver that the list may not know yet, oldest first. */
  let own: FeedRecord[] = [];
  // While this is set, the comment stands at the end of the list, the notice is hidden and nothing
  // else can be posted.
  let sending: FeedRecord | null = null;

  const draw = () => {
    // A comment posted during loading may be in the loaded list as well. With c1 and c2 loaded and
    // c2 and c3 own, the view shows c1, c2, c3. Missing ids are left out of the set, or one loaded
    // comment without an id would hide every own comment without one.
    const known = new Set(loaded.map(({ commentId }) => commentId).filter(Boolean));
    const comments = [...loaded, ...own.filter(({ commentId }) => !known.has(commentId))];
    // lit-html updates the same elements at each draw, and the template sets no value on the
    // input, so a half-typed text survives.
    render(
      html`<div>
        ${preview(card)}
        <button id="ktCommentClose" data-close aria-label="Close">×</button>
        <div class="kt-comment-head">
          <h2>${textIn(card, '.post-head-name, .name')}</h2>
          <p>${textIn(card, '.desc')}</p>
        </div>
        <div id="ktCommentList">
          ${notice && !sending ? html`<p class="kt-comment-notice">${notice}</p>` : nothing} ${comments.map((comment) => renderComment(comment))}
          ${sending ? renderComment(sending, 'Sending…') : nothing}
        </div>
        <form @submit=${submit}>
          <input
            id="ktCommentInput"
            dir="auto"
            maxlength=${LONGEST_COMMENT}
            placeholder="Add a comment..."
            aria-label="Add a comment"
            enterkeyhint="send"
            autocomplete="off"
          />
          <button id="ktCommentPost" class="kt-button" ?disabled=${sending !== null}>Post</button>
        </form>
      </div>`,
      view,
    );
  };
  const scrollToEnd = () => view.querySelector('#ktCommentList')!.lastElementChild?.scrollIntoView({ block: 'end' });
  const isOpen = () => view.isConnected;
  const input = () => view.querySelector<HTMLInputElement>('#ktCommentInput')!;
  const keepDraft = () => void drafts.set(target, input().value);

  async function loadComments(): Promise<void> {
    const query = new URLSearchParams({ targetType: type, targetId: id });
    const reply = await askFeed<Reply & { comments?: FeedRecord[] }>(`${PATH}?${query}`).catch(() => null);
    // The view may have been closed while the backend was answering; then there is nothing left to
    // draw.
    if (!isOpen()) return;
    const hasList = reply?.ok === true && Array.isArray(reply.comments);
    if (hasList) loaded = reply.comments!;
    notice = hasList ? 'No comments yet. Be the first.' : 'Could not load comments.';
    // Comments make any notice needless, so after a failed load the driver's own still show
    // without the error.
    if (loaded.length || own.length) notice = '';
    draw();
    scrollToEnd();
  }

  function submit(event: SubmitEvent): void {
    // Otherwise the browser would send the form itself and load a new page.
    event.preventDefault();
    const field = input();
    const text = field.value.trim();
    if (!text || sending) return;
    field.value = '';
    void postComment(text).then((hasArrived) => {
      if (hasArrived) return;
      // Whatever was typed meanwhile stays, too.
      field.value = [text, field.value].filter(Boolean).join(' ');
      // If the view was closed meanwhile, its draft was stored without the refused text; this
      // stores it again with it.
      keepDraft();
    });
  }

  /** Whether the comment has arrived. */
  async function postComment(text: string): Promise<boolean> {
    const { name: actorName, avatar: actorAvatar } = currentTamboProfile();
    // The id is kept only for the same words on the same target. After a changed word it is a new
    // comment with a new id.
    const clientId = refused.target === target && refused.text === text ? refused.clientId : `comment_${Date.now()}_${randomDigits(5)}`;
    sending = { actorName, actorAvatar, body: text };
    draw();
    scrollToEnd();
    const body = { targetType: type, targetId: id, actorDeviceId: currentTamboDeviceId(), ...sending, clientId };
    // A request that fails becomes a reply without `ok`, so one path below handles it together
    // with a refusal.
    const reply = await askFeed<Reply & { comment?: FeedRecord }>(PATH, { body }).catch((error: Error) => ({ detail: error.message }) as Reply);
    const hasArrived = reply?.ok === true;
    if (hasArrived) {
      refused = { target: '', text: '', clientId: '' };
      // The backend's copy is preferred because it can carry the `commentId` by which `draw` spots
      // duplicates.
      own = [...own, (reply as { comment?: FeedRecord }).comment ?? sending];
      notice = notice === 'Loading comments...' ? notice : '';
      onPosted();
    } else refused = { target, text, clientId };
    // Must be cleared before the draw, or an arrived comment would show twice: as own and as being
    // sent.
    sending = null;
    if (isOpen()) {
      draw();
      scrollToEnd();
    }
    if (!hasArrived) alert(`Comment failed: ${reply?.detail || reply?.error || 'comment_failed'}`);
    return hasArrived;
  }

  draw();
  // Only possible after the first `draw`, which creates the input.
  input().value = drafts.get(target) ?? '';
  view.addEventListener('close', () => {
    keepDraft();
    view.remove();
  });
  openSheet(view, { keepsBar: true });
  void loadComments();
}

const textIn = (card: Element | null, selector: string) => card?.querySelector(selector)?.textContent?.trim() ?? '';

function preview(card: Element | null): TemplateResult | typeof nothing {
  const media = card?.querySelector<HTMLVideoElement | HTMLImageElement>('video.media') ?? card?.querySelector<HTMLImageElement>('img.media');
  if (!media) return nothing;
  return media instanceof HTMLVideoElement
    ? html`<video
        class="kt-comment-media"
        src=${media.src}
        poster=${media.poster || nothing}
        .muted=${true}
        muted
        loop
        autoplay
        playsinline
        controls
      ></video>`
    : html`<img class="kt-comment-media" src=${media.src} alt="" />`;
}

/**
 * A `state` such as "Sending…" marks a comment that isn't posted yet. Names and bodies go in as
 * text, so markup in them shows as typed.
 */
function renderComment(comment: FeedRecord, state = ''): TemplateResult {
  const name = asText(comment['actorName']) || 'Driver';
  return html`<div class="kt-comment ${state ? 'sending' : ''}">
    ${avatar(name, comment['actorAvatar'])}
    <div>
      <strong>${name}</strong>${state ? html` <small>${state}</small>` : nothing}
      <p dir="auto">${asText(comment['body'])}</p>
    </div>
  </div>`;
}
