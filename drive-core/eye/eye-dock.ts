/*
 * Lets the Eye be dragged to a place on the screen and keeps that place, with the lock, in the
 * device's storage. `init` restores what was stored before it attaches the pointer handlers. A
 * drag begins at pointerdown, which notes where the pointer and the element were, and ends at
 * pointerup, which saves. What gets saved is measured from the element itself.
 */
import { byId } from '../../browser/dom.ts';
import { deviceStore } from '../../browser/storage.ts';

const KEY = 'korvelEyeDockV1';
const USUAL_PX = 54;

interface Docked {
  locked?: boolean;
  x?: number;
  y?: number;
}

const eye = () => byId('eyePresence');
/** For whoever arranges the page. */
const isArranging = () => ['eyeEdit', 'editLayout'].some((name) => new URLSearchParams(location.search).get(name) === '1');

/** Lets the driver put the Eye anywhere on the screen, where it also is on the next visit. */
export const eyeDock = {
  locked: true,
  key: KEY,

  // Call it once: with a second set of handlers, a tap on the lock button would toggle twice and
  // change nothing.
  init(): void {
    const element = eye();
    if (!element) return;
    eyeDock.load();
    byId('eyeLockBtn')?.addEventListener('click', () => {
      eyeDock.locked = !eyeDock.locked;
      eyeDock.applyLock();
      eyeDock.save();
    });
    let held: { x: number; y: number; left: number; top: number } | null = null;
    element.addEventListener('pointerdown', (event) => {
      if (eyeDock.locked) return;
      const { left, top } = element.getBoundingClientRect();
      held = { x: event.clientX, y: event.clientY, left, top };
      element.classList.add('eye-dragging');
      element.setPointerCapture(event.pointerId);
      event.preventDefault();
    });
    element.addEventListener('pointermove', ({ clientX, clientY }) => {
      // Pressed at x 100 with its left edge at 80, the Eye gets its edge to 80 + 130 - 100 = 110
      // when the pointer is at 130.
      if (held && !eyeDock.locked) eyeDock.setPosition(held.left + clientX - held.x, held.top + clientY - held.y);
    });
    element.addEventListener('pointerup', () => {
      if (!held) return;
      held = null;
      element.classList.remove('eye-dragging');
      eyeDock.save();
    });
  },
  setPosition(x: number, y: number): void {
    const element = eye();
    if (!element) return;
    const size = element.getBoundingClientRect().width || USUAL_PX;
    // In a window 400 wide, an Eye of 54 asked to go to 390 stops at 346, and -20 becomes 0.
    const within = (place: number, room: number) => `${Math.max(0, Math.min(place, room - size))}px`;
    const place = { left: within(x, innerWidth), top: within(y, innerHeight), right: 'auto', bottom: 'auto' };
    Object.assign(element.style, { ...place, position: 'fixed', zIndex: '999', transform: 'none' });
  },
  save(): void {
    const element = eye();
    if (!element) return;
    const { left, top } = element.getBoundingClientRect();
    deviceStore.writeJson(KEY, { locked: eyeDock.locked, x: Math.round(left), y: Math.round(top) });
  },
  load(): void {
    const docked = deviceStore.readJson<Docked>(KEY);
    if (docked) {
      // A stored record without `locked` counts as locked; just an explicit false opens it.
      eyeDock.locked = !isArranging() && docked.locked !== false;
      // Going through `setPosition` brings a place saved on a larger screen back inside this one.
      if (Number.isFinite(docked.x) && Number.isFinite(docked.y)) eyeDock.setPosition(docked.x!, docked.y!);
    }
    eyeDock.applyLock();
  },
  applyLock(): void {
    const { locked } = eyeDock;
    document.body.classList.toggle('eye-locked', locked);
    eye()?.classList.toggle('eye-unlocked', !locked);
    const button = byId('eyeLockBtn');
    if (button) Object.assign(button, { textContent: locked ? '🔒' : '🔓', title: `${locked ? 'Unlock' : 'Lock'} Korvel Eye position` });
  },
};

export function installEyeDock(): void {
  window.KTEyeDock = eyeDock;
}
