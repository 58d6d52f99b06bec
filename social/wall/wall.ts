/*
 * Builds the wall from the lists of the feed: the strip of the Eye on top, then a tile for each
 * item, or a hint when there are no items. A timer apart from the drawing changes the last words
 * of the strip by looking up their element by id.
 */
import './wall.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { eyeLoop, eyeStatus } from '../feed/eye-report-row.ts';
import type { FeedLists } from '../feed/feed-entries.ts';
import { keBuildObservationItems } from './observation-items.ts';
import { keObservationTile } from './tile.ts';

const PHRASE_MS = 2600;
const PHRASES = [
  'Scanning roads...',
  'Comparing map data...',
  'Watching for lane closures...',
  'Monitoring construction zones...',
  'Checking weather impacts...',
  'Learning road patterns...',
  'Detecting traffic changes...',
];

/** The Eye at work, above what it has to look at. */
const korvelEyeEmptyHtml = () =>
  html`<section class="ke-strip">
    <div class="eye-picture">${eyeLoop()}</div>
    <div class="who">
      <div class="eye-title">Korvel Eye Observation Layer <span class="badge">AI</span></div>
      <p class="eye-text">Watching road changes, hazards, traffic patterns, weather, construction, and map consistency.</p>
      ${eyeStatus('KORVEL EYE ONLINE', html`<span id="keScanText">Comparing live data</span>`)}
    </div>
  </section>`;

export function wall({ posts, hazards }: FeedLists): TemplateResult {
  const items = keBuildObservationItems(posts, hazards);
  // The record itself is the key, so a tile keeps its element, and a playing video its place, as
  // long as the next drawing gets the same object.
  return html`${korvelEyeEmptyHtml()}
    <section class="ke-observation-collage ke-fluid-wall-v71">${repeat(items, ({ item }) => item, keObservationTile)}</section>
    ${items.length ? nothing : html`<p class="ke-wall-empty">Photos and videos of posts and hazards appear here.</p>`}`;
}

/** The strip's last words change as if the Eye went on to something else. */
export function rotateScanText(): void {
  // Nothing stops the interval, so this is to be called once. The index rises before it is used:
  // the first change shows 'Comparing map data...', and 'Scanning roads...' comes with the
  // seventh.
  let phrase = 0;
  setInterval(() => {
    const text = document.getElementById('keScanText');
    // The strip may not be in the page at the moment; the phrase then waits where it is.
    if (!text) return;
    phrase = (phrase + 1) % PHRASES.length;
    text.textContent = PHRASES[phrase]!;
  }, PHRASE_MS);
}
