/**
 * Work that waits for the parsed document, run in the order in which it was asked for.
 * A page's entry runs before the document is ready, so everything it installs queues here in load order.
 */
export function whenReady(work: () => void): void {
  if (isReady()) work();
  else document.addEventListener('DOMContentLoaded', () => work(), { once: true });
}

declare global {
  interface Document {
    /** Set here, since a page that an update of the app has changed meanwhile brings its own copy of this module. */
    ktIsBuilding?: boolean;
  }
}

/** A page that is put into this window has its own beginning. Answers what to call once all of it is there. */
export function buildAnew(): () => void {
  document.ktIsBuilding = true;
  return () => {
    document.ktIsBuilding = false;
    document.dispatchEvent(new Event('DOMContentLoaded'));
    window.dispatchEvent(new Event('load'));
    window.dispatchEvent(new PageTransitionEvent('pageshow'));
  };
}

function isReady(): boolean {
  if (document.ktIsBuilding) return false;
  if (document.readyState === 'complete') return true;
  const [page] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return document.readyState !== 'loading' && (page?.domContentLoadedEventStart ?? 0) > 0;
}
