import { pageAddress } from '../browser/addresses.ts';
import { byId } from '../browser/dom.ts';
import { getDeviceId } from '../browser/records/device-id.ts';
import { shownName } from '../browser/records/driver-name.ts';
import { startAsNewDriver } from '../browser/records/new-driver.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore, writeMakingRoom } from '../browser/storage.ts';
import { type DriverProfile, PHOTO_KEY, PROFILE_KEY, SHARED_PROFILE_KEY } from '../lib/driver-profile.ts';
import { sendProfile } from './profile-record.ts';
import { returnPage } from './sign-in-return.ts';

const WELCOME_MS = 900;
const LONGEST_WAIT_MS = 20_000;

interface Reply {
  ok?: boolean;
  profile?: DriverProfile;
  /** An identity of the driver's own, where the phone was somebody else's. */
  newId?: string;
  /** And yet it can be the driver's own, under another name. */
  canBeTheirs?: boolean;
  message?: string;
  codeRequired?: boolean;
  /** A profile that may be the driver's, when the address has no account yet. */
  claim?: { name: string; isHere: boolean };
  /** A new account, and the phone is still somebody else's. */
  needsPhone?: boolean;
}

/** Lets the driver into an existing account, and brings its profile onto the phone. */
export function installSignIn(): void {
  const form = byId<HTMLFormElement>('signInForm')!;
  const email = byId<HTMLInputElement>('signInEmail')!;
  const password = byId<HTMLInputElement>('signInPassword')!;
  const code = byId<HTMLInputElement>('signInCode')!;
  const codeField = byId('signInCodeField')!;
  const button = byId<HTMLButtonElement>('signInButton')!;
  const message = byId('signInMessage')!;
  const forgotten = byId('signInForgotten')!;

  const say = (text: string, kind: 'failed' | 'busy' | 'done') => {
    message.textContent = text;
    message.className = kind;
  };

  email.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    password.focus();
  });

  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    const address = email.value.trim().toLowerCase();
    if (!address.includes('@')) return say('Enter a valid email.', 'failed');
    if (!password.value) return say('Enter a password.', 'failed');

    button.disabled = true;
    say('Signing in...', 'busy');
    try {
      const typedCode = codeField.hidden ? null : code.value.trim();
      const { ok, profile, message: refusal, codeRequired } = await signIn(address, password.value, typedCode);
      if (ok && profile) {
        keepProfile(profile);
        const name = profile.displayName || profile.firstName;
        const wanted = new URLSearchParams(location.search).get('ret');
        // A new account has no more than an address.
        const next = name || wanted ? returnPage(wanted, location.origin) : pageAddress('signup');
        say(`✓ Signed in! Welcome back, ${name || 'Driver'}.`, 'done');
        setTimeout(() => (location.href = next), WELCOME_MS);
        return;
      }
      // Being asked for the first code is no failure.
      say(refusal || 'Could not sign in. Check your email.', codeRequired && !typedCode ? 'done' : 'failed');
      codeField.hidden = !codeRequired;
      if (!codeRequired) code.value = '';
      forgotten.hidden = Boolean(codeRequired);
      // What was typed is of no more use, and the next try replaces it.
      (codeRequired ? code : password).select();
    } catch {
      say('Network error. Try again.', 'failed');
    }
    button.disabled = false;
  });

  // Who proves the address with a code chooses the password anew.
  forgotten.addEventListener('click', () => {
    forgotten.hidden = true;
    codeField.hidden = false;
    code.value = '';
    password.value = '';
    password.placeholder = 'Choose a new password';
    password.focus();
    say('Choose a new password, then tap Sign In: we mail you a code that makes it yours.', 'done');
  });
  byId('signInCreate')!.addEventListener('click', () => (location.href = pageAddress('signup')));
}

async function signIn(email: string, password: string, code: string | null): Promise<Reply> {
  // A sign-up that the backend doesn't know yet would lose against whatever a stranger has typed with the address.
  await sendProfile();
  const ask = (isMine: boolean | null) =>
    askJson<Reply>('/api/korvel-tambo/driver-profile/signin', {
      body: { email, password, deviceId: getDeviceId(), ...(code !== null && { code }), isMine },
      timeoutMs: LONGEST_WAIT_MS,
    });
  const reply = await ask(null);
  const { name, isHere } = reply.claim ?? {};
  const question = isHere
    ? `There is no account for ${email} yet. Are you ${name}, whose profile is on this phone? Then it gets this address.`
    : `Somebody called ${name} signed up with ${email} on another phone. Was that you?`;
  const answered = reply.claim ? await ask(confirm(question)) : reply;
  if (answered.needsPhone && startAsNewDriver()) return ask(false);
  if (!answered.newId || startAsNewDriver(answered.newId)) return answered;
  const isSameDriver = answered.canBeTheirs && confirm(`Or are you ${shownName()} yourself? Then what is on this phone joins the account of ${email}.`);
  return isSameDriver ? ask(true) : { message: 'Not signed in. The phone stays as it was.' };
}

/** Throws when the phone has no room for the profile. */
function keepProfile(profile: DriverProfile): void {
  const { deviceId, id, userId } = profile;
  const whole = { ...profile, signedUp: true, signedUpAt: profile.signedUpAt || Date.now() };
  const shared = { ...whole, id: deviceId || id || '', userId: deviceId || userId || id || '' };
  if (!writeMakingRoom(PROFILE_KEY, whole) || !writeMakingRoom(SHARED_PROFILE_KEY, shared)) throw new Error('storage full');
  const picture = profile['avatar'] || profile.avatarUrl || profile.avatarBase64;
  if (picture) deviceStore.writeText(PHOTO_KEY, String(picture));
}
