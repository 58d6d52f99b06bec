/*
 * Reads the phone's contacts through the native plugin, hashes their numbers and sends names and
 * hashes to the backend under the stored device id. A sync runs in a fixed order: device id,
 * permission, reading, hashing, request. Pages reach the methods through `window.KTContactsSync`,
 * which exists once `installContactsSync` has run. Callers of `syncContacts` must expect both an
 * `ok: false` answer and a rejection, while `getSyncedContacts` turns its failures into answers.
 */
import { askAsDriver } from '../../browser/driver-requests.ts';
import { contactsPlugin, type PhoneContact } from '../../browser/native-shell.ts';
import { storedDeviceId } from '../../browser/records/device-id.ts';
import { normalizePhone } from '../../lib/phone-number.ts';

/** A weak signal needs a while for a thousand contacts. */
const SYNCED_WITHIN_MS = 60_000;

export interface ContactHashEntry {
  name: string;
  /** SHA-256 of the normalised number, in lower-case hexadecimals. */
  phoneHash: string;
}

export interface SyncReply {
  ok?: boolean;
  error?: string;
  synced?: number;
  matchedUsers?: number;
}

async function checkPermission(): Promise<string> {
  const plugin = contactsPlugin();
  if (!plugin) return 'unavailable';
  try {
    return (await plugin.checkPermissions()).contacts;
  } catch (error) {
    console.warn('[ContactsSync] checkPermission failed', error);
    return 'unavailable';
  }
}

async function requestPermission(): Promise<string> {
  const plugin = contactsPlugin();
  if (!plugin) return 'unavailable';
  try {
    return (await plugin.requestPermissions()).contacts;
  } catch (error) {
    console.warn('[ContactsSync] requestPermission failed', error);
    // For `syncContacts` this is the same as 'unavailable': whatever isn't 'granted' stops it.
    return 'denied';
  }
}

async function sha256(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  // Each byte takes two digits, so 10 becomes "0a". Without the padding the hash would lose digits
  // and match no other SHA-256 of the same number.
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** Each number once, under the name of the contact that has it first. The numbers themselves stay on the phone. */
export async function hashContacts(contacts: PhoneContact[]): Promise<ContactHashEntry[]> {
  const names = new Map<string, string>();
  for (const { name, phones } of contacts) {
    for (const { number } of phones ?? []) {
      const digits = normalizePhone(number ?? '');
      // A number that normalises to nothing stays an empty text and is skipped, not hashed.
      const phoneHash = digits && (await sha256(digits));
      // A later contact with the same number changes nothing, even where the first has no name and
      // is kept as ''.
      if (phoneHash && !names.has(phoneHash)) names.set(phoneHash, name?.display ?? '');
    }
  }
  return Array.from(names, ([phoneHash, name]) => ({ name, phoneHash }));
}

async function readAndHashContacts(): Promise<ContactHashEntry[]> {
  const plugin = contactsPlugin();
  // A sync without the plugin ends before this, with 'permission_denied', because both permission
  // methods answer 'unavailable'.
  if (!plugin) throw new Error('contacts_plugin_unavailable');
  const { contacts } = await plugin.getContacts({ projection: { name: true, phones: true } });
  return hashContacts(contacts);
}

/** Tells the backend whom the driver knows, by hashes, and answers how many of them drive too. */
async function syncContacts(): Promise<SyncReply> {
  const deviceId = storedDeviceId();
  if (!deviceId) throw new Error('missing_device_id');
  // The system is asked for permission only when the check doesn't find it granted already.
  const isGranted = (await checkPermission()) === 'granted' || (await requestPermission()) === 'granted';
  if (!isGranted) return { ok: false, error: 'permission_denied' };
  const contacts = await readAndHashContacts();
  return askAsDriver('contacts/sync', { body: { deviceId, contacts }, timeoutMs: SYNCED_WITHIN_MS });
}

async function getSyncedContacts(): Promise<unknown> {
  const deviceId = storedDeviceId();
  if (!deviceId) return { ok: false, error: 'missing_device_id' };
  try {
    return await askAsDriver(`contacts?deviceId=${encodeURIComponent(deviceId)}`, { cache: 'no-store' });
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
}

export const KTContactsSync = {
  isPluginAvailable: () => contactsPlugin() !== undefined,
  checkPermission,
  requestPermission,
  syncContacts,
  getSyncedContacts,
};

export function installContactsSync(): void {
  window.KTContactsSync = KTContactsSync;
  console.log('[ContactsSync] loaded, native plugin available:', KTContactsSync.isPluginAvailable());
}
