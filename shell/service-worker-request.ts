/** Asks for the site's worker once the page has loaded. Where the head lock ran, the request registers nothing. */
export function requestServiceWorker(): void {
  if (!('serviceWorker' in navigator)) return;
  window.addEventListener('load', () => {
    navigator.serviceWorker
      .register('/sw.js')
      .then((registration) => console.log('[KT] Service worker registered:', registration.scope))
      .catch((error: unknown) => console.warn('[KT] Service worker registration failed:', error));
  });
}
