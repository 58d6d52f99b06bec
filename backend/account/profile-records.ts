import { randomUUID } from 'node:crypto';
import { isOtherDriver } from '../../lib/driver-profile.ts';
import type { Records } from '../database.ts';
import { owners } from '../drivers.ts';
import { type Fields, readEmail, readText } from '../input.ts';
import { joining } from './join.ts';
import { PLACES_BLOCK } from './one-page-places.ts';
import { routeWishes } from './route-wishes.ts';
import { storedProfiles } from './stored-profiles.ts';

const LONGEST_NAME = 40;

interface Account {
  email: string;
  password: string;
  profile_id: string;
}

export interface SignIn {
  deviceId: string;
  email: string;
  /** The hash of a password that the account gets with this sign-in. */
  newPassword?: string;
  /** Whether who has signed up with the address on another phone is the driver. */
  hasSignedUpElsewhere: boolean;
  /** Whether the phone was in this account before. */
  isBack: boolean;
  /** Another identity for the phone, so that no copy of it is the driver any more. */
  renewedId?: string;
}

const namesIn = (profile: Fields | null) =>
  [profile?.firstName, profile?.displayName].flatMap((name) => readText(name)?.toLowerCase().split(' ')[0] ?? []);
/** Anybody may have typed it, and it is shown in a question of the app's own. */
const nameIn = (profile: Fields | null) =>
  (readText(profile?.displayName) ?? readText(profile?.firstName))?.replace(/\s+/g, ' ').slice(0, LONGEST_NAME) ?? null;

/** What a phone keeps for itself, and so takes along to a new identity. */
const KEPT_BY_PHONES = ['driver_settings', 'driver_profiles'];

