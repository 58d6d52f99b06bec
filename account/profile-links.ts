import { pageAddress } from '../browser/page/addresses.ts';
import { byId } from '../browser/dom.ts';
import { deviceStore } from '../browser/storage.ts';
import { type DriverProfile, PROFILE_KEY } from '../lib/driver-profile.ts';
import { hopTo } from '../ui/page-hop.ts';

const TILE_PAGES = new Map([
  ['music', 'music-v2'],
  ['roadfeed', 'road-feed'],
  ['messages', 'messages'],
  ['achievements', 'achievements'],
  ['garage', 'garage'],
  ['wallet', 'wallet'],
]);

const open = (...page: Parameters<typeof pageAddress>) => void hopTo(pageAddress(...page));

export const goSignup = () => open('signup');

/** Only drivers who have signed up can post. */
function compose(): void {
  const profile = deviceStore.readJson<DriverProfile>(PROFILE_KEY);
  if (profile?.signedUp === true) open('create-post');
  else goSignup();
}

/** The ways from the profile page to the pages around it. */
export function installProfileLinks(): void {
  byId('profileSettings')!.addEventListener('click', () => open('settings', { from: 'profile' }));
  // Requests and messages are all that a driver is notified of.
  byId('profileNotifications')!.addEventListener('click', () => open('messages'));
  byId('profileSignUp')!.addEventListener('click', goSignup);
  for (const id of ['profileSignIn', 'accountSignIn']) byId(id)!.addEventListener('click', () => open('signin'));
  byId('profilePost')!.addEventListener('click', compose);
  for (const tile of document.querySelectorAll<HTMLElement>('[data-tile]')) {
    tile.addEventListener('click', () => {
      const page = TILE_PAGES.get(tile.dataset['tile']!);
      if (page) open(page);
    });
  }
}
