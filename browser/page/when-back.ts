import { whilePageLasts } from './page-life.ts';

/** Other phones of the driver may have changed something while this page was out of sight or without a connection. */
export function whenBack(look: () => void): void {
  const signal = whilePageLasts();
  document.addEventListener('visibilitychange', () => document.hidden || look(), { signal });
  window.addEventListener('online', look, { signal });
}
