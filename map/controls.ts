import { pageAddress, plainAddress } from '../browser/page/addresses.ts';
import { byId } from '../browser/dom.ts';
import { emergencyCall } from '../browser/emergency-call.ts';
import { kt2 } from '../browser/kt2.ts';
import { leaveFor } from '../browser/page/leave-page.ts';
import { driverPlace } from '../browser/weak-signal.ts';
import { recenter } from './follow-camera.ts';

async function open(name: string, address: string): Promise<void> {
  const isLeaving = await leaveFor(address);
  if (!isLeaving) window.ktBubble?.(`No connection for ${name}. Tap again when you're back online.`, 4000);
}

const goSearch = () => open('Search', pageAddress('search-v2'));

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
  const onClick = (id: string, act: (event: MouseEvent) => void) => byId(id)?.addEventListener('click', act);
  const leadTo = (id: string, name: string, address: string) =>
    onClick(id, (event) => {
      event.preventDefault();
      void open(name, address);
    });
  leadTo('ktSettingsBtn', 'Settings', plainAddress('settings'));
  leadTo('ktProfileBtn', 'Profile', plainAddress('profile'));
  onClick('ktCenterBtn', recenter);
  onClick('ktSosBtn', (event) => {
    event.preventDefault();
    const { address, number } = emergencyCall(driverPlace());
    if (confirm(`Call ${number}?`)) location.href = address;
  });
}

/** The click actions only know the chase camera, which this page lacks. */
export function installRecenterCommand(): void {
  kt2().mapRecenter = recenter;
}
