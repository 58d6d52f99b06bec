/**
 * Work that waits for the parsed document, run in the order in which it was asked for.
 * A page's entry runs before the document is ready, so everything it installs queues here in load order.
 */
export function whenReady(work: () => void): void {
  if (isReady()) work();
  else document.addEventListener('DOMContentLoaded', () => work(), { once: true });
}

let isBuilding = false;

/** A page that is put into this window has its own beginning. Answers what to call once all of it is there. */
export function buildAnew(): () => void {
  isBuilding = true;
  return () => {
    isBuilding = false;
    document.dispatchEvent(new Event('DOMContentLoaded'));
    window.dispatchEvent(new Event('load'));
    window.dispatchEvent(new PageTransitionEvent('pageshow'));
  };
}

function isReady(): boolean {
  if (isBuilding) return false;
  if (document.readyState === 'complete') return true;
  const [page] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return document.readyState !== 'loading' && (page?.domContentLoadedEventStart ?? 0) > 0;
}
