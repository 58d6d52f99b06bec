/*
 * Blocks of the HUD are moved by pointer while the body carries the drag class, and their corners
 * are kept in the device store under one key. At install a block with a stored corner is pinned
 * there even when the mode is off, since the class is looked at only when a press begins. Press,
 * move and release then share one `grip` per block, which is null outside a drag.
 */
import { provide } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';
import { keepShape } from './hud-shape.ts';

const POSITIONS = 'kt_hud_drag_positions_v1';
const DRAG_MODE = 'kt-hud-drag-mode';

/** The first that is there is the block. */
const BLOCKS = {
  maneuver: ['#kt-clean-maneuver-hud'],
  compass: ['#kt-compass-btn', '[data-action="compass-tap"]', '#kt-korvel-compass'],
  rightStack: ['#kt-right-stack', '.kt-map-right-stack', '#kt-right-actions', '.kt-right-actions'],
};

interface Corner {
  left: number;
  top: number;
}

const positions = () => deviceStore.readJson<Record<string, Corner>>(POSITIONS) ?? {};

/**
 * The shape must be kept before the block turns `fixed`, because it is measured at its old place
 * on the page.
 */
function pin(block: HTMLElement, { left, top }: Corner): void {
  if (block.style.position !== 'fixed') keepShape(block);
  Object.assign(block.style, { position: 'fixed', left: `${left}px`, top: `${top}px`, right: 'auto', bottom: 'auto', zIndex: '9999' });
}

function makeMovable(name: string, block: HTMLElement): void {
  block.style.touchAction = 'none';
  block.style.cursor = 'move';
  const stored = positions()[name];
  if (stored) pin(block, stored);
  let grip: (Corner & { x: number; y: number }) | null = null;

  block.addEventListener('pointerdown', (event) => {
    if (!document.body.classList.contains(DRAG_MODE)) return;
    event.preventDefault();
    block.setPointerCapture(event.pointerId);
    const { left, top } = block.getBoundingClientRect();
    // Moves are reckoned from the press: a block at left 100, pressed at x 130 and moved to x 150,
    // lands at 120.
    grip = { left, top, x: event.clientX, y: event.clientY };
    pin(block, grip);
  });
  block.addEventListener('pointermove', (event) => {
    if (!grip) return;
    event.preventDefault();
    pin(block, { left: grip.left + event.clientX - grip.x, top: grip.top + event.clientY - grip.y });
  });
  block.addEventListener('pointerup', () => {
    if (!grip) return;
    grip = null;
    const { left, top } = block.getBoundingClientRect();
    // Reading the store again here keeps corners that other blocks have saved meanwhile.
    deviceStore.writeJson(POSITIONS, { ...positions(), [name]: { left: Math.round(left), top: Math.round(top) } });
    console.log('[HUD Drag] saved', name);
  });
}

/** Lets whoever lays out the HUD move its blocks by hand: `?dragHud=1`. */
export function installHudDrag(): void {
  const { classList } = document.body;
  provide({
    hudDragEnable: () => classList.add(DRAG_MODE),
    hudDragDisable: () => classList.remove(DRAG_MODE),
    hudDragReset() {
      deviceStore.remove(POSITIONS);
      // Pinned blocks still carry their inline styles, which a fresh page does not.
      location.reload();
    },
  });
  for (const [name, selectors] of Object.entries(BLOCKS)) {
    const block = selectors.map((selector) => document.querySelector<HTMLElement>(selector)).find(Boolean);
    if (block) makeMovable(name, block);
    else console.warn('[HUD Drag] missing', selectors[0]);
  }
  if (new URLSearchParams(location.search).get('dragHud') === '1') classList.add(DRAG_MODE);
}
