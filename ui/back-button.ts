import { pageAddress } from '../browser/addresses.ts';

/** Makes the header's `kt-back` lead to where the driver came from, or to the profile page when that is none of our pages. */
export function installBackButton(): void {
  // Sheets add to the history later, but lead nowhere.
  const canGoBack = history.length > 1 && isOurPage(document.referrer);
  document.querySelector('.kt-back')!.addEventListener('click', () => {
    if (canGoBack) history.back();
    else location.href = pageAddress('profile');
  });
}

/** Signing in at another service comes back from there, too. An empty address tells nothing. */
function isOurPage(address: string): boolean {
  if (!address) return true;
  const { origin, pathname } = new URL(address);
  return origin === location.origin && !pathname.startsWith('/api/');
}
