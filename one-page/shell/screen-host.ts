import { byId } from '../../browser/dom.ts';
import { announce } from '../../browser/events.ts';
import { kt2 } from '../../browser/kt2.ts';
import './screen-host.css';
import { markNavItem } from '../../ui/nav-mark.ts';

/*
 * What the page itself adds to the screen switcher: everyone hears of a change, the bottom bar follows it, screens that
 * the switcher doesn't know open too, and the phone's own Back, a swipe and Escape close what is in front.
 */

const PREFIX = 'kt-screen-';
/** The body carries the name of the screen last shown; the map's stays there beside others. */
function frontScreen(): string {
  const active = document.querySelector<HTMLElement>('.kt-screen.active')?.dataset['screen'];
  const marked = [...document.body.classList].filter((name) => name.startsWith(PREFIX)).map((name) => name.slice(PREFIX.length));
  return active ?? marked.find((name) => name !== 'map') ?? 'map';
}

const isCameraOn = () => document.body.classList.contains('kt-ar-layer-active');

/** The switcher opens the screens that it lists; any other one that the page has opens by its mark on the body. */
function openUnlisted(): void {
  for (const screen of document.querySelectorAll<HTMLElement>('.kt-screen[data-unlisted]')) {
    screen.classList.toggle('active', document.body.classList.contains(PREFIX + screen.dataset['screen']));
  }
}

/** Answers what to do after every change of the body's marks. */
function screenWatcher(onChange: (screen: string) => void): () => void {
  let shown = '';
  return () => {
    openUnlisted();
    const screen = isCameraOn() ? 'ar' : frontScreen();
    if (screen === shown) return;
    shown = screen;
    markNavItem(screen);
    onChange(screen);
  };
}

/** A panel may lie on another, or lead back through a view or two of its own. */
const MOST_PANELS = 5;
/** Nobody but the driver ends a call for help, or drops what they are reporting. */
const PANELS = '[data-back]:not(.kt-sos *, #kt-hz-dismiss)';

export function closePanels(): void {
  for (let i = 0; i < MOST_PANELS; i += 1) panelCloser(PANELS)?.click();
}

const isRoutePickerOpen = () => document.body.classList.contains('kt-route-picker-active');

/** Panels over the screens mark the control that closes them with `data-back`; the last one is in front. */
const panelCloser = (controls = '[data-back]') => [...document.querySelectorAll<HTMLElement>(controls)].findLast((control) => control.checkVisibility());

/** Closes what is in front. On the map there is nothing to close, and a drive isn't ended by a slip of the thumb. */
function stepBack(): void {
  const shared = kt2();
  const closer = panelCloser();
  if (closer) closer.click();
  else if (isRoutePickerOpen()) byId('kt-rp-cancel')?.click();
  else if (isCameraOn()) shared.arStop?.();
  else if (frontScreen() !== 'map') shared.goBack?.();
  else if (shared.routeIsActive?.()) shared.hudShowToast?.('Tap End to stop the drive.');
}

const holdsBack = () => panelCloser() !== undefined || isRoutePickerOpen() || isCameraOn() || frontScreen() !== 'map' || kt2().routeIsActive?.() === true;

/** One entry of the phone's history stands for all that Back can close here. */
function keepBackHere(): () => void {
  const HELD = 'kt2-held';
  const isHeld = () => (history.state as { held?: string } | null)?.held === HELD;
  const hold = () => {
    if (holdsBack() && !isHeld()) history.pushState({ held: HELD }, '');
  };
  let isLettingGo = false;
  window.addEventListener('popstate', () => {
    if (isLettingGo) {
      isLettingGo = false;
      return;
    }
    // A sheet above has been closed, not the screen.
    if (isHeld()) return;
    stepBack();
    hold();
  });
  return () => {
    if (holdsBack()) hold();
    else if (isHeld() && !isLettingGo) {
      isLettingGo = true;
      history.back();
    }
  };
}

const SWIPE_PX = 90;
/** There the swipe is the phone's own Back. */
const EDGE_PX = 24;

/** To the right, as the screen came. Rows that scroll sideways keep their swipes. */
function closeBySwipe(): void {
  let start: { x: number; y: number } | null = null;
  document.addEventListener(
    'touchstart',
    ({ target, touches }) => {
      const at = touches[0];
      const isOwn = target instanceof Element && target.closest('.kt-screen:not([data-screen="map"])') && !target.closest('.kt-scroll-row, input');
      start = isOwn && at && at.clientX > EDGE_PX && touches.length === 1 ? { x: at.clientX, y: at.clientY } : null;
    },
    { passive: true },
  );
  document.addEventListener(
    'touchend',
    ({ changedTouches }) => {
      const end = changedTouches[0];
      if (!start || !end) return;
      const [x, y] = [end.clientX - start.x, end.clientY - start.y];
      start = null;
      if (x > SWIPE_PX && Math.abs(y) < x / 2) kt2().goBack?.();
    },
    { passive: true },
  );
}

/** The next turn, which is on top of all that lies over the map, leads back to it. */
function openMap(): void {
  closePanels();
  if (isRoutePickerOpen()) byId('kt-rp-cancel')?.click();
  kt2().screenShow?.('map');
}

/** A dialogue above sees to it by itself. */
function closeByEscape(): void {
  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape' && !document.querySelector('dialog:modal')) panelCloser()?.click();
  });
}

export function installScreenHost(): void {
  kt2().closePanels = closePanels;
  byId('kt-next-turn')?.addEventListener('click', openMap);
  const lookAtScreen = screenWatcher((screen) => announce('kt-screen-change', { screen }));
  const refreshBack = keepBackHere();
  new MutationObserver(() => {
    lookAtScreen();
    refreshBack();
  }).observe(document.body, { attributeFilter: ['class'], childList: true });
  // Panels that are always there open and close by a tap.
  document.addEventListener('click', () => setTimeout(refreshBack));
  lookAtScreen();
  closeBySwipe();
  closeByEscape();
  kt2().on?.('route:started', closePanels);
}
