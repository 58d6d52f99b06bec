import { pageAddress } from '../browser/page/addresses.ts';
import { byId } from '../browser/dom.ts';
import { leaveFor } from '../browser/page/leave-page.ts';
import { shownName } from '../browser/records/driver-name.ts';
import { startAsNewDriver } from '../browser/sign-in/new-driver.ts';
import { changeProfile } from '../browser/records/profile-changes.ts';
import { type DriverProfile, isEmail, isOtherDriver } from '../lib/driver-profile.ts';
import { whyNotKept } from '../ui/not-kept.ts';
import { hopBack, hopTo } from '../ui/page-hop.ts';
import { getProfile, sendProfile } from './profile-record.ts';

const toProfile = () => void hopTo(pageAddress('profile'));
const typed = (id: string) => byId<HTMLInputElement>(id)!.value.trim();

/** Makes a driver profile for this phone. The profile page then asks the backend whether it took. */
export function installSignUp(): void {
  byId<HTMLInputElement>('signUpEmail')!.value = newAccount();
  byId('signUpCreate')!.addEventListener('click', createProfile);
  byId('signUpSkip')!.addEventListener('click', toProfile);
  byId('signUpBack')!.addEventListener('click', () => (history.length > 1 ? void hopBack() : toProfile()));
}

/** The address of an account that has no name yet, or an empty text. */
function newAccount(): string {
  const known = getProfile();
  return (known?.signedIn && !known.displayName && !known.firstName && known.email) || '';
}

/** A family may share one. Only its drivers can tell a corrected name from another driver's. */
function isSomebodyAtSameAddress(known: DriverProfile, firstName: string): boolean {
  const isNewName = isOtherDriver({ firstName: known.firstName, signedUp: known.signedUp }, { firstName });
  return isNewName && !confirm(`Are you ${shownName()}, whose profile is on this phone? If so, you'll be called ${firstName} from now on.`);
}

async function createProfile(): Promise<void> {
  const firstName = typed('signUpFirstName');
  const email = typed('signUpEmail') || newAccount();
  const error = byId('signUpError')!;
  error.textContent = !firstName ? 'First name is required.' : email && !isEmail(email) ? 'Enter a valid email, or leave it empty.' : '';
  error.hidden = !error.textContent;
  if (!error.hidden) return;

  const known = getProfile() ?? {};
  const isOther = isOtherDriver(known, { email, firstName }) || isSomebodyAtSameAddress(known, firstName);
  if (isOther && !startAsNewDriver()) return;
  const button = byId<HTMLButtonElement>('signUpCreate')!;
  const askAgain = (why: string) => {
    error.textContent = why;
    error.hidden = false;
    button.disabled = false;
    button.textContent = 'Create My Profile';
  };
  button.disabled = true;
  button.textContent = 'Saving...';
  // Who signs up again, to correct something, needn't type the rest.
  const earlier = isOther ? {} : known;
  const profile = {
    firstName,
    lastName: typed('signUpLastName') || earlier.lastName || '',
    displayName: typed('signUpNickname') || (earlier.displayName !== earlier.firstName && earlier.displayName) || firstName,
    email,
    bio: typed('signUpMotto') || earlier.bio || '',
    signedUp: true,
    signedUpAt: Date.now(),
    // Until the backend answers, the phone still has to know that an account's places hang on the address.
    ...(known.signedIn && !isOther && { signedIn: true }),
  };
  if (!changeProfile(profile)) {
    askAgain(whyNotKept('This phone is out of storage. Delete something, then tap again.'));
    return;
  }
  // Without a connection it is sent from the next page that has one.
  await sendProfile();
  if (await leaveFor(pageAddress('profile'), { isOver: true })) return;
  askAgain("No connection. Your profile is kept on this phone: tap again when you're back online.");
}
