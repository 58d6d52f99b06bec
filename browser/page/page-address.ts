import { barePath } from './addresses.ts';

let path = barePath(location.pathname);

declare global {
  interface Document {
    /** Set here, since a page that an update of the app has changed meanwhile brings its own copy of this module. */
    ktTakeBack?: () => void;
  }
}

/**
 * The address is already that of the page that takes this one's place. Who goes Back from there before it holds them takes
 * back what brought them there.
 */
export function followAddress(takeBack: () => void): void {
  path = barePath(location.pathname);
  document.ktTakeBack = takeBack;
}

/** The page that has taken the other's place holds the driver from here on. */
export const keepHere = () => void delete document.ktTakeBack;

/**
 * Pages that turned into one another share one document in the phone's history, also once it was loaded again: between
 * them Back and Forward change the address alone.
 */
export const isAddressOfAnotherPage = () => barePath(location.pathname) !== path;

export function openPageOfAddress(): void {
  document.ktTakeBack?.();
  location.reload();
}
