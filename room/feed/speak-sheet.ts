/*
 * Shows the comments kept for one post in a sheet over the page, and takes new comments, replies
 * and reactions. The sheet is built when first needed and then used again: its dataset holds the
 * post, mode and user of the latest opening, and the dataset of its textarea holds the comment
 * that is being answered. One click listener passes presses on. Changes go through the device
 * store, and the list is drawn from what the store then holds. Opening adds a history entry, which
 * closing by button takes back.
 */
import './speak-sheet.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { elementOf } from '../element.ts';
import { modeLook } from './mode-looks.ts';
import { normalizeFeedSpeakPiece, pieceHtml } from './speak-list.ts';
import { getUnifiedCommentCount, isSeen, piecesIn, readFeedSpeakPiecesStore, type SpeakPiece, writeFeedSpeakPiecesStore } from './speak-pieces.ts';
import { feedViewerAvatar, feedViewerName, SHEET_ID } from './viewer.ts';

const PLACEHOLDER = 'Speak your peace...';
const FOCUS_MS = 40;

interface SheetContext {
  postId?: string;
  clipId?: string;
  mode?: string;
  user?: string;
}

// An entry outlives its sheet when the page is loaded anew, and Back would seem to do nothing.
whenReady(() => history.state?.sheet === SHEET_ID && history.back());

const inputOf = (sheet: HTMLElement) => sheet.querySelector('textarea')!;

export function openFeedSpeakSheet({ postId, clipId, mode = 'social', user = 'this post' }: SheetContext): void {
  // A deleted post takes the sheet with it.
  const sheet = byId(SHEET_ID) ?? addSheet();
  const panel = sheet.querySelector('.feedSpeakSheetPanel')!;
  // Replaces the whole class list, so the look of the mode it was opened with before goes away.
  panel.className = `feedSpeakSheetPanel mode-${modeLook('sheet', mode)}`;
  sheet.querySelector('.feedSpeakSheetSub')!.textContent = `Replying to ${user}.`;
  // An empty postId gives way to clipId. The result is the key under which the comments are
  // stored.
  const id = (postId || clipId || '').trim();
  // What Back has interrupted can be finished.
  if (id !== sheet.dataset.postId || !inputOf(sheet).value.trim()) clearInput(inputOf(sheet));
  // Must come after the comparison above, which needs the earlier post, and before the list is
  // drawn, which reads postId from here. The viewer's avatar takes its mode from here, too.
  Object.assign(sheet.dataset, { postId: id, mode, user });
  renderFeedSpeakSheetList(sheet);
  // A sheet that is open already has its entry. With a second one, Back would close the sheet and
  // leave an entry that does nothing.
  if (!sheet.classList.contains('is-open')) history.pushState({ sheet: SHEET_ID }, '');
  sheet.classList.add('is-open');
  setTimeout(() => inputOf(sheet).focus(), FOCUS_MS);
}

/** The phone's Back closes the sheet, too: each opening gives it something to go back from. */
function cancel(sheet: HTMLElement): void {
  // Cancel drops the draft and the reply mark. The popstate listener only hides the sheet, so Back
  // keeps them.
  clearInput(inputOf(sheet));
  sheet.classList.remove('is-open');
  // Without the check, closing could leave the page when the current entry isn't the sheet's.
  if (history.state?.sheet === SHEET_ID) history.back();
}

function addSheet(): HTMLElement {
  const sheet = elementOf(html`
    <div id=${SHEET_ID} class="feedSpeakSheet">
      <div class="feedSpeakSheetBackdrop" data-feed-speak-close="1"></div>
      <section class="feedSpeakSheetPanel" role="dialog" aria-label="Comments">
        <div class="feedSpeakSheetHandle"></div>
        <h2 class="feedSpeakSheetTitle">Speak your peace</h2>
        <p class="feedSpeakSheetSub"></p>
        <p class="feedSpeakSheetNote">You see only your own comments here. They stay on this device.</p>
        <div class="feedSpeakSheetList"></div>
        <textarea class="feedSpeakSheetInput" rows="2" aria-label="Comment"></textarea>
        <div class="feedSpeakSheetBtns">
          <button class="feedSpeakSheetBtn" data-feed-speak-close="1">Cancel</button>
          <button class="feedSpeakSheetBtn main" data-feed-speak-send="1">Send</button>
        </div>
      </section>
    </div>
  `);
  bindFeedSpeakSheetActions(sheet);
  // Pushing an entry fires no popstate, so opening doesn't close the sheet again at once.
  window.addEventListener('popstate', () => sheet.classList.remove('is-open'));
  document.body.append(sheet);
  return sheet;
}

/**
 * The reply mark has to go with the text: left behind, it would turn the next new comment into a
 * reply.
 */
function clearInput(input: HTMLTextAreaElement): void {
  input.value = '';
  input.placeholder = PLACEHOLDER;
  delete input.dataset.replyTo;
}

