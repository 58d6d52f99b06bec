/** Other phones of the driver may have changed something while this page was out of sight or without a connection. */
export function whenBack(look: () => void): void {
  document.addEventListener('visibilitychange', () => document.hidden || look());
  window.addEventListener('online', look);
}
