/*
 * Builds the two panels of a report: the sheet that offers the types, and the card that asks for a
 * yes. Showing either one removes its earlier copy, so there is one of each at most. Choices go
 * back through callbacks, and except for the sheet's close button a tap leaves its panel standing
 * until the caller hides it.
 */
import './hazard-report.css';
import { html, nothing, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { HAZARD_REGISTRY, typeInWords } from '../../lib/hazards/kinds.ts';
import { keepNoticesAbove } from '../../ui/notice-room.ts';
import { hazardGetEntry } from './hazard-types.ts';

const SHEET = 'kt-hazard-voice-panel';
const CARD = 'kt-hazard-confirm-popup';

export function hideHazardSheet(): void {
  byId(SHEET)?.remove();
}

/** Listens for what the driver sees, and offers the types to tap. */
export function showHazardSheet(onType: (type: string) => void, onClose: () => void): void {
  hideHazardSheet();
  const sheet = Object.assign(document.createElement('section'), { id: SHEET, className: 'kt-hz-eye-panel', role: 'dialog', tabIndex: -1 });
  sheet.setAttribute('aria-labelledby', 'ktHazardTitle');
  // The report flow looks for this attribute to hold back a card that wants to return while the
  // sheet is open.
  sheet.dataset['hazardPanel'] = '';
  // Heights repeat after five bars, from 10 to 26 px; bar 7 is 18 px high and starts 0.35 s late.
  const bar = (_: unknown, i: number) => html`<i style="height: ${10 + 4 * (i % 5)}px; animation-delay: ${i * 0.05}s"></i>`;
  const close = () => {
    hideHazardSheet();
    onClose();
  };
  render(
    html`
      <header>
        <span aria-hidden="true">👁️</span>
        <div><h2 id="ktHazardTitle">Korvel Eye</h2><span class="kt-hz-status">Listening</span></div>
        <button class="kt-hz-close" data-back aria-label="Close" @click=${close}>✕</button>
      </header>
      <div class="kt-hz-wave" aria-hidden="true">${Array.from({ length: 12 }, bar)}</div>
      <p>Say it naturally.</p>
      <div class="kt-hz-types">
        ${HAZARD_REGISTRY.map(
          ({ key, label, emoji }) =>
            html`<button data-hazard-type=${key} @click=${() => onType(key)}><span aria-hidden="true">${emoji}</span>${label}</button>`,
        )}
      </div>
    `,
    sheet,
  );
  document.body.append(sheet);
  keepNoticesAbove(sheet);
  // A section takes focus only because of its tabIndex of -1, and only once it is in the document.
  sheet.focus();
}

/** The sheet stays for a tap. */
export function showNotListening(): void {
  const status = byId(SHEET)?.querySelector('.kt-hz-status');
  if (status) status.textContent = 'Tap what you see';
  // The sheet is rendered just once, so no later render misses the removed wave. With no sheet
  // open, nothing happens.
  byId(SHEET)?.querySelector('.kt-hz-wave')?.remove();
}

export function hideConfirmCard(): void {
  byId(CARD)?.remove();
}

export function showConfirmCard(type: string, picture: string | null, onAnswer: (isConfirmed: boolean) => void): void {
  hideConfirmCard();
  const card = Object.assign(document.createElement('section'), { id: CARD });
  render(
    html`
      <div class="kt-hz-words">
        <span class="kt-hz-emoji" aria-hidden="true">${hazardGetEntry(type).emoji}</span>
        <b>${typeInWords(type)} Ahead</b><span>Report to Korvel Tambo?</span>
        ${picture ? html`<figure><img alt="" src=${picture} /><figcaption>Sent with your report</figcaption></figure>` : nothing}
      </div>
      <footer>
        <button id="kt-hz-confirm" @click=${() => onAnswer(true)}>✓ Confirm</button>
        <button id="kt-hz-dismiss" data-back @click=${() => onAnswer(false)}>✕ Dismiss</button>
      </footer>
    `,
    card,
  );
  // On a route the card goes on top of the notes of the active screen; otherwise it goes to the
  // end of the body. The query has to find the notes first, which is what the assertion below
  // relies on.
  const isDriving = document.body.classList.contains('kt-route-active') && document.querySelector('.kt-screen.active #kt-hud-notes');
  if (isDriving) byId('kt-hud-notes')!.prepend(card);
  else document.body.append(card);
}
