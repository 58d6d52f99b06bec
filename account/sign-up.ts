import { pageAddress } from '../browser/addresses.ts';
import { byId } from '../browser/dom.ts';
import { deviceStore } from '../browser/storage.ts';
import { PROFILE_KEY } from '../lib/driver-profile.ts';

const toProfile = () => void (location.href = pageAddress('profile'));
const typed = (id: string) => byId<HTMLInputElement>(id)!.value.trim();

/** Makes a driver profile for this phone. The profile page then asks the backend whether it took. */
export function installSignUp(): void {
  byId('signUpCreate')!.addEventListener('click', createProfile);
  byId('signUpSkip')!.addEventListener('click', toProfile);
  byId('signUpBack')!.addEventListener('click', () => (history.length > 1 ? history.back() : toProfile()));
}

async function createProfile(): Promise<void> {
  const firstName = typed('signUpFirstName');
  const error = byId('signUpError')!;
  error.hidden = Boolean(firstName);
  if (!firstName) return;

  const profile = {
    firstName,
    lastName: typed('signUpLastName'),
    displayName: typed('signUpNickname') || firstName,
    email: typed('signUpEmail'),
    bio: typed('signUpMotto'),
    signedUp: true,
    signedUpAt: Date.now(),
  };
  deviceStore.writeJson(PROFILE_KEY, profile);
  await window.KTDevice?.saveToBackend(profile);
  toProfile();
}
