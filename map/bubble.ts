import { byId } from '../browser/dom.ts';

let hiding: ReturnType<typeof setTimeout> | undefined;

/** Shows a short text under the top bar, for some time or until it is replaced. */
function show(text: string, ms?: number): void {
  const bubble = byId('ktKorvelBubble');
  if (!bubble) return;
  bubble.textContent = text;
  bubble.style.display = 'block';
  clearTimeout(hiding);
  if (!ms) return;
  hiding = setTimeout(() => {
    if (bubble.textContent === text) clear();
  }, ms);
}

function clear(): void {
  const bubble = byId('ktKorvelBubble');
  if (!bubble) return;
  bubble.textContent = '';
  bubble.style.display = 'none';
}

export function installBubble(): void {
  window.ktBubble = window.ktShowBubble = show;
  window.ktBubbleClear = window.ktClearBubble = clear;
}
