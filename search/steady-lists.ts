import { render, type TemplateResult } from 'lit-html';

/** The tap itself comes a moment after the finger has left. */
const TAP_FOLLOWS_MS = 300;

let isTouched = false;
let release: ReturnType<typeof setTimeout> | undefined;
const drawn = new WeakSet<HTMLElement>();
const waiting = new Map<HTMLElement, () => void>();

/**
 * Changes an element of the page. While a finger is on the page nothing moves, so that a tap chooses what the driver
 * saw; of several changes that wait, the latest counts.
 */
export function change(element: HTMLElement, work: () => void): void {
  waiting.delete(element);
  if (isTouched) waiting.set(element, work);
  else work();
}

/** Fills a list. One that is about to change again keeps its height, or all below it would jump up and down. */
export function drawList(list: HTMLElement | null, content: TemplateResult, keepHeight = false): void {
  if (!list) return;
  change(list, () => {
    list.style.minHeight = keepHeight ? `${list.offsetHeight}px` : '';
    // What the page's markup holds until now isn't the template's to replace.
    if (!drawn.has(list)) list.replaceChildren();
    drawn.add(list);
    render(content, list);
  });
}

export function installSteadyLists(): void {
  const letGo = () => {
    isTouched = false;
    // After the tap's own work, which may draw something newer.
    setTimeout(() => {
      for (const [element, work] of [...waiting]) change(element, work);
    });
  };
  const touch = () => {
    clearTimeout(release);
    isTouched = true;
  };
  const lift = () => {
    release = setTimeout(letGo, TAP_FOLLOWS_MS);
  };
  document.addEventListener('touchstart', touch, { capture: true, passive: true });
  document.addEventListener('touchend', lift, true);
  document.addEventListener('touchcancel', lift, true);
  document.addEventListener('click', letGo, true);
}
