/*
 * Turns a report of the Eye into a feed card. Each part that the record lacks falls back to a
 * fixed text, or to the loop for the picture, so a report with empty fields still fills its card.
 */
import { html, type TemplateResult } from 'lit-html';
import { addressIn } from './card-media.ts';
import { loopVideo } from './card-parts.ts';
import { type FeedRecord, textOf } from './record.ts';

/** What the Eye sees while it has no picture of its own to show. */
const EYE_LOOP = '/assets/korvel-eye/korvel-eye-loop';
/**
 * No class is passed, so the tap listener in `feed-actions.ts`, which looks for `kt-loop-video`,
 * doesn't toggle its sound.
 */
export const eyeLoop = () => loopVideo(`${EYE_LOOP}.mp4`, `${EYE_LOOP}.jpg`);

/**
 * `detail` may be a plain text or a template, as lit-html renders both.
 */
export const eyeStatus = (status: string, detail: unknown): TemplateResult =>
  html`<div class="eye-status"><i></i>${status}<span>|</span>${detail}</div>`;

/** What the Eye has seen by itself. */
export function reportCard(report: FeedRecord): TemplateResult {
  // The first field with an address that a page may load wins.
  const picture = addressIn(report, ['image', 'imageUrl', 'mediaUrl', 'evidenceImageUrl']);
  const note = 'Watching for road changes, hazards, traffic patterns, weather, construction, and map consistency.';
  return html`<article class="eye-report">
    <div class="eye-picture">${picture ? html`<img src=${picture} alt="Korvel Eye" loading="lazy" decoding="async" />` : eyeLoop()}</div>
    <div class="who">
      <div class="eye-title">${textOf(report, 'title', 'label') || 'Korvel Eye Observation'} <span class="badge">AI</span></div>
      <p class="eye-text">${textOf(report, 'description', 'note') || note}</p>
      ${eyeStatus(textOf(report, 'statusLabel', 'status') || 'KORVEL EYE ONLINE', textOf(report, 'subStatus', 'detail', 'sourceLabel') || 'Comparing live data')}
    </div>
  </article>`;
}
