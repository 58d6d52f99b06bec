/*
 * Draws one card for the hazard that concerns the driver and redraws it in place on later calls.
 * The element's id carries the report's id, so the same report finds its own card again, while
 * another report first clears the old one. A card is small, full, or "here", and only the last
 * asks whether the hazard is still seen. Taps go straight to the caller's callbacks, so closing is
 * up to the caller.
 */
import './nearby-hazards.css';
import { html, nothing, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { hazardLabel } from '../../lib/hazards/kinds.ts';
import { formatFtMi } from '../map/hud-figures.ts';
import type { Approach } from './hazard-approach.ts';
import { hazardGetEntry } from './hazard-types.ts';

/** Standing beside it, a driver sees whether it is there. */
const HERE_M = 40;

export interface CardActions {
  close: () => void;
  confirm: () => void;
  clear: () => void;
}

/** Draws the card of a hazard, small while there is nothing to do yet, and takes away that of another one. */
export function drawHazardCard({ report, metres, passedAt }: Approach, isSmall: boolean, { close, confirm, clear }: CardActions): void {
  const id = `kt-hazard-alert-${report._id}`;
  const known = byId(id);
  if (!known) removeHazardCard();
  const card = known ?? Object.assign(document.createElement('section'), { id, className: 'kt-hazard-alert', role: 'group' });
  // NaN is below no number, so a report whose distance nobody knows gets here only through
  // passedAt.
  const isHere = Boolean(passedAt) || (metres !== null && metres < HERE_M);
  // Being here outweighs small: at 39 m the card is full even if the caller asks for a small one.
  card.classList.toggle('small', isSmall && !isHere);
  card.classList.toggle('here', isHere);
  const label = hazardLabel(report.type);
  card.ariaLabel = label;
  const distance = metres === null || Number.isNaN(metres) ? 'Nearby' : formatFtMi(metres);
  const picture = report.imageBase64 ? `data:image/jpeg;base64,${report.imageBase64}` : report.imageUrl;
  render(
    html`
      <header>
        <span aria-hidden="true">${hazardGetEntry(report.type || 'hazard').emoji}</span>
        <div>
          <b>${label.toUpperCase()}${isHere ? '' : ' AHEAD'}</b><br />
          ${isHere ? 'Do you still see it?' : `${distance} · ${report.streetName || 'on your route'}`}
        </div>
        <button id="kt-hz-close-${report._id}" aria-label="Close" @click=${close}>✕</button>
      </header>
      ${picture ? html`<img alt="" src=${picture} />` : nothing}
      <footer>
        <button id="kt-hz-confirm-${report._id}" @click=${confirm}>👍 STILL THERE</button>
        <button id="kt-hz-clear-${report._id}" @click=${clear}>✓ CLEARED</button>
      </footer>
    `,
    card,
  );
  // Behind a question that the driver is answering.
  if (!known) byId('ktKorvelBubble')?.before(card);
}

export function removeHazardCard(): void {
  document.querySelector('.kt-hazard-alert')?.remove();
}
