/*
 * Completes stored comments and draws them as lit templates. normalizeFeedSpeakPiece fills in who
 * wrote a piece and its replies, and pieceHtml then relies on replies being an array. The buttons
 * carry only data attributes, so whoever shows the pieces has to listen for their clicks.
 */
import { html, type TemplateResult } from 'lit-html';
import { ageLabel } from '../../lib/ages.ts';
import { recordOf } from '../fields.ts';
import { currentViewerUserId } from '../session.ts';
import { resolveAvatar } from './pictures.ts';
import { isSeen, type SpeakPiece, type SpeakReply } from './speak-pieces.ts';
import { feedViewerAvatar, feedViewerName } from './viewer.ts';

const NEUTRAL_AVATAR = '/uploads/optimized/default-avatar-neutral.webp';

/** Older pages kept comments without the viewer's name, picture and id. What somebody else wrote stays as it is. */
export function normalizeFeedSpeakPiece(piece: unknown): SpeakPiece {
  if (!isSeen(piece)) return piece as SpeakPiece;
  const { replies } = recordOf(piece);
  const signed = withAuthor(piece);
  // The id is added only when the name, filled in or stored, is the viewer's. Otherwise this is
  // false, and spreading false adds nothing.
  const userId = signed.user === feedViewerName() && currentViewerUserId();
  // userId stands before signed, so an id that the piece already has wins.
  return { ...(userId && { userId }), ...signed, replies: (Array.isArray(replies) ? replies : []).map(withAuthor) } as SpeakPiece;
}

function withAuthor(piece: unknown): SpeakReply {
  const fields = recordOf(piece) as unknown as SpeakReply;
  const isUnnamed = !fields.user || fields.user === 'You';
  // The neutral picture counts as none and gives way to the viewer's own.
  const isUnseen = !fields.avatar || String(fields.avatar).includes('default-avatar-neutral.webp');
  return { ...fields, ...(isUnnamed && { user: feedViewerName() }), ...(isUnseen && { avatar: feedViewerAvatar() }) };
}

/**
 * once keeps a neutral picture that fails as well from setting itself again without end.
 */
const avatarHtml = (address: string) =>
  html`<img src=${address} alt="" @error=${{ handleEvent: (event: Event) => void ((event.target as HTMLImageElement).src = NEUTRAL_AVATAR), once: true }} />`;

const wordsHtml = ({ user, createdAt, text }: SpeakReply) => html`
  <b>${user || 'User'}</b> <small>${ageLabel('comment', createdAt) || 'just now'}</small>
  <p class="feedSpeakBubble">${text}</p>
`;

/**
 * The piece's picture goes through resolveAvatar and can fall back to the social one, while a
 * reply without a picture gets the neutral one.
 */
export const pieceHtml = (piece: SpeakPiece): TemplateResult => html`
  <article class="feedSpeakPiece">
    ${avatarHtml(resolveAvatar({ ...piece }, 'social'))}
    <div>
      ${wordsHtml(piece)}
      <button data-piece-react="like" data-piece-id=${piece.id}>😉 ${piece.likes || 0}</button>
      <button data-piece-react="down" data-piece-id=${piece.id}>😮‍💨 ${piece.downs || 0}</button>
      <button data-piece-reply=${piece.id}>🤔 Reply</button>
      ${piece.replies.map(
        (reply) => html`<div class="feedSpeakReply">${avatarHtml(reply.avatar || NEUTRAL_AVATAR)}<div>${wordsHtml(reply)}</div></div>`,
      )}
    </div>
  </article>
`;
