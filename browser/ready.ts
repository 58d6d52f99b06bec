/**
 * Work that waits for the parsed document, run in the order in which it was asked for.
 * A page's entry runs before the document is ready, so everything it installs queues here in load order.
 */
export function whenReady(work: () => void): void {
  if (isReady()) work();
  else document.addEventListener('DOMContentLoaded', () => work(), { once: true });
}

function isReady(): boolean {
  if (document.readyState === 'complete') return true;
  const [page] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return document.readyState !== 'loading' && (page?.domContentLoadedEventStart ?? 0) > 0;
}
