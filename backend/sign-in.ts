import type { Express } from 'express';
import { type Fields, readDeviceId, readEmail, readFields } from './input.ts';
import type { OneTimeCodes } from './one-time-codes.ts';
import { hashPassword, isPassword } from './passwords.ts';
import type { ProfileRecords } from './profile-records.ts';

const LONGEST_PASSWORD = 1000;
const MOST_TRIES = 5;
const PAUSE_MINUTES = 10;
const PAUSE_MS = PAUSE_MINUTES * 60_000;
const CODE = /^\s*\d{6}\s*$/;

const TOO_MANY_TRIES = `Too many tries. Wait ${PAUSE_MINUTES} minutes, then try again.`;

/**
 * Signs a phone in to the account of an e-mail address. The page has one field for secrets, so an account without a
 * password is opened in three goes: any password makes us send a code to the address; the code, typed in place of the
 * password, proves who reads mail there; the next password is then the account's.
 */
export function signInEndpoint(app: Express, profiles: ProfileRecords, codes: OneTimeCodes, profileOf: (deviceId: string) => Fields | null) {
  const fits = limitedTries();
  /** Who has proven an address, on which phone, and by which code. */
  const proofs = new Map<string, { email: string; code: string; until: number }>();

  /** Why the phone isn't signed in, or null when it is. */
  async function signIn(email: string, password: string, deviceId: string): Promise<string | null> {
    const stored = profiles.passwordOf(email);
    if (stored) {
      const result = await fits(email, () => isPassword(password, stored));
      if (result !== 'right') return result === 'wrong' ? 'Wrong password. Try again.' : TOO_MANY_TRIES;
    } else {
      const isCode = CODE.test(password);
      if (isCode && codes.redeem(email, password)) proofs.set(deviceId, { email, code: password.trim(), until: Date.now() + PAUSE_MS });
      const proof = proofs.get(deviceId);
      if (proof?.email !== email || proof.until <= Date.now()) return askForCode(email, isCode);
      if (!profiles.ofEmail(email)) return `There is no account for ${email} yet. Create one below.`;
      // Pressing the button twice must not make the code the password.
      if (password.trim() === proof.code) return 'Your e-mail address is confirmed. Now enter the password you want to keep.';
      proofs.delete(deviceId);
      profiles.openAccount(email, await hashPassword(password));
    }
    profiles.signIn(deviceId, email);
    return null;
  }

  /** The same words whether or not there is an account: only who reads mail at the address may know. */
  function askForCode(email: string, isWrongCode: boolean): string {
    if (codes.isUsedUp(email)) return TOO_MANY_TRIES;
    const isNew = codes.send(email);
    const wrong = isWrongCode && !isNew ? 'That code is not right. ' : '';
    return `${wrong}We sent a 6-digit code to ${email}. Enter it here once, in place of the password.`;
  }

  app.post('/api/korvel-tambo/driver-profile/signin', async (request, response) => {
    const { email: sentEmail, password, deviceId: sentId } = readFields(request.body);
    const email = readEmail(sentEmail);
    const deviceId = readDeviceId(sentId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!email || typeof password !== 'string' || !password || password.length > LONGEST_PASSWORD) {
      return void response.status(400).json({ ok: false, error: 'invalid_sign_in', message: 'Enter your e-mail address and a password.' });
    }
    const refusal = await signIn(email, password, deviceId);
    if (refusal) return void response.status(401).json({ ok: false, error: 'not_signed_in', message: refusal });
    response.json({ ok: true, profile: profileOf(deviceId) });
  });
}

/** Checks secrets of an address, at most so many wrong ones in a row before a pause. */
function limitedTries() {
  const failed = new Map<string, { tries: number; until: number }>();
  return async (email: string, check: () => Promise<boolean>): Promise<'right' | 'wrong' | 'paused'> => {
    const earlier = failed.get(email);
    const tries = earlier && earlier.until > Date.now() ? earlier.tries : 0;
    if (tries >= MOST_TRIES) return 'paused';
    // Counted before the check, so that many at once don't get past.
    failed.set(email, { tries: tries + 1, until: Date.now() + PAUSE_MS });
    if (!(await check())) return 'wrong';
    failed.delete(email);
    return 'right';
  };
}
