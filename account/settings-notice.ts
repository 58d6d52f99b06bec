/*
 * Shows a text for two seconds; each call restarts the shared timer, so an earlier notice can't
 * cut a later one short.
 */
import { byId } from '../browser/dom.ts';

const SHOWN_MS = 2000;

let hiding: ReturnType<typeof setTimeout> | undefined;

/** A short notice above the bottom bar. */
export function ktToast(text: string): void {
  const notice = byId('ktToast');
  if (!notice) return;
  notice.textContent = text;
  notice.classList.add('show');
  clearTimeout(hiding);
  hiding = setTimeout(() => notice.classList.remove('show'), SHOWN_MS);
}
