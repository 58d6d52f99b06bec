/*
 * Fills one dialog from the data attributes of a tile and opens it as a sheet. The dialog is added
 * to the page at the first use and found by its id from then on. Closing it empties it, and the
 * next opening renders into the same element.
 */
import './viewer.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { openSheet } from '../../ui/sheet.ts';

const ID = 'ktMediaModalV78L';

/** Shows a tile's picture or video over the whole screen, with what is known about it. */
export function openViewer(tile: HTMLElement): void {
  const viewer = (document.getElementById(ID) as HTMLDialogElement | null) ?? addViewer();
  const { kind, type, title, desc } = tile.dataset;
  // The date isn't among the data attributes, so it is read from the tile's own text; a tile
  // without one just leaves it out of the line.
  const date = tile.querySelector('.ke-tile-date-v78l')?.textContent;
  render(
    html`<div class="kt-viewer-card">
      <button class="kt-viewer-close" data-close aria-label="Close">×</button>
      <div class="kt-viewer-stage">${stage(tile.dataset)}</div>
      <div class="kt-viewer-meta">${[kind, type, date].filter(Boolean).join(' · ')}</div>
      <h2>${title || 'Korvel report'}</h2>
      <p>${desc}</p>
    </div>`,
    viewer,
  );
  viewer.classList.add('active');
  openSheet(viewer);
}

function stage({ video, image, poster }: DOMStringMap): TemplateResult {
  if (video) return html`<video src=${video} poster=${poster || nothing} controls autoplay playsinline></video>`;
  // A poster can stand in for a missing image; with neither, the viewer says so in words.
  const picture = image || poster;
  return picture ? html`<img src=${picture} alt="" />` : html`<strong>Media unavailable</strong>`;
}

function addViewer(): HTMLDialogElement {
  const viewer = document.createElement('dialog');
  viewer.id = ID;
  viewer.className = 'kt-media-modal-v78l';
  viewer.setAttribute('aria-label', 'Korvel report');
  viewer.addEventListener('close', () => {
    viewer.classList.remove('active');
    // Ends any playback.
    render(nothing, viewer);
  });
  document.body.append(viewer);
  return viewer;
}
