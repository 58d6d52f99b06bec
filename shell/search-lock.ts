import { removeWorkersAndCaches } from './clean-runtime.ts';

/** Runs from the search page's head before anything else is asked for: search must always run on the served files. */
try {
  removeWorkersAndCaches();
  if ('serviceWorker' in navigator) {
    navigator.serviceWorker.register = () => {
      console.warn('[Korvel Tambo Search] service worker registration blocked for fresh search runtime');
      return Promise.reject(new Error('search runtime blocks service worker registration'));
    };
  }
} catch {
  // The page works without it.
}