/**
 * Stores the normalized comments before drawing them, so a press on a drawn comment is looked up
 * by id among the same ones. As writing uses the current key alone, this also carries over
 * comments that were found under an older key.
 */
function renderFeedSpeakSheetList(sheet: HTMLElement): void {
  const store = readFeedSpeakPiecesStore();
  const postId = sheet.dataset.postId!;
  const kept = piecesIn(store, postId).map(normalizeFeedSpeakPiece);
  writeFeedSpeakPiecesStore(store.set(postId, kept));
  // Filtered after the write: storing the filtered list would delete what other viewers of this
  // device have said.
  const pieces = kept.filter(isSeen);
  const list = sheet.querySelector<HTMLElement>('.feedSpeakSheetList')!;
  render(pieces.length > 0 ? pieces.map(pieceHtml) : html`<p class="feedSpeakSheetEmpty">No comments yet. Start the conversation.</p>`, list);
}

/**
 * Listens on the sheet rather than on its buttons, so the list can be drawn anew without binding
 * anything again.
 */
function bindFeedSpeakSheetActions(sheet: HTMLElement): void {
  sheet.addEventListener('click', (event) => {
    const target = event.target as Element;
    // Searches upwards from what was hit, so a press on something inside a button counts for the
    // button.
    const closest = (mark: string) => target.closest<HTMLElement>(`[data-${mark}]`);
    const reaction = closest('piece-react');
    const reply = closest('piece-reply');
    if (closest('feed-speak-close')) cancel(sheet);
    else if (reaction) react(sheet, reaction.dataset.pieceId!, reaction.dataset.pieceReact === 'like' ? 'likes' : 'downs');
    else if (reply) replyTo(inputOf(sheet), reply.dataset.pieceReply!);
    else if (closest('feed-speak-send')) send(sheet);
    else return;
    // Reached only when one of the marks was hit; other clicks in the sheet keep their usual
    // effect.
    event.preventDefault();
    event.stopPropagation();
  });
}

/**
 * Only marks the input; nothing is stored until send reads the mark. Text that was typed before
 * stays.
 */
function replyTo(input: HTMLTextAreaElement, pieceId: string): void {
  input.dataset.replyTo = pieceId;
  input.placeholder = 'Reply to this comment...';
  input.focus();
}

/** Changes the comments of the sheet's post; answers whether the device keeps the change. */
function changePieces(sheet: HTMLElement, change: (pieces: SpeakPiece[]) => void): boolean {
  // Read anew for each change, because the write replaces the whole store: an older copy would
  // undo what another tab has written since.
  const store = readFeedSpeakPiecesStore();
  const postId = sheet.dataset.postId!;
  const pieces = piecesIn(store, postId).map(normalizeFeedSpeakPiece);
  // The callback must change the array in place and at once, as its result is ignored and the
  // write follows directly.
  change(pieces);
  return writeFeedSpeakPiecesStore(store.set(postId, pieces));
}

function react(sheet: HTMLElement, pieceId: string, count: 'likes' | 'downs'): void {
  changePieces(sheet, (pieces) => {
    const piece = pieces.find(({ id }) => id === pieceId);
    if (piece) piece[count] = (piece[count] || 0) + 1;
  });
  // Drawn from the store, so a reaction that could not be written doesn't show.
  renderFeedSpeakSheetList(sheet);
}

function send(sheet: HTMLElement): void {
  const input = inputOf(sheet);
  const text = input.value.trim();
  if (!text) return;
  // Here this is the id of the comment being answered, and hides the function of the same name.
  const { replyTo } = input.dataset;
  const createdAt = Date.now();
  const said = { text, user: feedViewerName(), avatar: feedViewerAvatar(), createdAt };
  const isKept = changePieces(sheet, (pieces) => {
    // The same moment gives the time and the id: 1000 would become "rs" in base 36, and the
    // comment "piece_rs".
    const id = createdAt.toString(36);
    if (replyTo) pieces.find((piece) => piece.id === replyTo)?.replies.push({ id: `reply_${id}`, ...said });
    else pieces.push({ id: `piece_${id}`, ...said, likes: 0, downs: 0, replies: [] });
  });
  // What the device can't keep stays where it can be copied.
  if (!isKept) return alert('Not saved: this device is out of storage.');
  clearInput(input);
  renderFeedSpeakSheetList(sheet);
  showCommentCount(sheet.dataset.postId!);
}

/** The feed shows a post more than once. */
function showCommentCount(postId: string): void {
  const count = getUnifiedCommentCount(postId, 0);
  for (const card of document.querySelectorAll<HTMLElement>('[data-post-id]')) {
    // The id is compared as a value and not built into the selector, so it may contain quotes or
    // brackets.
    const button = card.dataset.postId === postId && card.querySelector('[data-count="comment"]');
    if (button) button.textContent = `🤔 ${count}`;
  }
}
