import './debug-button-hider.css';
import { whenReady } from '../browser/page/ready.ts';

const CANDIDATES = 'button, div, span, a';
const SWEEPS_MS = [300, 1000, 2500];
const LARGEST_PX = 110;
const ROUNDED_PX = 20;
const GREEN = /\(0, 255, 0\b/;

/** What gives a developer's button away when neither its id, its classes nor its attributes do. */
export interface Look {
  position: string;
  width: number;
  height: number;
  cornerPx: number;
  background: string;
  color: string;
}

/** Told from all ids, classes and attributes of the element as one text. */
export const isMarkedForDebugging = (marks: string) => /debug|dev|diagnostic|db/i.test(marks);

export function looksLikeDebugButton({ position, width, height, cornerPx, background, color }: Look): boolean {
  const floating = ['fixed', 'absolute', 'sticky'].includes(position);
  const small = width <= LARGEST_PX && height <= LARGEST_PX;
  return floating && small && (cornerPx >= ROUNDED_PX || GREEN.test(background) || GREEN.test(color));
}

/** Nearly every element is out here, which keeps a sweep cheap. */
const readsDB = (element: Element) => element.textContent?.trim() === 'DB';

function isDebugButton(element: HTMLElement): boolean {
  const marks = [...element.attributes].map(({ name, value }) => `${name}=${value}`).join(' ');
  return isMarkedForDebugging(marks) || looksLikeDebugButton(lookOf(element));
}

function lookOf(element: HTMLElement): Look {
  const style = getComputedStyle(element);
  const { width, height } = element.getBoundingClientRect();
  const corner = Number.parseFloat(style.borderTopLeftRadius);
  return {
    position: style.position,
    width,
    height,
    cornerPx: style.borderTopLeftRadius.endsWith('%') ? (corner / 100) * width : corner,
    background: style.backgroundColor,
    color: style.color,
  };
}

function hide(element: HTMLElement): void {
  for (const [property, value] of Object.entries({
    display: 'none',
    visibility: 'hidden',
    opacity: '0',
    'pointer-events': 'none',
  })) {
    element.style.setProperty(property, value, 'important');
  }
  element.setAttribute('aria-hidden', 'true');
  element.setAttribute('data-kt-production-hidden', 'db-debug-v26');
}

/** Those that read like one but look like something else, until they are given a debug button's look. */
const doubtful = new Set<HTMLElement>();

function judge(elements: Iterable<Element>): void {
  for (const element of elements) if (element.matches(CANDIDATES) && readsDB(element)) doubtful.add(element as HTMLElement);
  try {
    for (const element of doubtful) {
      const isOver = !element.isConnected || !readsDB(element);
      if (!isOver && !isDebugButton(element)) continue;
      if (!isOver) hide(element);
      doubtful.delete(element);
    }
  } catch {
    // The next change of the page judges again.
  }
}

const sweep = () => judge(document.querySelectorAll(CANDIDATES));

/** What a change may have turned into such a button: what was added, and what the changed text stands in. */
function touchedBy(changes: MutationRecord[]): Set<Element> {
  const touched = new Set<Element>();
  for (const { target, addedNodes } of changes) {
    for (const node of addedNodes) {
      if (node instanceof Element) for (const element of [node, ...node.querySelectorAll(CANDIDATES)]) touched.add(element);
    }
    // What holds more text than that isn't one, nor is anything around it.
    let around = target instanceof Element ? target : target.parentElement;
    for (; around && (around.textContent ?? '').trim().length <= 2; around = around.parentElement) touched.add(around);
  }
  return touched;
}

/** Drivers never see the developers' "DB" buttons, whichever module adds one and whenever. */
export function installDebugButtonHider(): void {
  sweep();
  whenReady(sweep);
  for (const delay of SWEEPS_MS) setTimeout(sweep, delay);
  // Attributes aren't watched, so hiding a button starts no further sweep.
  new MutationObserver((changes) => judge(touchedBy(changes))).observe(document, { childList: true, characterData: true, subtree: true });
  console.log('[KT Production DB Debug Kill V26] active');
}
