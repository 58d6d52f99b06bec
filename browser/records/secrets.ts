/*
 * Keeps short texts encrypted with AES-GCM in IndexedDB. One store has both the key, under a fixed
 * name, and each secret with its IV, under the secret's own name. Each call opens its own
 * connection, and failures come back as false, null or a warning instead of an exception.
 */
import { type DBSchema, openDB } from 'idb';

const NAME = 'kt_credentials';
const STORE = 'secrets';
const KEY = 'key';

/**
 * A secret must not be named 'key': it would take the place of the key itself.
 */
interface Secrets extends DBSchema {
  [STORE]: { key: string; value: CryptoKey | { iv: Uint8Array<ArrayBuffer>; bytes: ArrayBuffer } };
}

/**
 * Credentials of the driver's at other services. They lie encrypted, under a key that the browser uses for us but never
 * hands out, so that a copy of the stored data is worth nothing.
 */
const open = () =>
  openDB<Secrets>(NAME, 1, { upgrade: (database) => void database.createObjectStore(STORE) });

/** Answers whether the phone keeps it. */
export async function keepSecret(name: string, text: string): Promise<boolean> {
  try {
    const database = await open();
    let key = await database.get(STORE, KEY);
    // Made once and then reused, as a new key would leave earlier secrets unreadable. `false`
    // makes it non-extractable.
    if (!(key instanceof CryptoKey)) {
      key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
      await database.put(STORE, key, KEY);
    }
    // AES-GCM must never use an IV twice with one key. Reading needs the same IV, so it is stored
    // beside the bytes.
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const bytes = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text));
    await database.put(STORE, { iv, bytes }, name);
    database.close();
    return true;
  } catch (error) {
    console.warn('[Secrets] not kept', error);
    return false;
  }
}

export async function readSecret(name: string): Promise<string | null> {
  try {
    const database = await open();
    const [key, kept] = await Promise.all([database.get(STORE, KEY), database.get(STORE, name)]);
    database.close();
    if (!(key instanceof CryptoKey) || !kept || kept instanceof CryptoKey) return null;
    // Decrypting rejects when key, IV or bytes don't match; awaited inside the `try`, that becomes
    // null.
    return new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv: kept.iv }, key, kept.bytes));
  } catch {
    return null;
  }
}

export async function forgetSecret(name: string): Promise<void> {
  try {
    const database = await open();
    await database.delete(STORE, name);
    database.close();
  } catch (error) {
    console.warn('[Secrets] not forgotten', error);
  }
}

export function forgetSecrets(): void {
  try {
    // Takes the key along with the secrets. An open connection would hold the deletion up.
    indexedDB.deleteDatabase(NAME);
  } catch (error) {
    console.warn('[Secrets] not forgotten', error);
  }
}
