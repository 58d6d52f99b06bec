/*
 * Holds back the browser's install prompt and offers it through the page's own button instead. The
 * kept event is the state that the listeners share: it arrives with `beforeinstallprompt`, is used
 * by one tap and is then dropped. The install and open buttons take turns, so one is hidden when
 * the other shows.
 */
import { byId } from '../browser/dom.ts';

/** The web view's offer to install the app; the DOM types don't know it yet. */
interface InstallOffer extends Event {
  prompt(): Promise<unknown>;
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>;
}

const START_DELAY_MS = 800;

/** Keeps the web view's install offer until the driver taps the page's own button. */
export function installOfferPage(): void {
  let offer: InstallOffer | null = null;

  const showInstall = (offered: boolean) => {
    byId('installBtn')?.toggleAttribute('hidden', !offered);
    byId('openBtn')?.toggleAttribute('hidden', offered);
  };

  window.addEventListener('beforeinstallprompt', (event) => {
    // Stops the browser from showing its own prompt, which leaves the moment to the button.
    event.preventDefault();
    offer = event as InstallOffer;
    showInstall(true);
  });

  byId('installBtn')?.addEventListener('click', async () => {
    const kept = offer;
    if (!kept) return;
    try {
      await kept.prompt();
      const { outcome } = await kept.userChoice;
      // A dismissed offer leaves the driver on this page.
      if (outcome === 'accepted') setTimeout(() => location.assign('/kt'), START_DELAY_MS);
    } finally {
      // An event can prompt just once, so it is dropped whatever the outcome, even when `prompt()`
      // throws; another tap needs a new event.
      offer = null;
      showInstall(false);
    }
  });

  // Also fires for an install started from the browser's own menu, without a tap on the button.
  window.addEventListener('appinstalled', () => {
    showInstall(false);
    const open = byId('openBtn');
    if (open) open.textContent = '✅ Korvel Tambo Installed — Open App';
  });

  // Safari on iPhones doesn't send `beforeinstallprompt`, so a hint takes the button's place
  // there, unless the page already runs as an installed app.
  const isApplePhone = /iphone|ipad|ipod/i.test(navigator.userAgent);
  const isInstalled = matchMedia('(display-mode: standalone)').matches || 'standalone' in navigator && navigator.standalone === true;
  byId('iosHint')?.toggleAttribute('hidden', !isApplePhone || isInstalled);
}
