/*
 * Puts the button that ends a route on the page's rail and does the ending. A click goes through
 * `window.ktEndRoute`, which forgets the stored route, lowers the shared `ktRouteActive` flag and
 * tells the driver. A poll of that flag each second shows or hides the button. The layer for the
 * phone's Back goes by a class on the body instead, and closing it only gives a hint.
 */
import './end-route.css';
import { html, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';
import { whenReady } from '../browser/page/ready.ts';
import { forgetRoute } from '../browser/records/route-store.ts';
import type { Layer } from '../ui/phone-back.ts';
import { showToast } from '../ui/toast.ts';

const ENDED = 'Route ended.';

/** Nobody leaves the page in the middle of a drive by the phone's Back. */
export const routeLayer: Layer = {
  isOpen: () => document.body.classList.contains('ktRouteActive'),
  close: () => showToast('Tap ✕ to end the route.'),
};

/** The driver's one control over the route being followed, on the page's rail while there is one. */
export function installEndRoute(): void {
  window.ktEndRoute = endRoute;
  whenReady(addButton);
}

function addButton(): void {
  const rail = byId('ktRightRail');
  if (!rail) {
    // Until the rail is there, neither the button nor the poll below exists, so waiting doesn't
    // pile up polls.
    setTimeout(addButton, 200);
    return;
  }
  render(
    html`<button id="ktEndRouteBtn" class="ktBtn kt-round" title="End Route" aria-label="End Route" hidden @click=${() => window.ktEndRoute?.()}>
      <svg width="26" height="26" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="3" stroke-linecap="round">
        <path d="M6 6l12 12M18 6L6 18" />
      </svg>
    </button>`,
    rail,
  );
  setInterval(() => showButton(kt2().ktRouteActive === true), 1000);
}

function showButton(shown: boolean): void {
  const button = byId('ktEndRouteBtn');
  if (button) button.hidden = !shown;
}

function endRoute(): void {
  forgetRoute();
  kt2().ktRouteActive = false;
  kt2().currentDestination = '';
  window.ktEndNav?.();
  const banner = byId('ktManeuverBanner');
  if (banner) banner.style.display = 'none';
  // Hides the button at once; the poll would take up to a second.
  showButton(false);
  window.ktSpeakOnce?.(ENDED);
  window.ktShowBubble?.(ENDED, 3000);
}
