import { randomUUID } from 'node:crypto';
import { isOtherDriver } from '../../lib/driver-profile.ts';
import type { Records } from '../database.ts';
import { boundedJson, type Fields, readEmail, readText } from '../input.ts';
import { phoneHash } from '../phone-hash.ts';

/** With its photo, which pages make small and may name twice. */
export const LARGEST_PROFILE = 2_000_000;

const LONGEST_NAME = 40;

interface Account {
  email: string;
  password: string;
  profile_id: string;
}

/** All that an account finds through the phones that are signed in to it. */
const RECORDS_OF_PHONES = ['signed_in_devices', 'driver_settings', 'saved_places', 'vehicles', 'drives', 'hazards'];

const namesIn = (profile: Fields | null) =>
  [profile?.firstName, profile?.displayName].flatMap((name) => readText(name)?.toLowerCase().split(' ')[0] ?? []);
/** Anybody may have typed it, and it is shown in a question of the app's own. */
const nameIn = (profile: Fields | null) =>
  (readText(profile?.displayName) ?? readText(profile?.firstName))?.replace(/\s+/g, ' ').slice(0, LONGEST_NAME) ?? null;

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
  const findOthers = records.prepare<[string, string], string>('SELECT device_id FROM signed_in_devices WHERE email = ? AND device_id <> ?').pluck();
  const renames = RECORDS_OF_PHONES.map((table) => records.prepare(`UPDATE ${table} SET device_id = ? WHERE device_id = ?`));
  const signOut = records.prepare('DELETE FROM signed_in_devices WHERE device_id = ?');

  const holdsThings = records
    .prepare<{ deviceId: string }, number>(`
      SELECT EXISTS (SELECT 1 FROM saved_places WHERE device_id = @deviceId) OR EXISTS (SELECT 1 FROM vehicles WHERE device_id = @deviceId)
        OR EXISTS (SELECT 1 FROM driver_settings WHERE device_id = @deviceId AND block = 'one-page-places' AND fields <> '{"places":[]}')`)
    .pluck();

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

  /** Whether a phone may have another driver than an address; nobody but them can tell people who share a name or an address. */
  const isSomebodyElses = (deviceId: string, email: string, isMine: boolean): boolean => {
    const account = findSignedIn.get(deviceId);
    if (account) return account.email !== email;
    const known = read(deviceId);
    const address = readEmail(known?.email);
    if (address && address !== email) return true;
    const hasAccount = findAccount.get(email) !== undefined;
    const [here, there] = [namesIn(known), namesIn(hasAccount || isMine ? ofEmail(email) : null)];
    if (!here.length) return hasAccount && holdsThings.get({ deviceId }) === 1;
    // An account without a name takes the first that a phone with its address brings.
    return there.length ? !here.some((name) => there.includes(name)) : hasAccount && address !== email;
  };

  /** Takes the account from all phones but one. What they brought into it stays there, under names that no phone has. */
  const signOutOthers = (email: string, deviceId: string) => {
    for (const other of findOthers.all(email, deviceId)) {
      const name = `left-${randomUUID()}`;
      for (const rename of renames) rename.run(name, other);
    }
  };

  return {
    ofDevice,
    ofEmail,
    isSignedIn: (deviceId: string): boolean => findSignedIn.get(deviceId) !== undefined,
    isSomebodyElses,
    nameOfDevice: (deviceId: string): string | null => nameIn(ofDevice(deviceId)),
    nameOfEmail: (email: string): string | null => nameIn(ofEmail(email)),
    /**
     * Who has signed up on another phone with an address that has no account: perhaps the driver, perhaps anybody else. A
     * phone with a profile for it doesn't need to know.
     */
    claimFor(email: string, deviceId: string): string | null {
      const hasOwn = readEmail(read(deviceId)?.email) === email || (ownProfile(deviceId) && !isSomebodyElses(deviceId, email, true));
      if (findAccount.get(email) || hasOwn) return null;
      const elsewhere = ofEmail(email);
      return elsewhere && (nameIn(elsewhere) ?? 'Driver');
    },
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
    signIn: records.transaction((deviceId: string, email: string) => {
      const own = ownProfile(deviceId);
      signIn.run(deviceId, email);
      const { profile_id: id } = findAccount.get(email)!;
      const profile = read(id);
      // An account that was made without a name gets it from the first phone that has one.
      if (own && !profile?.firstName && !profile?.displayName) write(id, { ...own, email }, JSON.stringify({ ...own, email }));
    }),
    /**
     * Gives an address its password and, with the first one, a profile that no phone can write without it. With another one
     * every phone has to show that it knows it.
     */
    keepPassword: records.transaction((email: string, password: string, deviceId: string, hasSignedUpElsewhere: boolean) => {
      if (changePassword.run(password, email).changes) return signOutOthers(email, deviceId);
      const id = randomUUID();
      // Whoever proved the address is its driver, whatever a stranger may have typed with it before.
      const known = hasSignedUpElsewhere ? ofEmail(email) : findSignedIn.get(deviceId) ? null : read(deviceId);
      const profile = { signedUpAt: Date.now(), ...known, email, signedUp: true };
      write(id, profile, JSON.stringify(profile));
      addAccount.run(email, password, id);
    }),
  };
}

export type ProfileRecords = ReturnType<typeof profileRecords>;
