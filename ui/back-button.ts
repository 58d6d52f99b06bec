import { pageAddress } from '../browser/page/addresses.ts';
import { hopBack, hopTo } from './page-hop.ts';

/** Makes a header's button lead to where the driver came from, or to another of our pages when that is none of them. */
export function installBackButton(button = '.kt-back', otherwise = 'profile'): void {
  // Sheets add to the history later, but lead nowhere.
  const canGoBack = history.length > 1 && isOurPage(document.referrer);
  document.querySelector(button)!.addEventListener('click', () => {
    if (canGoBack) void hopBack();
    else void hopTo(pageAddress(otherwise));
  });
}

/** Signing in at another service comes back from there, too. An empty address tells nothing. */
function isOurPage(address: string): boolean {
  if (!address) return true;
  const { origin, pathname } = new URL(address);
  return origin === location.origin && !pathname.startsWith('/api/');
}
