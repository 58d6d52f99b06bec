/*
 * Builds the two kinds of tile that stand for a post, one for paid placements and one for clips,
 * and returns them for the caller to put in place. Both choose between video and picture by the
 * post's first media entry, and take their colour class from the mode's look. The paid tile also
 * says how long its placement still runs, reckoned once when it is built.
 */
import { html, nothing } from 'lit-html';
import { elementOf } from '../element.ts';
import { VIDEO_ENDINGS } from '../video-endings.ts';
import { modeLook } from './mode-looks.ts';
import type { FeedPost } from './post.ts';

/**
 * Looked up by the look that modeLook gives, not by the post's own mode. A look that is missing
 * here reads "Social".
 */
const CLIP_LABELS: Record<string, string | undefined> = { friends: 'Friends', work: 'Work', all: 'All' };

/** What a tile shows of a post: its first entry alone. */
function faceOf({ media: [first] }: FeedPost) {
  // Poster and address stand in for each other, so an entry with only one of them gives the same
  // value twice. Without any entry both are empty.
  const picture = first?.poster || first?.url || '';
  const movie = first?.url || first?.poster || '';
  return { picture, movie, isVideo: movie !== '' && (first?.type === 'video' || VIDEO_ENDINGS.tile.test(movie)) };
}

/**
 * A poster equal to the movie is no picture of its own and is left out. The muted attribute only
 * sets a default, so the property is set as well.
 */
const videoHtml = (movie: string, picture: string) =>
  html`<video src=${movie} poster=${picture === movie ? nothing : picture} .muted=${true} muted playsinline preload="metadata"></video>`;

/** A small tile for a paid placement. */
export function makeOriginalPinTile(post: FeedPost): HTMLElement {
  const { picture, movie, isVideo } = faceOf(post);
  // A picture that fails to load takes its whole card away.
  const pictureHtml = () =>
    html`<img src=${picture} alt=${post.user} loading="lazy" decoding="async" @error=${({ target }: Event) => (target as Element).closest('.pinCard')?.remove()} />`;
  return elementOf(html`
    <div class="pinCard pinCard--${modeLook('tile', post.mode)}" data-post-id=${post.id}>
      <div class="pinMedia">${isVideo ? videoHtml(movie, picture) : picture ? pictureHtml() : nothing}<span class="pinBadge">📌</span></div>
      <div class="pinMeta">
        <b class="pinUser">${post.user || 'User'}</b>
        <span class="pinLine">${post.headline || post.copy || 'Paid placement'}</span>
        <em class="pinLine">${pinBoostLabel(post)}</em>
      </div>
    </div>
  `);
}

/**
 * Empty parts are filtered out before joining, so a missing tier or end leaves no stray dot.
 */
const pinBoostLabel = (post: FeedPost) => ['📌 Boosted', post.pinTier, pinTimeRemainingLabel(post)].filter(Boolean).join(' • ');

function pinTimeRemainingLabel({ pinExpiresAt }: FeedPost): string {
  const left = Date.parse(String(pinExpiresAt)) - Date.now();
  // A missing or unreadable end says nothing, rather than "Expired".
  if (Number.isNaN(left)) return '';
  if (left <= 0) return 'Expired';
  // Rounded up, so the last 30 seconds still read "Ends in 1m". 61 minutes and 10 seconds count as
  // 62 and read "Ends in 1h 2m".
  const minutes = Math.ceil(left / 60_000);
  return minutes < 60 ? `Ends in ${minutes}m` : `Ends in ${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

/** A tall tile that opens the clip viewer; see the rail that it stands in. */
export function makeOriginalClipTile(post: FeedPost): HTMLElement {
  const { picture, movie, isVideo } = faceOf(post);
  const tone = modeLook('tile', post.mode);
  return elementOf(html`
    <div class="clipCard clipCard--${tone}" data-post-id=${post.id}>
      ${isVideo ? videoHtml(movie, picture) : html`<img src=${picture || movie} alt=${post.user} loading="lazy" decoding="async" />`}
      <div class="clipOverlay">
        <b class="clipUser">${post.user}</b>
        <span class="clipMeta">${CLIP_LABELS[tone] ?? 'Social'} • Korvel Clip</span>
      </div>
    </div>
  `);
}
