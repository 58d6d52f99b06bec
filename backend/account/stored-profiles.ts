import type { Records } from '../database.ts';
import { boundedJson, type Fields, readEmail } from '../input.ts';
import { phoneHash } from '../phone-hash.ts';

/** With its photo, which pages make small and may name twice. */
export const LARGEST_PROFILE = 2_000_000;

/** What an account has of its own. */
const ACCOUNTS = ['email', 'signedUp', 'signedUpAt', 'id', 'userId'];
const NAMES = ['firstName', 'displayName'];
/** One photo, wherever it is named. */
const PHOTOS = ['avatar', 'avatarUrl', 'profileAvatarUrl', 'avatarBase64'];

export interface StoredProfile {
  fields: Fields;
  /** When the driver changed each field, in ms. */
  times: Record<string, number>;
}

/** The profiles of accounts, and those of phones that are in none. */
export function storedProfiles(records: Records) {
  const find = records.prepare<[string], { fields: string; times: string | null }>('SELECT fields, times FROM driver_profiles WHERE device_id = ?');
  const writeProfile = records.prepare(`
    INSERT INTO driver_profiles (device_id, email, fields, times, created_at) VALUES (@id, @email, @fields, @times, @now)
    ON CONFLICT (device_id) DO UPDATE SET email = excluded.email, fields = excluded.fields, times = excluded.times`);
  const writePhone = records.prepare('INSERT OR REPLACE INTO driver_phones (profile_id, phone_hash) VALUES (?, ?)');
  const drops = ['driver_profiles WHERE device_id', 'driver_phones WHERE profile_id'].map((which) => records.prepare(`DELETE FROM ${which} = ?`));

  const read = (id: string): StoredProfile | null => {
    const stored = find.get(id);
    return stored ? { fields: JSON.parse(stored.fields), times: JSON.parse(stored.times ?? '{}') } : null;
  };

  const write = (id: string, { fields, times }: StoredProfile): void => {
    const text = boundedJson(fields, LARGEST_PROFILE);
    writeProfile.run({ id, email: readEmail(fields.email), fields: text, times: JSON.stringify(times), now: Date.now() });
    writePhone.run(id, phoneHash(fields.phone));
  };

  return {
    read,
    write,
    /** Gives an account what it lacks of a phone's profile. Only the name stays there, for when the phone is signed out. */
    join(phone: string, account: string, isBack: boolean): void {
      const own = read(phone);
      const accounts = read(account);
      if (!own || !accounts) return;
      const news = Object.keys(own.fields).filter((name) => !ACCOUNTS.includes(name) && isNews(name, own, accounts, isBack));
      const joined = { fields: { ...accounts.fields, ...only(own.fields, news) }, times: { ...accounts.times, ...only(own.times, news) } };
      if (news.length && JSON.stringify(joined.fields).length <= LARGEST_PROFILE) write(account, joined);
      for (const drop of drops) drop.run(phone);
      const names = only(own.fields, NAMES);
      if (Object.values(names).some(Boolean)) write(phone, { fields: names, times: {} });
    },
  };
}

/** What a phone that was in the account before has changed since is the latest. Of others, it is what the account lacks. */
function isNews(name: string, own: StoredProfile, accounts: StoredProfile, isBack: boolean): boolean {
  const isLater = (own.times[name] ?? 0) > (accounts.times[name] ?? 0);
  if (isBack && isLater) return true;
  if (PHOTOS.includes(name)) return !PHOTOS.some((photo) => accounts.fields[photo]);
  const known = accounts.fields[name];
  return known === undefined || (known === '' && isLater);
}

const only = <Value>(values: Record<string, Value>, names: string[]): Record<string, Value> =>
  Object.fromEntries(Object.entries(values).filter(([name]) => names.includes(name)));
