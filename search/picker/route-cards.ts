/*
 * Draws either the route cards or a single status line into the same list element through
 * lit-html, so each takes the place of the other. A status holds the list at its height, and
 * showing cards releases it.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { differenceText, minutesText, type NoAlternate, type RouteCard } from '../../lib/route/route-option.ts';

/** About the height of three cards. */
const ROOM_PX = 268;

export type Card = RouteCard | NoAlternate;

/**
 * Undefined counts as no route, so a card read from an index past the end can be tested as it is.
 */
export const isRoute = (card: Card | undefined): card is RouteCard =>
  card !== undefined && !('_noAlternatePlaceholder' in card);

/** One line in place of the routes. */
export function showStatus(content: TemplateResult | string): void {
  const list = byId('kt-live-routes-list');
  if (!list) return;
  // What stands below the routes stays under the finger while they are found.
  list.style.minHeight = `${list.offsetHeight || ROOM_PX}px`;
  render(html`<p class="kt-status">${content}</p>`, list);
}

export function showCards(cards: Card[], selectedIndex: number, select: (index: number) => void): void {
  const list = byId('kt-live-routes-list');
  // Every card is compared with the first real route, not with the selected one, so a tap leaves
  // the differences unchanged.
  const first = cards.find(isRoute);
  if (!list || !first) return;
  // The index counts placeholders too: it is a position in cards, as select expects.
  const rows = cards.map((card, i) => {
    if (!isRoute(card)) return html`<div class="kt-route-card kt-route-none">${card.name}</div>`;
    const difference = differenceText(card, first);
    return html`<button
      class="kt-route-card ${i === selectedIndex ? 'selected' : ''}"
      aria-pressed=${i === selectedIndex}
      @click=${() => select(i)}
    >
      <span class="kt-route-what">
        <strong>${card.name}</strong>
        <small>${card.apart}</small>
      </span>
      <span class="kt-route-length">
        <strong>${minutesText(card.duration)}</strong>
        <span>${card.distance} mi</span>
        ${difference ? html`<span class="kt-route-difference">${difference}</span>` : nothing}
      </span>
    </button>`;
  });
  render(rows, list);
  list.style.minHeight = '';
}
