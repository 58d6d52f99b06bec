import { barePath } from './addresses.ts';

let path = barePath(location.pathname);

/** The address is already that of the page that takes this one's place. */
export const followAddress = () => void (path = barePath(location.pathname));

/**
 * Pages that turned into one another share one document in the phone's history, also once it was loaded again: between
 * them Back and Forward change the address alone.
 */
export const isAddressOfAnotherPage = () => barePath(location.pathname) !== path;
