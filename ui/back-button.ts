import { pageAddress } from '../browser/addresses.ts';

/** Makes the header's `kt-back` lead to where the driver came from, or to the profile page when that is nowhere. */
export function installBackButton(): void {
  // Sheets add to the history later, but lead nowhere.
  const hasCome = history.length > 1;
  document.querySelector('.kt-back')!.addEventListener('click', () => {
    if (hasCome) history.back();
    else location.href = pageAddress('profile');
  });
}
