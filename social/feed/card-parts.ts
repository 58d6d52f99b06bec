/*
 * Builds the pieces that feed cards are made of: media, place, reactions and the way to a place.
 * `mediaBlock` lets `cardMedia` choose from the record's fields, and `piecesOf` turns that choice
 * into markup. Nothing here handles a tap: the data attributes carry the action, target or
 * coordinates to the listener in `feed-actions.ts`, so renaming one means changing both.
 */
import './cards.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { type CardMedia, cardMedia } from './card-media.ts';
import { asText, type FeedRecord } from './record.ts';

/** A video that is seen plays, silent until it is tapped: see `seen-videos.ts`. */
export const loopVideo = (address: string, poster: string, className = ''): TemplateResult =>
  html`<video class=${className} src=${address} poster=${poster || nothing} muted .muted=${true} loop playsinline preload="none"></video>`;

export function mediaBlock(record: FeedRecord): TemplateResult | typeof nothing {
  const media = cardMedia(record);
  return media ? html`<div class="card-media ${media.image && media.video ? 'bundle' : ''}">${piecesOf(media)}</div>` : nothing;
}

/**
 * The pair must be tested first, since a bundle has a video too. The class `media` on a single
 * video or picture is how the comment view finds what to preview.
 */
function piecesOf({ image, video, poster }: CardMedia): TemplateResult {
  if (image && video) return bundleMediaHtml({ image, video, poster });
  if (video) return loopVideo(video, poster, 'media kt-loop-video');
  return html`<img class="media" src=${image} alt="Photo of the road" loading="lazy" decoding="async" />`;
}

/** The still on the left, the moving picture on the right. */
const bundleMediaHtml = ({ image, video, poster }: CardMedia) =>
  html`<img src=${image} alt="Still frame" loading="lazy" decoding="async" />${loopVideo(video, poster, 'kt-loop-video')}`;

export const placeLine = (place: string): TemplateResult => html`<div class="place">📍 ${place || 'Resolving location...'}</div>`;

/**
 * The number 0 and a missing count both give an empty text, so a button shows a number only once
 * there is something to count.
 */
const countText = (value: unknown) => (value ? asText(value) : '');

/**
 * The counts come straight from a record, hence `unknown`. `type` ends up in `data-target-type`,
 * from where it goes to the backend and chooses the word in a shared link.
 */
interface Reactions {
  type: 'ride_post' | 'hazard_report';
  id: string;
  likes: unknown;
  dislikes: unknown;
  comments: unknown;
}

/** What drivers do with a post or hazard. The marks tell `feed-actions.ts` what was tapped. */
export const actionRow = ({ type, id, likes, dislikes, comments }: Reactions, last: unknown = nothing): TemplateResult =>
  html`<div class="actions" data-target-type=${type} data-target-id=${id}>
    <button data-action="like">♡ Like<span data-count="like">${countText(likes)}</span></button>
    <button data-action="dislike">👎 Dislike<span data-count="dislike">${countText(dislikes)}</span></button>
    <button data-action="comment">◯ Comment<span data-count="comment">${countText(comments)}</span></button>
    <button data-action="share">↗ Share<span></span></button>
    ${last}
  </div>`;

/**
 * Both coordinates are needed; with either one missing or 0 there is no button.
 */
export const takeMeThere = (lat: unknown, lng: unknown, name: string): TemplateResult | typeof nothing =>
  lat && lng
    ? html`<button class="kt-button quiet go" data-go-lat=${asText(lat)} data-go-lng=${asText(lng)} data-go-name=${name}>Take me there 📍</button>`
    : nothing;
