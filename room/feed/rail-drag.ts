/**
 * Moves the clips rail with the finger by writing its scrollLeft, sharing two variables between
 * the touch and click listeners: start lasts from touchstart to touchend, while isMoved outlives
 * it to catch the click.
 */
const DRAG_PX = 6;
const CLICK_MS = 80;

/** A finger draws a clips rail; the click that ends a drag opens no clip. */
export function installRailDrag(): void {
  // Looking upwards from the target also finds the rails in repeated sections, which carry the
  // same id.
  const railOf = ({ target }: Event) => (target as Element).closest?.<HTMLElement>('#clipsRow');
  let start: { x: number; scrolled: number } | null = null;
  let isMoved = false;

  document.addEventListener(
    'touchstart',
    (event) => {
      const rail = railOf(event);
      if (!rail) return;
      start = { x: event.touches[0]!.clientX, scrolled: rail.scrollLeft };
      isMoved = false;
    },
    { passive: true },
  );
  document.addEventListener(
    'touchmove',
    (event) => {
      const rail = railOf(event);
      if (!rail || !start) return;
      const dx = event.touches[0]!.clientX - start.x;
      if (Math.abs(dx) > DRAG_PX) isMoved = true;
      // A finger that goes from 200 to 150 on a rail scrolled to 300 gives dx = -50 and scrolls it
      // to 350.
      rail.scrollLeft = start.scrolled - dx;
    },
    { passive: true },
  );
  document.addEventListener('touchend', () => {
    start = null;
    // The click comes after touchend, so the flag has to stay set a little longer.
    setTimeout(() => void (isMoved = false), CLICK_MS);
  });
  // Capture lets this run before the tile's own click listener, which would open the clip.
  document.addEventListener(
    'click',
    (event) => {
      if (!isMoved || !railOf(event) || !(event.target as Element).closest('.clipCard')) return;
      event.preventDefault();
      event.stopPropagation();
    },
    true,
  );
}
