/*
 * Builds a card from a capture, a headline and a list of buttons, puts it on the page and returns
 * a handle that tells whether it still stands and can change its headline. The caller decides what
 * the buttons do. Each tap on one, the cross included, first covers the page for a moment, then
 * removes the card, then runs the caller's action. The driver's speed is looked at once, on
 * opening, and a tap elsewhere on the card raises it.
 */
import { html, nothing, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import type { CaptureBundle } from './evidence.ts';
import { coverFromSecondTap } from './second-tap.ts';
import './confirm-card.css';

export interface CardButton {
  label: string;
  /** What else it does. */
  note?: string;
  action: 'dismiss' | 'confirm' | 'save' | 'post';
  act: () => void;
}

/** From here on the card leaves the road in view until the driver taps it. */
const DRIVING_MPH = 5;
const MAIN_ACTIONS = new Set(['confirm', 'post']);

export interface OpenCard {
  isOpen: () => boolean;
  retitle: (line: string) => void;
}

/** Shows what was captured and what will happen with it. One card an id: a new one replaces the old. */
export function compactCard(id: string, bundle: CaptureBundle, line: string, buttons: CardButton[], onClose: () => void): OpenCard {
  // Either sign is enough, and it settles title, subtitle, chip and style together.
  const isHazard = /hazard/i.test(id) || bundle.kind === 'hazard';
  const title = document.createElement('h2');
  // "Create post: Sunset" becomes "Sunset"; a bare "Create post:" leaves nothing and takes the
  // fallback.
  const titleOf = (line: string) =>
    isHazard ? line.trim() || 'Hazard report' : line.replace(/^create post:\s*/i, '') || 'Captured on Korvel Tambo';
  // The heading goes into the template as an element, so new text shows without rendering again.
  const retitle = (line: string) => void (title.textContent = titleOf(line));
  retitle(line);
  const subtitle = isHazard
    ? 'Korvel Eye report preview'
    : /^save privately/i.test(line)
      ? 'Private trip memory'
      : 'Road Feed postcard preview';

  // The replaced card goes without its onClose, so what its opener holds is not released here.
  byId(id)?.remove();
  const card = document.createElement('section');
  card.id = id;
  // An unknown speed counts as standing still, and 5 mph itself is not yet driving.
  const isDriving = (kt2().currentSpeedMph ?? 0) > DRIVING_MPH;
  card.className = `kt-confirm-card ${isHazard ? 'hazard' : ''} ${isDriving ? 'low' : ''}`;
  card.addEventListener('click', () => card.classList.remove('low'));
  const onTap = (act: () => void) => (event: Event) => {
    // The page routes taps by their action names; these have handlers of their own.
    event.stopPropagation();
    coverFromSecondTap();
    // The card must be gone before the action runs, since that may open another with the same id.
    card.remove();
    act();
  };
  const media = bundle.video
    ? html`<video src=${bundle.video} poster=${bundle.image || nothing} autoplay muted loop playsinline .muted=${true}></video>`
    : bundle.image
      ? html`<img src=${bundle.image} alt="" />`
      : nothing;
  render(
    html`${media}
      <div class="kt-confirm-shade"></div>
      <span class="kt-confirm-chip">${isHazard ? 'Hazard Report' : 'Korvel Post'}</span>
      <button class="kt-confirm-close" data-back aria-label="Close" @click=${onTap(onClose)}>×</button>
      <div class="kt-confirm-text">${title}<p>${subtitle}</p></div>
      <div class="kt-confirm-actions">
        ${buttons.map(
          ({ label, note, action, act }) => html`<button
            class=${MAIN_ACTIONS.has(action) ? 'main' : ''}
            data-action=${action}
            @click=${onTap(act)}
          >
            ${label || 'OK'}${note ? html`<small>${note}</small>` : nothing}
          </button>`,
        )}
      </div>`,
    card,
  );
  document.body.append(card);
  coverFromSecondTap();
  return { isOpen: () => card.isConnected, retitle };
}
