import { html, type TemplateResult } from 'lit-html';
import { kt2 } from '../../browser/kt2.ts';
import { addressOf, type GivenPlace, nameOf } from './place.ts';

interface Look {
  icon: string;
  /** The icon's ground. */
  colour: string;
  /** Miles, one decimal; without them the row shows an arrow. */
  miles?: number;
}

function choose(place: GivenPlace): void {
  const shared = kt2();
  const asksFor = shared._pendingSaveType;
  const hasSearched = document.querySelector<HTMLInputElement>('[data-search-input]')?.value.trim();
  // Home may have been touched by accident, on the way to somewhere else.
  if (asksFor && !hasSearched && !confirm(`Save ${nameOf(place)} as your ${asksFor} address?`)) shared._pendingSaveType = null;
  void shared.searchSelectPlace?.(place);
}

/** A place in any list of the search screen. */
export const placeRow = (place: GivenPlace, { icon, colour, miles }: Look): TemplateResult =>
  html`<button class="kt-list-item kt-search-result" @click=${() => choose(place)}>
    <span class="kt-list-icon kt-search-result-icon ${colour}" aria-hidden="true">${icon}</span>
    <span class="kt-list-body kt-search-result-body">
      <span class="kt-list-name kt-search-result-name">${nameOf(place)}</span>
      <span class="kt-list-meta kt-search-result-address">${addressOf(place)}</span>
    </span>
    ${miles === undefined
      ? html`<span class="kt-list-arrow kt-search-result-arrow" aria-hidden="true">↗</span>`
      : html`<span class="kt-search-result-meta"><span class="kt-search-result-distance">${miles.toFixed(1)} mi</span></span>`}
  </button>`;
