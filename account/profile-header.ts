import './profile-header.css';
import { byId } from '../browser/dom.ts';
import { isWaiting } from '../browser/records/outbox.ts';
import { isAnswerMissing, learnAnswer } from '../browser/sign-in/signing-in.ts';
import { askJson } from '../browser/requests.ts';
import { whenBack } from '../browser/page/when-back.ts';
import { deviceStore } from '../browser/storage.ts';
import { type DriverProfile, PHOTO_KEY } from '../lib/driver-profile.ts';
import { goSignup } from './profile-links.ts';
import { avatarRender, savePhoto } from './profile-photo.ts';
import { avatarFromProfile, getProfile } from './profile-record.ts';

const GATED_BLOCKS = ['placesGate', 'drivingGate', 'eyeGate'];

const storedPhoto = () => deviceStore.readText(PHOTO_KEY) ?? '';

/** Shows who the driver is. Whether they have signed up is for the backend to say. */
export function installProfileHeader(): void {
  const render = () => void profileRender().catch((error) => console.error('[Profile] render error:', error));
  render();
  whenBack(render);
  // Back from a sign-in without an answer, the web view may show the page as it was left.
  window.addEventListener('pageshow', ({ persisted }) => persisted && isAnswerMissing() && location.reload());
}

async function profileRender(): Promise<void> {
  const photo = storedPhoto();
  avatarRender(photo);
  if (isAnswerMissing()) await learnAnswer();
  const local = getProfile();
  if (isAnswerMissing()) return showUnsure(local);
  if (local?.signedUp !== true) return showSignedOut();

  showName(local);
  const loaded = await window.KTDevice?.loadFromBackend();
  const isUnknown = loaded ? loaded.signedUp !== true : await isUnknownToBackend();
  if ((local.signedIn || local.wasSignedIn) && (isUnknown || loaded?.signedIn === false)) {
    sayOfAccount('You are signed out', 'Sign in again to get everything back. If the password was changed on another phone, use the new one.');
    return showSignedUp({ ...local, signedIn: false });
  }
  if (isUnknown) return showSignedOut();
  showSignedUp(loaded ?? local);
  // A photo chosen on this phone is newer than the local record's, and than a reply that was under way.
  const confirmed = avatarFromProfile(loaded ?? local);
  if (confirmed && (loaded ? storedPhoto() === photo : !storedPhoto())) savePhoto(confirmed);
}

/** Tells a backend that has no profile from one that can't be reached: without a connection drivers stay who they are. */
async function isUnknownToBackend(): Promise<boolean> {
  const deviceId = window.KTDevice?.getDeviceId();
  if (!deviceId || isWaiting('profile')) return false;
  const address = `/api/korvel-tambo/driver-profile?deviceId=${encodeURIComponent(deviceId)}`;
  return askJson<{ found?: boolean }>(address, { mustSucceed: true }).then(
    ({ found }) => !found,
    () => false,
  );
}

function showName({ displayName, firstName, bio }: DriverProfile): void {
  byId('profileName')!.textContent = displayName || firstName || 'Driver';
  byId('profileMotto')!.textContent = bio || 'Your driving motto...';
}

function sayOfAccount(title: string, text: string): void {
  byId('accountTitle')!.textContent = title;
  byId('accountText')!.textContent = text;
}

/** A sign-in got no answer, and there is still nobody to ask. */
function showUnsure(local: DriverProfile | null): void {
  sayOfAccount('Are you signed in?', "We can't tell right now: the sign-in check got no answer. Open this page again when you're online.");
  showSignedUp({ displayName: 'Your Name', ...local, signedIn: false });
  byId('profileVerified')!.hidden = local?.signedUp !== true;
  window.addEventListener('online', () => location.reload(), { once: true });
}

function showSignedUp(profile: DriverProfile): void {
  showName(profile);
  byId('profileVerified')!.hidden = false;
  byId('signupCard')!.hidden = true;
  // A profile belongs to its phone until the driver has proven who they are.
  byId('accountCard')!.hidden = profile.signedIn !== false;
  removeGates();
}

function showSignedOut(): void {
  showName({ displayName: 'Your Name' });
  byId('profileVerified')!.hidden = true;
  byId('signupCard')!.hidden = false;
  removeGates();
  for (const id of GATED_BLOCKS) addGate(byId(id)!);
}

/** Lies over a block that only drivers with a profile can use. */
function addGate(block: HTMLElement): void {
  const gate = document.createElement('button');
  gate.className = 'kt-gate-overlay';
  gate.textContent = '🔒 Sign up to unlock';
  gate.addEventListener('click', goSignup);
  block.append(gate);
}

function removeGates(): void {
  for (const gate of document.querySelectorAll('.kt-gate-overlay')) gate.remove();
}
