/*
 * Three blocks can be dragged at all times, each with its place stored under its own key. A press
 * opens a drag that listens on the document until release or cancel, and the last place reached is
 * written at the end. A press that never gets past the threshold stores nothing, so taps leave the
 * block where it was.
 */
import { byId } from '../../browser/dom.ts';
import { deviceStore } from '../../browser/storage.ts';

/* The earlier drag: always on, and kept on the screen. */

const BLOCKS = {
  'kt-left-stack': 'kt_drag_compass',
  'kt-clean-maneuver-hud': 'kt_drag_maneuver',
  'kt-right-stack': 'kt_drag_rightstack',
};
/** Less is a tap on a button inside. */
const LEAST_PX = 4;
const KEPT_FREE_BELOW = 80;
const USUAL_SAFE_TOP = 44;

interface Place {
  x: number;
  y: number;
}

/**
 * A property that is missing parses to NaN and gives way to the usual 44.
 */
const safeTop = () => parseInt(getComputedStyle(document.documentElement).getPropertyValue('--kt-safe-top'), 10) || USUAL_SAFE_TOP;
/**
 * Where the range is empty, as for a block larger than the window, `least` wins.
 */
const within = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));

function put(block: HTMLElement, { x, y }: Place): void {
  Object.assign(block.style, { left: `${x}px`, top: `${y}px`, right: 'auto', bottom: 'auto', transform: 'none' });
}

function makeMovable(block: HTMLElement, key: string): void {
  const stored = deviceStore.readJson<Place>(key);
  if (stored) put(block, stored);
  Object.assign(block.style, { cursor: 'grab', userSelect: 'none', touchAction: 'none' });

  block.addEventListener('pointerdown', (press) => {
    const start = block.getBoundingClientRect();
    let place: Place | null = null;
    // One controller per press takes all three document listeners off together.
    const following = new AbortController();
    const move = (event: PointerEvent) => {
      const [dx, dy] = [event.clientX - press.clientX, event.clientY - press.clientY];
      // Once the block has moved, small distances count too, so it can be brought back to its
      // start.
      if (!place && Math.abs(dx) < LEAST_PX && Math.abs(dy) < LEAST_PX) return;
      event.preventDefault();
      block.style.cursor = 'grabbing';
      // In a window 400 px wide, a block of 120 px gets no further right than x 280.
      place = {
        x: Math.round(within(start.left + dx, 0, window.innerWidth - start.width)),
        y: Math.round(within(start.top + dy, safeTop(), window.innerHeight - start.height - KEPT_FREE_BELOW)),
      };
      put(block, place);
    };
    const end = () => {
      following.abort();
      block.style.cursor = 'grab';
      if (place) deviceStore.writeJson(key, place);
    };
    document.addEventListener('pointermove', move, { signal: following.signal });
    for (const over of ['pointerup', 'pointercancel'] as const) document.addEventListener(over, end, { signal: following.signal });
  });
}

export function installHudFreeDrag(): void {
  for (const [id, key] of Object.entries(BLOCKS)) {
    const block = byId(id);
    if (block) makeMovable(block, key);
  }
}
