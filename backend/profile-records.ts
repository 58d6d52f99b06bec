import { randomUUID } from 'node:crypto';
import type { Records } from './database.ts';
import { type Fields, readEmail } from './input.ts';

interface Account {
  email: string;
  password: string;
  profile_id: string;
}

/** Drivers' profiles. A phone has one of its own until its driver signs in; from then on it shares the account's. */
export function profileRecords(records: Records) {
  const find = records.prepare<[string], { fields: string }>('SELECT fields FROM driver_profiles WHERE device_id = ?');
  // Whoever used the address first owns it until somebody proves otherwise; a later profile can't take its place.
  const findFirst = records.prepare<[string], { fields: string }>(
    'SELECT fields FROM driver_profiles WHERE email = ? ORDER BY created_at LIMIT 1',
  );
  const write = records.prepare(`
    INSERT INTO driver_profiles (device_id, email, fields, created_at) VALUES (@id, @email, @fields, @now)
    ON CONFLICT (device_id) DO UPDATE SET email = excluded.email, fields = excluded.fields`);
  const findAccount = records.prepare<[string], Account>('SELECT * FROM driver_accounts WHERE email = ?');
  const addAccount = records.prepare('INSERT INTO driver_accounts (email, password, profile_id) VALUES (?, ?, ?)');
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

  return {
    ofDevice,
    ofEmail,
    /** Lays fields over a device's profile, and answers the whole. */
    save(deviceId: string, fields: Fields): Fields {
      // Another address is another driver, who must not write into this one's account.
      const account = findSignedIn.get(deviceId);
      if (account && 'email' in fields && readEmail(fields.email) !== account.email) signOut.run(deviceId);
      const profile = { ...ofDevice(deviceId), ...fields };
      const id = findSignedIn.get(deviceId)?.profile_id ?? deviceId;
      write.run({ id, email: readEmail(profile.email), fields: JSON.stringify(profile), now: Date.now() });
      return profile;
    },
    passwordOf: (email: string) => findAccount.get(email)?.password ?? null,
    signIn: (deviceId: string, email: string) => void signIn.run(deviceId, email),
    /** Gives an address its password, and a profile that no phone can write without it. */
    openAccount: records.transaction((email: string, password: string) => {
      const id = randomUUID();
      const profile = { signedUpAt: Date.now(), ...ofEmail(email), signedUp: true };
      write.run({ id, email, fields: JSON.stringify(profile), now: Date.now() });
      addAccount.run(email, password, id);
    }),
  };
}

export type ProfileRecords = ReturnType<typeof profileRecords>;
