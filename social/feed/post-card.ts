/*
 * Builds the card of a driver's post for whoever holds the given device id. Comparing that id with
 * the post's owner decides between the tools to edit and delete and the button to connect, so a
 * card never has both. The remaining parts fall back from specific fields to general ones, and
 * leave out a caption or destination that isn't there.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { ageLabel } from '../../lib/ages.ts';
import { avatar } from '../../ui/avatar.ts';
import { actionRow, mediaBlock, placeLine, takeMeThere } from './card-parts.ts';
import { locationLine, placeName } from './location-line.ts';
import { asText, type FeedRecord, firstSet, isPresent, postId, textOf } from './record.ts';

const OWNER_FIELDS = ['posterId', 'posterDeviceId', 'deviceId', 'userId', 'posterUserId', 'reporterId'];
const PICTURE_FIELDS = [
  'avatar',
  'avatarUrl',
  'posterAvatarUrl',
  'reporterAvatarUrl',
  'avatarBase64',
  'posterAvatarBase64',
  'reporterAvatarBase64',
];
const DATE_LENGTH = 10;

export const ownerId = (post: FeedRecord) => textOf(post, ...OWNER_FIELDS);
/**
 * Without the check for an empty id, a post that names no owner would belong to a device that has
 * no id.
 */
const isOwnPost = (post: FeedRecord, deviceId: string): boolean => deviceId !== '' && ownerId(post) === deviceId;

function posterName(post: FeedRecord): string {
  const name = asText(post['displayName']);
  return (name !== 'Driver' && name) || textOf(post, 'posterLabel') || 'Driver';
}

/**
 * When there is no age label, the date part is shown: '2026-06-05T12:00:00Z' becomes 2026-06-05.
 */
const ageLine = ({ createdAt }: FeedRecord) => ageLabel('roadCard', createdAt) || asText(createdAt).slice(0, DATE_LENGTH) || 'Road post';

function destination(post: FeedRecord) {
  if (!firstSet(post, ['destinationEnabled', 'locationShared'])) return nothing;
  // A destination coordinate of 0 counts as given; only a missing, null or empty one falls back to
  // the post's own position.
  const part = (own: string, general: string) => (isPresent(post[own]) ? post[own] : post[general]);
  // With the label and the caption both 'Fog ahead', a post on Canal Road in Salem is named 'Canal
  // Road, Salem'.
  const label = textOf(post, 'destinationLabel');
  // A caption says what is there, and makes no name for a place to arrive at.
  const name = label === asText(post['caption']) ? placeName(post) || label : label || placeName(post);
  return takeMeThere(part('destinationLat', 'lat'), part('destinationLng', 'lng'), name);
}

const postOwnerToolsHtml = (id: string) =>
  html`<div class="owner-tools">
    <button data-edit-post-id=${id}>Edit post</button>
    <button class="danger" data-delete-post-id=${id}>Delete post</button>
  </div>`;

/** How the driver stands to the one who posted, and the way to know each other. */
function connectButton(post: FeedRecord): TemplateResult | typeof nothing {
  const standing = post['connection'];
  const id = ownerId(post);
  // Without an owner there is nobody to connect with, and a settled standing, whether yes or no,
  // needs no button.
  if (!id || standing === 'connected' || standing === 'declined') return nothing;
  if (standing === 'asked') return html`<button class="connect" disabled>Requested</button>`;
  // 'asking' means that the other driver has asked, so the same button accepts. It carries the
  // ownerId by which showConnection later finds all posts of that driver.
  return html`<button class="connect" data-connect-id=${id}>${standing === 'asking' ? 'Accept' : 'Connect'}</button>`;
}

/** What a driver has posted. */
export function postCard(post: FeedRecord, deviceId: string): TemplateResult {
  const name = posterName(post);
  const place = locationLine(post);
  const id = postId(post);
  const isOwn = isOwnPost(post, deviceId);
  const caption = asText(post['caption']);
  return html`<article class="card post-card">
    <header>
      ${avatar(name, firstSet(post, PICTURE_FIELDS))}
      <div class="who">
        <div class="post-head-name">${name} <span class="badge">RIDE</span></div>
        ${placeLine(place)}
        <div class="age">${ageLine(post)}</div>
      </div>
      ${isOwn ? nothing : connectButton(post)}
    </header>
    ${mediaBlock(post)} ${isOwn ? postOwnerToolsHtml(id) : nothing}
    ${actionRow({ type: 'ride_post', id, likes: post['likes'], dislikes: post['dislikes'], comments: post['commentCount'] })}
    ${caption ? html`<div class="post-info"><p class="desc" dir="auto">${caption}</p></div>` : nothing} ${destination(post)}
  </article>`;
}
