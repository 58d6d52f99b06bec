/*
 * Builds the row for one song that the library, the queue and the Spotify lists share. It holds no
 * state: callers pass the texts and what a tap does, and get a template to render.
 */
import './song-row.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { playingTime, type Track } from '../lib/media/music.ts';

/** A song's picture, or a note in its place. */
export const cover = (artwork: string | null | undefined): TemplateResult | string =>
  artwork ? html`<img src=${artwork} alt="" loading="lazy" />` : '♪';

interface Row {
  title: string;
  meta: string;
  /** As text; seconds are counted here. */
  duration: string | number;
  artwork?: string | null;
  isCurrent?: boolean;
  onPlay: () => void;
  /**
   * Without it the row has no menu button.
   */
  onMenu?: () => void;
}

/**
 * The two buttons stand side by side, not one inside the other, so a tap on the menu doesn't
 * bubble into `onPlay`.
 */
export const songRow = ({ title, meta, duration, artwork, isCurrent, onPlay, onMenu }: Row): TemplateResult =>
  html`<div class="kt-song ${isCurrent ? 'current' : ''}">
    <button class="kt-list-item" @click=${onPlay}>
      <span class="kt-cover">${cover(artwork)}</span>
      <span class="kt-list-body"><span class="kt-list-name" dir="auto">${title}</span><span class="kt-list-meta">${meta}</span></span>
      <span class="kt-list-meta">${typeof duration === 'number' ? playingTime(duration) : duration}</span>
    </button>
    ${onMenu ? html`<button class="kt-song-menu" aria-label="More about ${title}" @click=${onMenu}>⋯</button>` : nothing}
  </div>`;

/**
 * Gives "Artist · Album", or the artist alone when the album is empty.
 */
export const artistAndAlbum = ({ artist, album }: Track) => (album ? `${artist} · ${album}` : artist);
