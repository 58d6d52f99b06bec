import { randomUUID } from 'node:crypto';
import { isOtherDriver } from '../../lib/driver-profile.ts';
import type { Records } from '../database.ts';
import { boundedJson, type Fields, readEmail } from '../input.ts';
import { phoneHash } from '../phone-hash.ts';

/** With its photo, which pages make small and may name twice. */
export const LARGEST_PROFILE = 2_000_000;

interface Account {
  email: string;
  password: string;
  profile_id: string;
}

/** Drivers' profiles. A phone has one of its own until its driver signs in; from then on it shares the account's. */
export function profileRecords(records: Records) {
  const find = records.prepare<[string], { fields: string }>('SELECT fields FROM driver_profiles WHERE device_id = ?');
  // For a phone that brings no profile of its own.
  const findFirst = records.prepare<[string], { fields: string }>(
    'SELECT fields FROM driver_profiles WHERE email = ? ORDER BY created_at LIMIT 1',
  );
  const writeProfile = records.prepare(`
    INSERT INTO driver_profiles (device_id, email, fields, created_at) VALUES (@id, @email, @fields, @now)
    ON CONFLICT (device_id) DO UPDATE SET email = excluded.email, fields = excluded.fields`);
  const writePhone = records.prepare('INSERT OR REPLACE INTO driver_phones (profile_id, phone_hash) VALUES (?, ?)');
  const findAccount = records.prepare<[string], Account>('SELECT * FROM driver_accounts WHERE email = ?');
  const addAccount = records.prepare('INSERT INTO driver_accounts (email, password, profile_id) VALUES (?, ?, ?)');
  const changePassword = records.prepare('UPDATE driver_accounts SET password = ? WHERE email = ?');
  const findSignedIn = records.prepare<[string], Account>(
    'SELECT driver_accounts.* FROM driver_accounts JOIN signed_in_devices USING (email) WHERE device_id = ?',
  );
  const signIn = records.prepare('INSERT OR REPLACE INTO signed_in_devices (device_id, email) VALUES (?, ?)');
  const signOut = records.prepare('DELETE FROM signed_in_devices WHERE device_id = ?');

  const read = (id: string): Fields | null => {
    const stored = find.get(id);
    return stored ? (JSON.parse(stored.fields) as Fields) : null;
  };
  const ofDevice = (deviceId: string) => read(findSignedIn.get(deviceId)?.profile_id ?? deviceId);
  const ofEmail = (email: string): Fields | null => {
    const account = findAccount.get(email);
    if (account) return read(account.profile_id);
    const first = findFirst.get(email);
    return first ? (JSON.parse(first.fields) as Fields) : null;
  };

  const write = (id: string, profile: Fields, fields: string) => {
    writeProfile.run({ id, email: readEmail(profile.email), fields, now: Date.now() });
    writePhone.run(id, phoneHash(profile.phone));
  };

  /** What the driver of a phone has made there, before it belonged to any account. */
  const ownProfile = (deviceId: string): Fields | null => {
    const profile = findSignedIn.get(deviceId) ? null : read(deviceId);
    return profile?.signedUp === true ? profile : null;
  };

  return {
    ofDevice,
    ofEmail,
    isSignedIn: (deviceId: string): boolean => findSignedIn.get(deviceId) !== undefined,
    isSomebodyElses(deviceId: string, email: string): boolean {
      const account = findAccount.get(email);
      const signedIn = findSignedIn.get(deviceId) !== undefined;
      return isOtherDriver({ ...ofDevice(deviceId), signedIn }, { ...(account && read(account.profile_id)), email });
    },
    /** Whether the phone's profile could belong to an address that has no account yet. */
    mayBeMistyped: (deviceId: string, email: string): boolean => !findAccount.get(email) && ownProfile(deviceId) !== null,
    hasProfileFor: (email: string, deviceId: string): boolean => Boolean(ownProfile(deviceId) ?? ofEmail(email)),
    /** Lays fields over a device's profile, and answers the whole. */
    save: records.transaction((deviceId: string, fields: Fields): Fields => {
      const earlier = ofDevice(deviceId) ?? {};
      const address = readEmail(earlier.email);
      const isElsewhere = address !== null && 'email' in fields && readEmail(fields.email) !== address;
      // An account belongs to its address: nobody with another one writes into it or takes anything from it.
      const { changes: wasSignedIn } = isElsewhere ? signOut.run(deviceId) : { changes: 0 };
      const startsAnew = wasSignedIn || (isElsewhere && fields.signedUp === true && isOtherDriver(earlier, fields));
      const profile = startsAnew ? fields : { ...earlier, ...fields };
      write(findSignedIn.get(deviceId)?.profile_id ?? deviceId, profile, boundedJson(profile, LARGEST_PROFILE));
      return profile;
    }),
    passwordOf: (email: string) => findAccount.get(email)?.password ?? null,
    signIn: (deviceId: string, email: string) => void signIn.run(deviceId, email),
    /** Gives an address its password and, with the first one, a profile that no phone can write without it. */
    keepPassword: records.transaction((email: string, password: string, deviceId: string) => {
      if (changePassword.run(password, email).changes) return;
      const id = randomUUID();
      // Whoever proved the address is its driver, whatever a stranger may have typed with it before.
      const profile = { signedUpAt: Date.now(), ...(ownProfile(deviceId) ?? ofEmail(email)), email, signedUp: true };
      write(id, profile, JSON.stringify(profile));
      addAccount.run(email, password, id);
    }),
  };
}

export type ProfileRecords = ReturnType<typeof profileRecords>;
