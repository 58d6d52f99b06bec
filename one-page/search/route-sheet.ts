/*
 * Builds the panel on which a driver picks a route, and shows or hides it. The caller passes the
 * whole content on each call, and the panel keeps no state of its own: a tap only calls back, and
 * the caller shows the sheet again with the new selection. Which fields are filled in decides
 * between cards, a spinner and a failure with a retry button. While _eyeAutoNav is set, nothing is
 * shown.
 */
import './route-sheet.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import type { AdaptedRoute } from '../../lib/route/directions.ts';
import { FEET_PER_METRE, METRES_PER_MILE } from '../../lib/units.ts';

const ID = 'kt-route-picker';

/** Routes to choose from, why there are none, or neither while they are being looked for. */
interface Content {
  routes?: AdaptedRoute[];
  selected?: number;
  select?: (index: number) => void;
  start?: (index: number) => void;
  failure?: string;
  retry?: () => void;
  cancel: () => void;
}

/** By what is true of the route, not by its place in the list. */
export function labelOf(route: AdaptedRoute, routes: AdaptedRoute[]): string {
  const { routeType, tags } = route._korvel ?? {};
  // Routes that tie for the shortest time are each called Fastest, and that goes before Scenic.
  if (routes.every(({ duration }) => duration >= route.duration)) return 'Fastest';
  return routeType === 'scenic' && !tags?.includes('highway') ? 'Scenic' : 'Alternative';
}

export function durationText(seconds: number): string {
  // Rounded up before it is split, so 3541 seconds become 60 minutes and read "1h 0m", never "60
  // min".
  const minutes = Math.ceil(seconds / 60);
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

export const lengthText = (metres: number) =>
  metres >= 1609 ? `${(metres / METRES_PER_MILE).toFixed(1)} mi` : `${Math.round(metres * FEET_PER_METRE)} ft`;

/** What tells it from others that take as long: "Via Vernon Road". */
function wayOf({ _korvel }: AdaptedRoute) {
  const way = /\bvia .+/i.exec(_korvel?.name ?? '')?.[0];
  return way ? html`<small>${way}</small>` : nothing;
}

/**
 * The start button stops its click from bubbling; otherwise the article would take the same tap as
 * a choice and call select as well. The first card is the recommended one, whatever its label
 * says.
 */
const card = (route: AdaptedRoute, i: number, { routes = [], selected, select, start }: Content) => html`
  <article class="kt-rp-card ${i === selected ? 'selected' : ''}" data-idx=${i} @click=${() => select?.(i)}>
    <div class="kt-mini-route-map" data-preview-kind="search" data-idx=${i}></div>
    <div class="kt-rp-what">
      <span>${labelOf(route, routes)}${i ? nothing : html`<em>RECOMMENDED</em>`}<small>${lengthText(route.distance)}</small>${wayOf(route)}</span>
      <b>${durationText(route.duration)}</b>
    </div>
    <button
      class="kt-rp-start-btn"
      data-idx=${i}
      @click=${(event: Event) => {
        event.stopPropagation();
        start?.(i);
      }}
    >
      Start Drive
    </button>
  </article>
`;

function body(content: Content): TemplateResult {
  const { routes, failure, retry } = content;
  const isByCar = (kt2().transportMode ?? 'car') === 'car';
  // Routes win over a failure, and with neither the search counts as still running.
  if (routes) {
    const note = isByCar ? nothing : html`<p class="kt-rp-note">Roads and times are for cars.</p>`;
    return html`${note}${routes.map((route, i) => card(route, i, content))}`;
  }
  if (!failure) return html`<p class="kt-rp-status"><i class="kt-rp-spinner"></i>Finding routes…</p>`;
  return html`<p class="kt-rp-status"><span>⚠️</span><b>Route unavailable</b><small>${failure}</small></p>
    <button class="kt-button" @click=${retry}>Try again</button>`;
}

/** Lies over everything until a drive starts or the driver cancels. */
export function showSheet(name: string, content: Content): void {
  // The Eye drives off by itself.
  if (kt2()._eyeAutoNav) return;
  // The element is made once and used again, so lit-html updates what is there and a second sheet
  // never piles up.
  const sheet = byId(ID) ?? document.body.appendChild(Object.assign(document.createElement('div'), { id: ID }));
  render(
    html`<header><small>Destination</small><h1>${name}</h1></header>
      <div class="kt-rp-body">${body(content)}</div>
      <button id="kt-rp-cancel" class="kt-button quiet" @click=${content.cancel}>Cancel</button>`,
    sheet,
  );
  sheet.style.display = 'grid';
  document.body.classList.add('kt-route-picker-active');
  // Has to come after the render, which creates the boxes that the previews are drawn into. Their
  // data-idx is the position in this same array.
  if (content.routes) kt2().renderMiniRoutePreviews?.(document, content.routes);
}

export function hideSheet(): void {
  const sheet = byId(ID);
  // Only hidden: the old content stays in the element until the next showSheet renders over it.
  if (sheet) sheet.style.display = 'none';
  document.body.classList.remove('kt-route-picker-active');
}
