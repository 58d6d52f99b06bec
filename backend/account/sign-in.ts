import { randomUUID } from 'node:crypto';
import type { Express, Request, Response } from 'express';
import type { Records } from '../database.ts';
import { type Fields, readDeviceId, readEmail, readFields, readText } from '../input.ts';
import { sharedRoom } from '../room.ts';
import { askerOf, oneByOne } from '../turns.ts';
import type { OneTimeCodes } from './one-time-codes.ts';
import { hashPassword, isPassword } from './passwords.ts';
import type { ProfileRecords } from './profile-records.ts';

const LONGEST_PASSWORD = 1000;
const MOST_TRIES = 5;
const PAUSE_MINUTES = 10;
const PAUSE_MS = PAUSE_MINUTES * 60_000;
/** With each try. */
const MOST_DROPPED = 100;

interface Refusal {
  message: string;
  /** How long the answer waits, which tells nobody of it. */
  afterMs?: number;
  /** The page then shows a field for the code. */
  codeRequired?: boolean;
  /** Who has signed up with the address elsewhere. The page asks the driver whether that was them, and says so as `isMine`. */
  claim?: string;
  /** The page then asks whose the phone is, and says so as `phone`. */
  isOthers?: { here: string | null; account: string | null; canBeTheirs: boolean };
}

interface SigningIn {
  email: string;
  password: string;
  /** Empty where the page asked for one and got none. */
  code: string | null;
  deviceId: string;
  /** Whether what was signed up elsewhere is the driver's; null from who hasn't been asked. */
  isMine: boolean | null;
  /** "own" although another name is on it, or "taken" over from somebody else. */
  phone: unknown;
  /** The account that the phone was in before a new password signed it out: nothing else here tells of that. */
  lastEmail: string | null;
  /** Whether the page can give the phone another identity and keep the rest. */
  canRenew: boolean;
  /** The one that it has chosen for that, so that it can ask later whether it is signed in. */
  nextId: string | null;
}

interface SignedIn {
  id: string;
  /** What the page has to do with another identity: begin anew with it, or keep what is there. */
  isNewDriver: boolean;
}

interface Accounts {
  profiles: ProfileRecords;
  codes: OneTimeCodes;
  sendCode: (request: Request, email: string, deviceId: string) => void;
  profileOf: (deviceId: string) => Fields | null;
}

/**
 * Signs a phone in to the account of an e-mail address: with its password, or with a code that was sent there. The
 * password that comes with such a code is the account's from then on: the first one, or one for who forgot it.
 */
export function signInEndpoint(app: Express, records: Records, { profiles, codes, sendCode, profileOf }: Accounts): void {
  const keepFor = sharedRoom(records);
  const tries = limitedTries(records);
  const check = timedCheck();

  /** The identity under which the phone is signed in now, or why it isn't. */
  async function signIn(
    request: Request,
    { email, password, code, deviceId, isMine, phone, lastEmail, canRenew, nextId }: SigningIn,
  ): Promise<SignedIn | Refusal> {
    // All that a driver has hangs on the phone's identity, so somebody else gets another one.
    const isOfOtherAccount = lastEmail !== null && lastEmail !== email;
    const canBeTheirs = !profiles.isSignedIn(deviceId) && !isOfOtherAccount;
    // Whoever found a lost phone may have used it meanwhile.
    const isBack = lastEmail === email && !profiles.isSignedIn(deviceId) && !profiles.hasOtherAddress(deviceId, email);
    let isOthers = false;
    /** Asked only once the driver is let in, and before anything is changed. Who isn't learns nothing, also not by the time it takes. */
    const askWhose = (): Refusal | null => {
      isOthers =
        !isBack && !(phone === 'own' && canBeTheirs) && (isOfOtherAccount || profiles.isSomebodyElses(deviceId, email, isMine === true));
      if (!isOthers || phone === 'taken') return null;
      const why = stored ? 'Not signed in.' : `There is no account for ${email} yet.`;
      const account = stored || isMine ? (profiles.nameOfEmail(email) ?? 'a driver without a name') : null;
      return { message: `${why} Nothing on this phone has changed.`, isOthers: { here: profiles.nameOfDevice(deviceId), account, canBeTheirs } };
    };

    const stored = profiles.passwordOf(email);
    let newPassword: string | undefined;
    if (code && codes.isRight(email, code)) {
      // The code stays good for the next step.
      const claim = isMine === null ? profiles.claimFor(email, deviceId) : null;
      if (claim) return { message: `There is no account for ${email} yet.`, claim };
      const question = askWhose();
      if (question) return question;
      codes.redeem(email, code);
      if (!stored || !(await check.isRight(password, stored))) newPassword = await hashPassword(password);
      tries.forget(email);
    } else {
      // When the answer to a right code was lost, the password is the account's by now.
      const result = await tries.check(email, async () => stored !== null && check.isRight(password, stored));
      if (result !== 'right') {
        // One may have been used up or have grown too old.
        sendCode(request, email, deviceId);
        return { ...refusal(email, code, result), afterMs: stored === null && result === 'wrong' ? check.usualMs() : 0 };
      }
      const question = askWhose();
      if (question) return question;
    }
    const id = keepFor(request, () =>
      profiles.signIn({
        deviceId: isOthers ? `ktd-${randomUUID()}` : deviceId,
        email,
        newPassword,
        hasSignedUpElsewhere: isMine === true,
        isBack,
        // Also when the code has just been used and only the answer was lost.
        renewedId: canRenew && code && !isOthers ? (nextId ?? `ktd-${randomUUID()}`) : undefined,
      }),
    );
    return { id, isNewDriver: isOthers };
  }

  const answer = async (request: Request, response: Response) => {
    if (response.destroyed) return;
    const { email: sentEmail, password, code, deviceId: sentId, isMine, phone, lastEmail, canRenew, nextId } = readFields(request.body);
    const email = readEmail(sentEmail);
    const deviceId = readDeviceId(sentId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!email || typeof password !== 'string' || !password || password.length > LONGEST_PASSWORD) {
      return void response.status(400).json({ ok: false, error: 'invalid_sign_in', message: email ? 'Enter a password.' : 'Enter a valid email.' });
    }
    const result = await signIn(request, {
      email,
      password,
      code: typeof code === 'string' ? (readText(code) ?? '') : null,
      deviceId,
      isMine: typeof isMine === 'boolean' ? isMine : null,
      phone,
      lastEmail: readEmail(lastEmail),
      canRenew: canRenew === true,
      nextId: readDeviceId(nextId),
    });
    if (!('id' in result)) {
      const { afterMs = 0, ...told } = result;
      // Nobody else waits for it.
      return void setTimeout(() => response.status(401).json({ ok: false, error: 'not_signed_in', ...told }), afterMs);
    }
    const { id, isNewDriver } = result;
    response.json({ ok: true, profile: profileOf(id), ...(id !== deviceId && (isNewDriver ? { newId: id } : { renewedId: id })) });
  };
  // Checking a password takes up one of the few threads that also read the files of pages. Only accounts have one, and no
  // phone's name costs as much as an account: whoever signs in to theirs again and again comes last.
  const turn = oneByOne();
  app.post('/api/korvel-tambo/driver-profile/signin', (request, response) => {
    const account = readEmail(readFields(request.body).email) ?? '';
    return turn({ ...askerOf(request), phone: account }, () => answer(request, response));
  });
}

