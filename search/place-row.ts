import { html, nothing, type TemplateResult } from 'lit-html';
import { chooseDestination } from './choose-destination.ts';
import type { PlaceItem } from './place.ts';
import { distanceText, kindText, placeIcon } from './place-labels.ts';

/** A place in any list of the page. A tap anywhere on it chooses the place. */
export function placeRow(place: PlaceItem, note = ''): TemplateResult {
  const kind = kindText(place);
  // A place without an address carries its type there.
  const address = place.address === place.type ? '' : place.address;
  return html`<button class="kt-list-item" @click=${() => void chooseDestination(place)}>
    <span class="kt-list-icon" aria-hidden="true">${placeIcon(place)}</span>
    <span class="kt-list-body">
      <span class="kt-list-name">${place.name || 'Result'}</span>
      <span class="kt-list-meta">${address || kind}${note ? html`<span class="kt-list-note">${note}</span>` : nothing}</span>
    </span>
    <span class="kt-list-figures">
      <span class="kt-list-dist">${distanceText(place)}</span>
      <span class="kt-list-kind">${address ? kind : ''}</span>
    </span>
    <span class="kt-list-arrow" aria-hidden="true">›</span>
  </button>`;
}

export const placeRows = (places: PlaceItem[]): TemplateResult => html`${places.map((place) => placeRow(place))}`;
