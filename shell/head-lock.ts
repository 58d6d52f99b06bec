import { removeWorkersAndCaches } from './clean-runtime.ts';

/** Runs from the page's head before anything else is asked for. Each step may fail without the next one noticing. */
const BUILD_ID = 'cleanruntime_1783464865';

declare global {
  interface Window {
    KT_BUILD_ID?: string;
  }
}

function attempt(step: () => void): void {
  try {
    step();
  } catch {
    // The page works without this step.
  }
}

attempt(() => {
  window.KT_BUILD_ID = BUILD_ID;
  document.documentElement.dataset.ktBuild = BUILD_ID;
});
attempt(removeWorkersAndCaches);
attempt(() => {
  if (!('serviceWorker' in navigator)) return;
  const disabled = { scope: '/kt-disabled', unregister: () => Promise.resolve(true) };
  navigator.serviceWorker.register = () => {
    console.warn('[Korvel Tambo] service worker registration blocked for clean runtime');
    return Promise.resolve(disabled as ServiceWorkerRegistration);
  };
});
