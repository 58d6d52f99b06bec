/*
 * Moves one screen to the front by toggling classes on the `data-screen` elements and on the body,
 * and keeps a trail for the way back. `goBack` takes the newest name off the trail and passes it
 * to the shared `screenShow` with `isBack` set, so that going back is not itself recorded. The
 * name `ar` branches off early and leaves both the active screen and the trail as they were.
 */
import { kt2, provide } from '../../browser/kt2.ts';
import { markNavItem } from '../../ui/nav-mark.ts';
import './screens.css';

const SCREENS = ['map', 'ar', 'search', 'opendrive', 'settings', 'profile', 'contacts'];
/**
 * Wider than `SCREENS`, because `screenShow` puts `kt-screen-<name>` on the body for whatever name
 * it gets; a name absent here would keep its class after the next switch.
 */
const MARKED = [...SCREENS, 'help', 'music', 'messages', 'store'];
const AR_ON = 'kt-ar-layer-active';
const SETTLE_MS = 50;
const MOST_BACK = 20;

/** The screens that the driver came through, newest last. */
const visited: string[] = [];

const screenElement = (name: string) => document.querySelector<HTMLElement>(`[data-screen="${CSS.escape(name)}"]`);

/** The name of the screen in front. */
export const shownScreen = () => document.querySelector<HTMLElement>('.kt-screen.active')?.dataset['screen'] || null;

/** The camera is no screen but a layer over the map, which the same name turns on and off. */
function flipCameraLayer(): void {
  const isOn = document.body.classList.toggle(AR_ON);
  if (isOn) setTimeout(() => kt2().arStart?.(), SETTLE_MS);
  else kt2().arStop?.();
  markNavItem(isOn ? 'ar' : 'map');
}

/**
 * Has to run before the `active` classes move, since it reads the screen still in front. Showing
 * the same screen twice adds nothing, and a 21st entry pushes out the oldest.
 */
function remember(next: string): void {
  const left = shownScreen();
  if (!left || left === next) return;
  visited.push(left);
  if (visited.length > MOST_BACK) visited.shift();
}

function addBackButton(name: string): void {
  // Runs after a delay, so `.active` makes sure that the driver is still on that screen.
  const screen = document.querySelector<HTMLElement>(`.active[data-screen="${CSS.escape(name)}"]`);
  if (!screen || screen.querySelector('.kt-page-back-btn')) return;
  const button = document.createElement('button');
  button.className = 'kt-page-back-btn';
  button.dataset['action'] = 'page-back';
  button.ariaLabel = 'Back';
  button.textContent = '‹';
  screen.style.position = 'relative';
  screen.prepend(button);
}

function screenShow(name: string, isBack = false): void {
  const { classList } = document.body;
  if (name === 'ar') {
    flipCameraLayer();
    return;
  }
  if (classList.contains(AR_ON)) {
    classList.remove(AR_ON);
    kt2().arStop?.();
  }
  if (!isBack) remember(name);
  for (const screen of SCREENS) screenElement(screen)?.classList.toggle('active', screen === name);
  classList.remove(...MARKED.map((screen) => `kt-screen-${screen}`));
  classList.add(`kt-screen-${name}`);
  classList.toggle('kt-driving-screen', name === 'map');
  classList.toggle('kt-opendrive-active', name === 'opendrive');
  classList.toggle('kt-search-active', name === 'search');
  if (name === 'opendrive') setTimeout(() => kt2().odLoadList?.(), SETTLE_MS);
  console.log('[Screen]', name);
  if (name !== 'map') setTimeout(() => addBackButton(name), SETTLE_MS);
}

/** Through whatever later modules have made of `screenShow`. */
function goBack(): void {
  const name = visited.pop() ?? 'map';
  console.log(`[Nav] goBack → ${name}`);
  kt2().screenShow?.(name, true);
  document.body.classList.toggle('kt-driving-screen', name === 'map' || name === 'ar');
}

export function installScreens(): void {
  provide({ screenShow, goBack });
}
