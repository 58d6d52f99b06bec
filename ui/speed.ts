import { writeText } from '../browser/dom.ts';

/** Without a fix for so long, nobody knows how fast the driver is. */
const UNKNOWN_AFTER_MS = 12_000;
/** A phone that stands may say nothing more, or drive off in a tunnel. */
const UNKNOWN_STANDING_MS = 30_000;

let forgetting: ReturnType<typeof setTimeout> | undefined;

/** Shows how fast the driver is, in whole miles per hour, until that is no longer known. */
export function showSpeed(display: Element | null, mph: number | null): void {
  clearTimeout(forgetting);
  if (!display) return;
  if (mph === null) {
    writeText(display, '--');
    return;
  }
  writeText(display, String(Math.round(mph)));
  forgetting = setTimeout(() => (display.textContent = '--'), mph > 0 ? UNKNOWN_AFTER_MS : UNKNOWN_STANDING_MS);
}
