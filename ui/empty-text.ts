import './empty-text.css';
import { html, type TemplateResult } from 'lit-html';

/** What a list says while it has nothing to show. */
export const emptyText = (text: string): TemplateResult => html`<p class="kt-empty-text">${text}</p>`;

/** A way on for a driver who has found nothing. */
export interface WayOn {
  text: string;
  go: () => void;
}

/** Why a list is empty, the main thing first, and what to do about it. */
export const emptyReason = (lines: string[], ways: WayOn[]): TemplateResult =>
  html`<div class="kt-empty-reason">${lines.map(emptyText)}</div>
    <div class="kt-empty-ways">
      ${ways.map(({ text, go }) => html`<button class="kt-button quiet" @click=${go}>${text}</button>`)}
    </div>`;

/** What stands in place of a page's content: a picture, what is so, why, and a way on. */
export const emptyState = (picture: unknown, title: string, text = '', way?: WayOn): TemplateResult =>
  html`<section class="kt-card kt-empty-state">
    <span aria-hidden="true">${picture}</span>
    <h2>${title}</h2>
    ${text && html`<p>${text}</p>`} ${way && html`<button class="kt-button" @click=${way.go}>${way.text}</button>`}
  </section>`;
