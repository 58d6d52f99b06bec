import { pageAddress } from '../browser/page/addresses.ts';
import { byId } from '../browser/dom.ts';
import { getDeviceId, renewDeviceId } from '../browser/records/device-id.ts';
import { shownProfile } from '../browser/records/driver-name.ts';
import { agreesToHandOver, clearForNewDriver } from '../browser/sign-in/new-driver.ts';
import { lastAccount } from '../browser/sign-in/signed-out.ts';
import { identityToAskFor, keepProfile, learnAnswer, noteAnswer, noteNoAnswer } from '../browser/sign-in/signing-in.ts';
import { askJson } from '../browser/requests.ts';
import { type DriverProfile, isEmail } from '../lib/driver-profile.ts';
import { hopTo } from '../ui/page-hop.ts';
import { getProfile, sendProfile } from './profile-record.ts';
import { returnPage } from './sign-in-return.ts';

const WELCOME_MS = 900;
const LONGEST_WAIT_MS = 20_000;

interface Reply {
  ok?: boolean;
  profile?: DriverProfile;
  /** An identity of the driver's own, where the phone was somebody else's. */
  newId?: string;
  /** Another one in place of the phone's own, which copies of it may have. All else stays. */
  renewedId?: string;
  message?: string;
  codeRequired?: boolean;
  /** Who has signed up with the address elsewhere, when it has no account yet. */
  claim?: string;
  /** The phone has another name on it than the account, if there is one. */
  isOthers?: { here: string | null; account: string | null; canBeTheirs: boolean };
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

  // Who has just signed up with an address needn't type it again.
  const known = getProfile();
  if (!known?.signedIn && isEmail(known?.email ?? '')) email.value = known!.email!;

  /** Whose mail the field for the code is about; none when the driver has forgotten the password. */
  let codeFor: string | null = null;
  let choosesAnew = false;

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
      // Who has put the address right may well know its password.
      const typedCode = codeField.hidden || (codeFor ?? address) !== address ? null : code.value.trim();
      const { ok, profile, message: refusal, codeRequired } = await signIn(address, password.value, typedCode);
      if (ok && profile) {
        keepProfile(profile);
        noteAnswer();
        const name = profile.displayName || profile.firstName;
        const wanted = new URLSearchParams(location.search).get('ret');
        // A new account has no more than an address.
        const next = name || wanted ? returnPage(wanted, location.origin) : pageAddress('signup');
        say(`✓ Signed in! Welcome back, ${name || 'Driver'}.`, 'done');
        // Back leads past the form.
        setTimeout(() => location.replace(next), WELCOME_MS);
        return;
      }
      noteAnswer();
      // Being asked for the first code is no failure.
      say(refusal || 'Could not sign in. Check your email.', codeRequired && !typedCode ? 'done' : 'failed');
      codeField.hidden = !codeRequired;
      codeFor = address;
      if (!codeRequired) code.value = '';
      // A code makes whatever is typed the password, also a slip that nobody could repeat.
      forgotten.hidden = choosesAnew;
      // What was typed is of no more use, and the next try replaces it.
      (codeRequired ? code : password).select();
    } catch {
      noteNoAnswer();
      say('Network error. Try again.', 'failed');
    }
    button.disabled = false;
  });

  // Who proves the address with a code chooses the password anew.
  forgotten.addEventListener('click', () => {
    forgotten.hidden = choosesAnew = true;
    codeField.hidden = false;
    codeFor = null;
    code.value = '';
    password.value = '';
    password.placeholder = 'Choose a new password';
    password.focus();
    say("Choose a new password, then tap Sign In: we'll email you a code to confirm it.", 'done');
  });
  byId('signInCreate')!.addEventListener('click', () => void hopTo(pageAddress('signup')));
}

async function signIn(email: string, password: string, code: string | null): Promise<Reply> {
  await learnAnswer();
  // A sign-up that the backend doesn't know yet would lose against whatever a stranger has typed with the address.
  await sendProfile();
  const answers: { isMine?: boolean; phone?: 'own' | 'taken' } = {};
  const nextId = identityToAskFor(Boolean(code));
  const body = { email, password, deviceId: getDeviceId(), ...(code !== null && { code }), lastEmail: lastAccount(), canRenew: true, nextId };
  const askOnce = () => askJson<Reply>('/api/korvel-tambo/driver-profile/signin', { body: { ...body, ...answers }, timeoutMs: LONGEST_WAIT_MS });
  // The phone may have another identity by now and not know it. The same code tells once more.
  const ask = () => (code ? askOnce().catch(askOnce) : askOnce());
  let reply = await ask();
  if (reply.claim) {
    answers.isMine = confirm(`Somebody called ${reply.claim} signed up with ${email} on another phone. Was that you?`);
    reply = await ask();
  }
  if (reply.isOthers) {
    answers.phone = whoseIsPhone(email, reply.isOthers);
    if (answers.phone) reply = await ask();
  }
  if (reply.newId) clearForNewDriver(reply.newId);
  if (reply.renewedId && !renewDeviceId(reply.renewedId)) throw new Error('storage full');
  return reply;
}

/** The question that removes nothing comes first. */
function whoseIsPhone(email: string, { here, account, canBeTheirs }: NonNullable<Reply['isOthers']>): 'own' | 'taken' | undefined {
  const address = shownProfile()?.email;
  const driver = here
    ? `${here}${address ? ` (${address})` : ''}, whose profile is on this phone`
    : 'the driver whose places, cars, contacts or posts are on this phone';
  const question = account
    ? `You are signing in as ${account} (${email}). Are you also ${driver}? If so, its places, cars, drives, contacts and messages will move to that account.`
    : `There is no account for ${email} yet. Are you ${driver}? If so, that profile will get this address.`;
  if (canBeTheirs && confirm(question)) return 'own';
  return agreesToHandOver() ? 'taken' : undefined;
}
