/*
 * A quick second tap is meant for what the first one hit, not for what has slid under the finger meanwhile, nor for the
 * map beneath, which a double click zooms.
 */
const WITHIN_MS = 300;
/** Less than from one control to the next. */
const NEAR_PX = 40;
const CONTROLS = 'button, a, input, select, textarea, summary, [role="button"], [data-action]';

interface Tap {
  hit: Element | null;
  x: number;
  y: number;
  time: number;
}

const tapOf = ({ target, clientX: x, clientY: y, timeStamp: time }: MouseEvent): Tap => {
  const element = target instanceof Element ? target : null;
  return { hit: element?.closest('label') ?? element?.closest(CONTROLS) ?? element, x, y, time };
};

/** Comes before everything else that listens for taps. */
export function installSecondTapGuard(): void {
  let last: Tap | undefined;
  let isElsewhere = false;
  let isStray = false;
  const guard = (event: MouseEvent) => {
    // Keys and modules click, too.
    if (!event.isTrusted || event.detail === 0) return;
    if (event.type === 'mousedown') {
      const tap = tapOf(event);
      isElsewhere = last !== undefined && last.hit !== tap.hit;
      isStray = isElsewhere && tap.time - last!.time < WITHIN_MS && Math.hypot(tap.x - last!.x, tap.y - last!.y) < NEAR_PX;
      if (!isStray) last = tap;
    }
    if (!isStray && !(isElsewhere && event.type === 'dblclick')) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ['mousedown', 'mouseup', 'click', 'dblclick'] as const) window.addEventListener(type, guard, true);
}
