import { contactKey, readTrustedContacts, type TrustedContact } from '../lib/trusted-contacts.ts';
import { hiddenList } from './sign-in/signed-out.ts';
import { deviceStore } from './storage.ts';

const SYNCED_KEY = 'kt_synced_contacts';
const TRUSTED_KEY = 'kt_trusted_contacts';

/** A contact that the driver picked. Some writers keep lists of names and single numbers. */
export interface SyncedContact {
  name: string;
  tel: string[];
  email: string[];
}

const list = (key: string): unknown[] => {
  const stored = deviceStore.readJson<unknown>(key);
  return Array.isArray(stored) ? stored : [];
};

export const syncedContacts = (): SyncedContact[] =>
  list(SYNCED_KEY).map((entry) => {
    const { name, tel, email } = (entry ?? {}) as Record<string, unknown>;
    const texts = (value: unknown) => [value].flat().filter((text) => typeof text === 'string');
    return { name: texts(name)[0] ?? '', tel: texts(tel), email: texts(email) };
  });

/** As it is stored: whole records, or keys of name and number, by whoever wrote it. */
export const trustedEntries = (): unknown[] => list(TRUSTED_KEY);
export const storeTrustedEntries = (entries: unknown[]): boolean => deviceStore.writeJson(TRUSTED_KEY, entries);

/** Keys are written in small letters and bare digits; the contact itself has its name and number as the driver knows them. */
function asSynced(entries: unknown[]): unknown[] {
  const known = syncedContacts();
  return entries.map((entry) => (typeof entry === 'string' && known.find((contact) => contactKey(contact) === entry)) || entry);
}

/** Who is trusted and isn't among them any more stays with the whole number: a key lacks the "+" that leads to another country. */
export function storeSyncedContacts(contacts: object[]): boolean {
  const entries = trustedEntries();
  const before = asSynced(entries);
  if (!deviceStore.writeJson(SYNCED_KEY, contacts)) return false;
  const kept = asSynced(entries).map((entry, i) => (entry === entries[i] ? before[i] : entries[i]));
  if (kept.some((entry, i) => entry !== entries[i])) storeTrustedEntries(kept);
  return true;
}

/** One of them; undefined when it names nobody. */
export const trustedContact = (entry: unknown): TrustedContact | undefined => readTrustedContacts(asSynced([entry]))[0];
/** Everybody whom the driver trusts, in whichever form they are kept. */
export const trustedContacts = (): TrustedContact[] => readTrustedContacts(asSynced(trustedEntries()));
/** Whom to tell in an emergency. */
export const emergencyEntries = (): unknown[] => [...trustedEntries(), ...hiddenList(TRUSTED_KEY)];
export const emergencyContacts = (): TrustedContact[] => readTrustedContacts(asSynced(emergencyEntries()));