/** Drivers' profiles and accounts. A phone has a profile of its own until its driver signs in; from then on it shares the account's. */
export function profileRecords(records: Records) {
  const profiles = storedProfiles(records);
  const join = joining(records);
  const wishes = routeWishes(records);
  // For a phone that brings no profile of its own.
  const findFirst = records.prepare<[string], string>('SELECT device_id FROM driver_profiles WHERE email = ? ORDER BY created_at LIMIT 1').pluck();
  const findAccount = records.prepare<[string], Account>('SELECT * FROM driver_accounts WHERE email = ?');
  const addAccount = records.prepare('INSERT INTO driver_accounts (email, password, profile_id) VALUES (?, ?, ?)');
  const changePassword = records.prepare('UPDATE driver_accounts SET password = ? WHERE email = ?');
  const findSession = records.prepare<[string], string>('SELECT email FROM signed_in_devices WHERE device_id = ?').pluck();
  const addSession = records.prepare('INSERT OR REPLACE INTO signed_in_devices (device_id, email) VALUES (?, ?)');
  const endSession = records.prepare('DELETE FROM signed_in_devices WHERE device_id = ?');
  const endAllSessions = records.prepare('DELETE FROM signed_in_devices WHERE email = ?');
  const ownerOf = owners(records);
  const renames = KEPT_BY_PHONES.map((table) => records.prepare(`UPDATE OR REPLACE ${table} SET device_id = @renewed WHERE device_id = @deviceId`));

  const holdsThings = records
    .prepare<{ deviceId: string }, number>(`
      SELECT EXISTS (SELECT 1 FROM saved_places WHERE device_id = @deviceId) OR EXISTS (SELECT 1 FROM vehicles WHERE device_id = @deviceId)
        OR EXISTS (SELECT 1 FROM driver_settings WHERE device_id = @deviceId AND block = '${PLACES_BLOCK}' AND fields <> '{"places":[]}')
        OR EXISTS (SELECT 1 FROM drivers JOIN connections ON asker = drivers.id OR asked = drivers.id WHERE holder = @deviceId)
        OR EXISTS (SELECT 1 FROM drivers JOIN posts ON driver = drivers.id WHERE holder = @deviceId)`)
    .pluck();

  const read = (id: string): Fields | null => profiles.read(id)?.fields ?? null;
  const ofDevice = (deviceId: string) => read(ownerOf(deviceId));
  /**
   * The profile of who proves an address. Nobody has proved it yet where there is no account, and it may have been mistyped:
   * then it is no more than what the driver is called.
   */
  const ofEmail = (email: string): Fields | null => {
    const account = findAccount.get(email);
    if (account) return read(account.profile_id);
    const first = findFirst.get(email);
    const name = first && nameIn(read(first));
    return first ? { ...(name && { firstName: name, displayName: name }), email, signedUp: true } : null;
  };

  /** What the driver of a phone has made there, before it belonged to any account. */
  const ownProfile = (deviceId: string): Fields | null => {
    const profile = findSession.get(deviceId) ? null : read(deviceId);
    return profile?.signedUp === true ? profile : null;
  };

  /** Whether a phone may have another driver than an address; nobody but them can tell people who share a name or an address. */
  const isSomebodyElses = (deviceId: string, email: string, isMine: boolean): boolean => {
    const account = findSession.get(deviceId);
    if (account) return account !== email;
    const known = read(deviceId);
    const address = readEmail(known?.email);
    if (address && address !== email) return true;
    const hasAccount = findAccount.get(email) !== undefined;
    const [here, there] = [namesIn(known), namesIn(hasAccount || isMine ? ofEmail(email) : null)];
    if (!here.length) return hasAccount && holdsThings.get({ deviceId }) === 1;
    // An account without a name takes the first that a phone with its address brings.
    return there.length ? !here.some((name) => there.includes(name)) : hasAccount && address !== email;
  };

  /** Gives an address its first password, and with it a profile that no phone can write without it. */
  const addFirst = ({ deviceId, email, hasSignedUpElsewhere }: SignIn, password: string): void => {
    const id = randomUUID();
    // Whoever proved the address is its driver, whatever a stranger may have typed with it before.
    const known = hasSignedUpElsewhere ? { fields: ofEmail(email) ?? {}, times: {} } : findSession.get(deviceId) ? null : profiles.read(deviceId);
    profiles.write(id, { fields: { signedUpAt: Date.now(), ...known?.fields, email, signedUp: true }, times: known?.times ?? {} });
    addAccount.run(email, password, id);
  };

  return {
    ofDevice,
    ofEmail,
    isSignedIn: (deviceId: string): boolean => findSession.get(deviceId) !== undefined,
    isSomebodyElses,
    /** Whether somebody has signed up on the phone with another address. */
    hasOtherAddress: (deviceId: string, email: string): boolean => (readEmail(ofDevice(deviceId)?.email) ?? email) !== email,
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
    /** Lays fields over a device's profile, unless they were changed later already. */
    save: records.transaction((deviceId: string, fields: Fields, changedAt: (field: string) => number = Date.now): void => {
      const earlier = ofDevice(deviceId) ?? {};
      const address = readEmail(earlier.email);
      const isElsewhere = address !== null && 'email' in fields && readEmail(fields.email) !== address;
      // An account belongs to its address: nobody with another one writes into it or takes anything from it.
      const { changes: wasSignedIn } = isElsewhere ? endSession.run(deviceId) : { changes: 0 };
      const startsAnew = wasSignedIn || (isElsewhere && fields.signedUp === true && isOtherDriver(earlier, fields));
      const id = ownerOf(deviceId);
      const known = (!startsAnew && profiles.read(id)) || { fields: {}, times: {} };
      const news = Object.entries(fields).filter(([name]) => Math.min(known.times[name] ?? 0, Date.now()) <= changedAt(name));
      const times = Object.fromEntries(news.map(([name]) => [name, changedAt(name)]));
      profiles.write(id, { fields: { ...known.fields, ...Object.fromEntries(news) }, times: { ...known.times, ...times } });
    }),
    passwordOf: (email: string) => findAccount.get(email)?.password ?? null,
    /** All of it or nothing. Answers the identity that the phone has from then on. */
    signIn: records.transaction((signIn: SignIn): string => {
      const { deviceId, email, newPassword, isBack, renewedId } = signIn;
      if (newPassword && changePassword.run(newPassword, email).changes) {
        wishes.leaveWithPhones(email);
        endAllSessions.run(email);
      } else if (newPassword) addFirst(signIn, newPassword);
      join(deviceId, findAccount.get(email)!.profile_id, isBack);
      const id = renewedId ?? deviceId;
      if (id !== deviceId) {
        endSession.run(deviceId);
        for (const rename of renames) rename.run({ deviceId, renewed: id });
      }
      addSession.run(id, email);
      return id;
    }),
  };
}

export type ProfileRecords = ReturnType<typeof profileRecords>;
