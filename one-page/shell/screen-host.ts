import { byId } from '../../browser/dom.ts';
import { announce } from '../../browser/events.ts';
import { kt2 } from '../../browser/kt2.ts';
import './screen-host.css';
import { markNavItem } from '../../ui/nav-mark.ts';
import { installPhoneBack, type Layer, panelCloser } from '../../ui/phone-back.ts';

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
const cancelRoutePicker = () => byId('kt-rp-cancel')?.click();

/** What Back closes below the panels. On the map it ends nothing: neither a recorded traffic stop nor a drive. */
const LAYERS: Layer[] = [
  { isOpen: isRoutePickerOpen, close: cancelRoutePicker },
  { isOpen: isCameraOn, close: () => kt2().arStop?.() },
  { isOpen: () => frontScreen() !== 'map', close: () => kt2().goBack?.() },
  { isOpen: () => kt2().trafficStopIsActive?.() === true, close: () => {} },
  { isOpen: () => kt2().routeIsActive?.() === true, close: () => kt2().hudShowToast?.('Tap End to stop the drive.') },
];

const SWIPE_PX = 90;
/** A swipe that begins so near to the screen's edge is the phone's own Back. */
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
  if (isRoutePickerOpen()) cancelRoutePicker();
  kt2().screenShow?.('map');
}

export function installScreenHost(): void {
  kt2().closePanels = closePanels;
  byId('kt-next-turn')?.addEventListener('click', openMap);
  const lookAtScreen = screenWatcher((screen) => announce('kt-screen-change', { screen }));
  new MutationObserver(lookAtScreen).observe(document.body, { attributeFilter: ['class'], childList: true });
  installPhoneBack(LAYERS);
  lookAtScreen();
  closeBySwipe();
  kt2().on?.('route:started', closePanels);
}
