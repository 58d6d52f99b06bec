/** Safari counts what a page adds to the history within ten seconds after a touch as the driver's doing. */
const COUNTS_MS = 9000;

let touchedAt = -Infinity;
for (const name of ['click', 'keydown']) {
  window.addEventListener(name, ({ isTrusted }) => isTrusted && (touchedAt = Date.now()), { capture: true });
}

/** Whether what the page does now still counts as an answer to the driver. */
export const isAnsweringTouch = () => Date.now() - touchedAt < COUNTS_MS;
