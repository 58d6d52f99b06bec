/** What decides whether and how often the detector looks. */
export interface Watching {
  isHidden: boolean;
  /** The driver lets the Eye watch, or chose it by hand. */
  isWanted: boolean;
  /** The Eye has just been opened and shows what it recognises. */
  showsBoxes: boolean;
  /** The battery is low and the driver didn't choose the Eye by hand. */
  sparesBattery: boolean;
  isCameraAllowed: boolean;
  followsRoute: boolean;
}

const SHOWING_MS = 2500;
const ROUTE_MS = 8000;
const CRUISING_MS = 12_000;
const RESTING_MS = 15_000;

export function nextDelay({ isHidden, showsBoxes, sparesBattery, followsRoute }: Watching): number {
  if (isHidden) return RESTING_MS;
  if (showsBoxes) return SHOWING_MS;
  if (sparesBattery) return RESTING_MS;
  return followsRoute ? ROUTE_MS : CRUISING_MS;
}

export function mayLook({ isHidden, isWanted, showsBoxes, sparesBattery, isCameraAllowed }: Watching): boolean {
  if (isHidden || !isWanted) return false;
  return showsBoxes || (!sparesBattery && isCameraAllowed);
}
