import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';

const ANSWER_MS = 9000;
const TOAST_MS = 4000;
/** Longer than anybody waits for a reply. */
const THINKING_MS = 10_000;

let latest = '';

/** Shows what the Eye says or hears, where the page has room for it. */
export function show(text: string, ms = ANSWER_MS): void {
  latest = text;
  window.ktBubble?.(text, ms);
}

/** Takes a text away again, unless something else is shown by now. */
export function unshow(text: string): void {
  if (byId('ktKorvelBubble')?.textContent === text) window.ktBubbleClear?.();
}

/** A reply is on its way to what the driver said. */
export const showThinking = () => show(latest.startsWith('“') ? `${latest} …` : '…', THINKING_MS);

/** An answer that came second; the first is being heard, so this one stands below it. */
export function showBelow(text: string): void {
  if (!latest.includes(text)) show(latest ? `${latest}\n${text}` : text);
}

/** Until it is sent, the driver can stop it. */
export const sosCancelButton = () => byId('kt-sos-cancel');
export const isSosStarting = (): boolean => sosCancelButton() !== null;

/** It wasn't sent, and the driver reads that. */
export const isSosFailed = (): boolean => byId('kt-sos-failed') !== null;

/** A short notice, in the bubble on pages that have no toasts. */
export function toast(text: string): void {
  if (kt2().hudShowToast) kt2().hudShowToast!(text);
  // What is being said in full needs no short form beside it.
  else if (!latest.startsWith(text)) show(text, TOAST_MS);
}
