import { randomUUID } from 'node:crypto';
import type { Express, Request, Response } from 'express';
import type { Records } from '../database.ts';
import { type Fields, readDeviceId, readEmail, readFields, readText } from '../input.ts';
import { networkOf, sharedRoom } from '../room.ts';
import { askerOf, oneByOne } from '../turns.ts';
import type { OneTimeCodes } from './one-time-codes.ts';
import { hashPassword, isPassword } from './passwords.ts';
import type { Claim, ProfileRecords } from './profile-records.ts';

const LONGEST_PASSWORD = 1000;
const MOST_TRIES = 5;
const PAUSE_MINUTES = 10;
const PAUSE_MS = PAUSE_MINUTES * 60_000;

interface Refusal {
  message: string;
  /** The page then shows a field for the code. */
  codeRequired?: boolean;
  /** The page then asks the driver whether this profile is theirs, and says so as `isMine`. */
  claim?: Claim;
  /** The account could be made once the phone has been handed over. */
  needsPhone?: boolean;
}

interface SigningIn {
  email: string;
  password: string;
  /** Empty where the page asked for one and got none. */
  code: string | null;
  deviceId: string;
  claim: Claim | null;
  /** Null from pages that can ask and haven't. */
  isMine: unknown;
  /** The phone has been somebody else's. */
  isOther: boolean;
}

/**
 * Signs a phone in to the account of an e-mail address: with its password, or with a code that was sent there. The
 * password that comes with such a code is the account's from then on: the first one, or one for who forgot it.
 */
export function signInEndpoint(app: Express, records: Records, profiles: ProfileRecords, codes: OneTimeCodes, profileOf: (deviceId: string) => Fields | null) {
  const keepFor = sharedRoom(records);
  const tries = limitedTries();

  /** Why the phone isn't signed in, or null when it is. */
  async function signIn(request: Request, { email, password, code, deviceId, claim, isMine, isOther }: SigningIn): Promise<Refusal | null> {
    const stored = profiles.passwordOf(email);
    if (code && codes.isRight(email, code)) {
      if (!stored) {
        // The code stays good for the next step.
        const refusal = { message: `There is no account for ${email} yet. Create one below.` };
        if (claim && isMine === null) return { ...refusal, claim };
        // A phone without a driver takes the new account, and its page then asks for a name.
        const isEmpty = !profiles.hasProfileFor(email, deviceId, isMine !== false);
        if (isEmpty && (isOther || isMine === undefined)) return { ...refusal, needsPhone: isMine !== undefined };
      }
      codes.redeem(email, code);
      if (!stored || !(await isPassword(password, stored))) {
        const hash = await hashPassword(password);
        keepFor(request, () => profiles.keepPassword(email, hash, deviceId, isMine !== false));
      }
      tries.forget(email);
    } else if (stored) {
      const result = await tries.check(email, () => isPassword(password, stored));
      // When the answer to a right code was lost, the password is the account's by now.
      if (result !== 'right' && code !== null) return askAgain(request, email, code);
      if (result === 'wrong') return { message: 'Wrong password. Try again.' };
      // Anybody can use up a driver's tries. The driver still gets in.
      if (result === 'paused') return askForCode(request, email, `Too many tries. Wait ${PAUSE_MINUTES} minutes, or enter the code that we sent to ${email} to make this password yours.`);
    } else {
      return askAgain(request, email, code);
    }
    keepFor(request, () => profiles.signIn(deviceId, email));
    return null;
  }

  /**
   * A code may have been used up or have grown too old, so there is always a new one. The same words whether or not there
   * is an account: only who reads mail at the address may know.
   */
  const askAgain = (request: Request, email: string, code: string | null): Refusal =>
    askForCode(
      request,
      email,
      code ? 'That code is not right. Look for the latest one in your mail.' : `We sent a code to ${email}. Enter it to make this password yours.`,
    );

  function askForCode(request: Request, email: string, message: string): Refusal {
    const isSent = codes.send(email, networkOf(request));
    return { codeRequired: true, message: isSent ? message : 'Too many codes were asked for here. Wait 10 minutes, or enter one that you have.' };
  }

  const answer = async (request: Request, response: Response) => {
    if (response.destroyed) return;
    const { email: sentEmail, password, code, deviceId: sentId, isMine } = readFields(request.body);
    const email = readEmail(sentEmail);
    const deviceId = readDeviceId(sentId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!email || typeof password !== 'string' || !password || password.length > LONGEST_PASSWORD) {
      return void response.status(400).json({ ok: false, error: 'invalid_sign_in', message: 'Enter your e-mail address and a password.' });
    }
    // All that a driver has hangs on the phone's identity, so somebody else gets another one.
    const claim = profiles.claimFor(email, deviceId);
    // Some go by another name on another phone, which only they can tell.
    const canBeTheirs = profiles.isOnItsOwn(deviceId);
    const isSaidToBe = isMine === true && (claim ? claim.isHere : canBeTheirs);
    const isOther = !isSaidToBe && profiles.isSomebodyElses(deviceId, email);
    const newId = isOther ? `ktd-${randomUUID()}` : undefined;
    const refusal = await signIn(request, {
      email,
      password,
      code: typeof code === 'string' ? (readText(code) ?? '') : null,
      deviceId: newId ?? deviceId,
      claim,
      isMine,
      isOther,
    });
    if (refusal) return void response.status(401).json({ ok: false, error: 'not_signed_in', ...refusal });
    response.json({ ok: true, profile: profileOf(newId ?? deviceId), newId, ...(newId && { canBeTheirs }) });
  };
  // Checking a password takes up one of the few threads that also read the files of pages.
  const turn = oneByOne();
  app.post('/api/korvel-tambo/driver-profile/signin', (request, response) => turn(askerOf(request), () => answer(request, response)));
}

/** Checks secrets of an address, at most so many wrong ones in a row before a pause. */
function limitedTries() {
  const failed = new Map<string, { tries: number; until: number }>();
  const forget = (email: string) => void failed.delete(email);
  const check = async (email: string, isRight: () => Promise<boolean>): Promise<'right' | 'wrong' | 'paused'> => {
    const earlier = failed.get(email);
    const tries = earlier && earlier.until > Date.now() ? earlier.tries : 0;
    if (tries >= MOST_TRIES) return 'paused';
    // Counted before the check, so that many at once don't get past.
    failed.set(email, { tries: tries + 1, until: Date.now() + PAUSE_MS });
    if (!(await isRight())) return 'wrong';
    forget(email);
    return 'right';
  };
  return { check, forget };
}
