/** An element of the page's own markup, or null where the page lacks it. */
export function byId<T extends HTMLElement = HTMLElement>(id: string): T | null {
  return document.getElementById(id) as T | null;
}

/** Writes a text only when it is new: browsers lay a page out anew for the same one, too. */
export function writeText(element: Element | null, text: string): void {
  if (element && element.textContent !== text) element.textContent = text;
}

/** Whether it takes part in the page, wherever that is scrolled to. */
export const isShown = (element: Element): boolean =>
  // eslint-disable-next-line no-restricted-properties -- Where it is missing, the rest of the line does.
  (element as Partial<Element>).checkVisibility?.() ?? element.getClientRects().length > 0;
