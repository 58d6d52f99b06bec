/** Something that lies over the page, and what the phone's Back does to it. */
export interface Layer {
  isOpen: () => boolean;
  close: () => void;
}

/** Panels mark the control that closes them with `data-back`; the last one is in front. */
export const panelCloser = (controls = '[data-back]') => [...document.querySelectorAll<HTMLElement>(controls)].findLast((control) => control.checkVisibility());

const panels: Layer = { isOpen: () => panelCloser() !== undefined, close: () => panelCloser()?.click() };

/**
 * The phone's Back closes what is in front, and leaves the page only once nothing is open: panels first, then the page's
 * own layers in this order. One entry of the phone's history stands for all of them. Escape closes panels, too.
 */
export function installPhoneBack(layers: Layer[]): void {
  const HELD = 'kt-held';
  const entry = () => history.state as { held?: string; sheet?: string } | null;
  const isHeld = () => entry()?.held === HELD;
  const front = () => [panels, ...layers].find(({ isOpen }) => isOpen());
  const address = () => (isHeld() ? location.href : null);
  // The sheet that was open when the page was loaded again isn't open any more.
  if (entry()?.sheet) history.replaceState({ held: HELD }, '');
  /** A link within the page leaves the entry, too, and asks for nothing. */
  let heldAt = address();
  let isLettingGo = false;

  const refresh = () => {
    const isOpen = front() !== undefined;
    // A sheet has an entry of its own above this one.
    if (isOpen && !isHeld() && !entry()?.sheet) history.pushState({ held: HELD }, '');
    else if (!isOpen && isHeld() && !isLettingGo) {
      isLettingGo = true;
      history.back();
    }
    heldAt = address();
  };

  window.addEventListener('popstate', () => {
    const isAsked = heldAt === location.href && !isHeld() && !isLettingGo;
    isLettingGo = false;
    if (isAsked) front()?.close();
    refresh();
  });
  const observer = new MutationObserver(refresh);
  observer.observe(document.body, { attributeFilter: ['class'], childList: true });
  // Panels that are always there may open by a word.
  for (const panel of document.querySelectorAll('section:has([data-back])')) observer.observe(panel, { attributeFilter: ['class', 'style', 'hidden'], subtree: true });
  document.addEventListener('keydown', ({ key, isComposing }) => {
    // A dialogue above sees to it by itself.
    if (key === 'Escape' && !isComposing && !document.querySelector('dialog:modal')) panelCloser()?.click();
  });
  // Menus open by a tap, which they may keep to themselves.
  document.addEventListener('click', () => setTimeout(refresh), true);
}