/**
 * Whether there is an account is nobody else's business: the words are true either way. Anybody can use up a driver's
 * tries, who still gets in with a code.
 */
function refusal(email: string, code: string | null, why: 'wrong' | 'paused'): Refusal {
  const enter = `the code from our mail to ${email}`;
  const messages = {
    wrong: `Enter ${enter} to make this password yours, or try your password again. No email? Wait ${PAUSE_MINUTES} minutes.`,
    paused: `Too many attempts. Wait ${PAUSE_MINUTES} minutes, or enter ${enter} to make this password yours.`,
  };
  return { codeRequired: true, message: code ? "That code isn't right. Check your email for the latest one." : messages[why] };
}

const MOST_TIMES = 20;

/** Checks passwords, and knows how long that takes: an address without an account is refused after as long. */
function timedCheck() {
  const times = [100];
  return {
    async isRight(password: string, stored: string): Promise<boolean> {
      const begun = performance.now();
      const isRight = await isPassword(password, stored);
      times.unshift(performance.now() - begun);
      times.length = Math.min(times.length, MOST_TIMES);
      return isRight;
    },
    usualMs: (): number => times[Math.floor(Math.random() * times.length)]!,
  };
}

/** Checks secrets of an address, at most so many wrong ones in a row before a pause, which outlasts a restart. */
function limitedTries(records: Records) {
  const find = records.prepare<[string, number], number>('SELECT tries FROM sign_in_tries WHERE email = ? AND until > ?').pluck();
  const count = records.prepare('INSERT OR REPLACE INTO sign_in_tries (email, tries, until) VALUES (?, ?, ?)');
  const drop = records.prepare('DELETE FROM sign_in_tries WHERE email = ?');
  // Anybody can try hundreds of thousands of addresses: nobody waits until all are forgotten.
  const dropEarlier = records.prepare(
    `DELETE FROM sign_in_tries WHERE rowid IN (SELECT rowid FROM sign_in_tries WHERE until <= ? LIMIT ${MOST_DROPPED})`,
  );
  const forget = (email: string) => void drop.run(email);
  const check = async (email: string, isRight: () => Promise<boolean>): Promise<'right' | 'wrong' | 'paused'> => {
    const now = Date.now();
    dropEarlier.run(now);
    const tries = find.get(email, now) ?? 0;
    if (tries >= MOST_TRIES) return 'paused';
    // Counted before the check, so that many at once don't get past.
    count.run(email, tries + 1, now + PAUSE_MS);
    if (!(await isRight())) return 'wrong';
    forget(email);
    return 'right';
  };
  return { check, forget };
}
