import { EMERGENCY_CALL, pageAddress, plainAddress } from '../browser/addresses.ts';
import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';
import { recenter } from './follow-camera.ts';

const ANSWER_WITHIN_MS = 4000;

/** Leaving the map without a connection would end in an empty page, and guidance with it. */
async function goSearch(): Promise<void> {
  if (await isConnected()) location.href = pageAddress('search-v2');
  else window.ktBubble?.('No connection. Search opens once there is one again.', 4000);
}

async function isConnected(): Promise<boolean> {
  if (!navigator.onLine) return false;
  return fetch('/version', { cache: 'no-store', signal: AbortSignal.timeout(ANSWER_WITHIN_MS) }).then(
    () => true,
    () => false,
  );
}

/**
 * The search button answers before anything else on the page can take the tap. Cancelling the end of a touch also
 * suppresses the click that would follow it, so one tap opens the search page once.
 */
export function installSearchButton(): void {
  window.goSearch = goSearch;
  const onTap = (event: Event) => {
    if (!(event.target instanceof Element) || !event.target.closest('#ktSearchBtn')) return;
    event.preventDefault();
    event.stopPropagation();
    void goSearch();
  };
  document.addEventListener('click', onTap, true);
  document.addEventListener('touchend', onTap, { capture: true, passive: false });
}

export function installControls(): void {
  const onClick = (id: string, act: () => void) => byId(id)?.addEventListener('click', act);
  onClick('ktSettingsBtn', () => (location.href = plainAddress('settings')));
  onClick('ktProfileBtn', () => (location.href = plainAddress('profile')));
  onClick('ktCenterBtn', recenter);
  onClick('ktSosBtn', () => {
    if (confirm('Call 911?')) location.href = EMERGENCY_CALL;
  });
}

/** The click actions only know the chase camera, which this page lacks. */
export function installRecenterCommand(): void {
  kt2().mapRecenter = recenter;
}
