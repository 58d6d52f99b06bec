import { isPushWorker } from '../browser/push-worker.ts';

/**
 * No page may come from an old worker's cache: a driver would see yesterday's app. Removes every service worker
 * registration and every cache of the site, in the background; a web view without either has nothing to remove.
 */
export function removeWorkersAndCaches(): void {
  const ignore = () => {};
  if ('serviceWorker' in navigator) {
    navigator.serviceWorker
      .getRegistrations()
      .then((registrations) => registrations.filter((one) => !isPushWorker(one)).forEach((one) => one.unregister().catch(ignore)))
      .catch(ignore);
  }
  if ('caches' in window) {
    caches
      .keys()
      .then((names) => names.forEach((name) => caches.delete(name).catch(ignore)))
      .catch(ignore);
  }
}
