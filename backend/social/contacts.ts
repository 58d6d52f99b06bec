import type { Express } from 'express';
import { drivenOnEarlierDay } from '../account/driver-stats.ts';
import type { Records } from '../database.ts';
import type { Asker, DriverRecords } from '../drivers.ts';
import { readFields, readText } from '../input.ts';
import { networkOf, sharedRoom } from '../room.ts';

const HASH = /^[0-9a-f]{64}$/;
const MOST_CONTACTS = 10_000;
/**
 * Who could ask for any number would soon know of all whether they belong to a driver. A hundred drivers whom their
 * carrier gives one address still sync a thousand contacts each.
 */
const MOST_NEW_A_DAY = 100_000;
const DAY_MS = 24 * 3_600_000;
const MOST_NETWORKS = 100_000;
const TOO_MANY = { error: 'too_many_numbers', detail: "That's too many new numbers to look up in one day." };

/** Tells drivers which of their contacts drive too. Only hashes of the numbers come here. */
export function contactEndpoints(app: Express, records: Records, drivers: DriverRecords): void {
  const keepFor = sharedRoom(records);
  const save = records.prepare('INSERT OR REPLACE INTO synced_contacts (driver, phone_hash, name) VALUES (?, ?, ?)');
  const drop = records.prepare('DELETE FROM synced_contacts WHERE driver = ?');
  // Phones that became one driver's bring what each had.
  const find = records.prepare<[string], { phoneHash: string; name: string }>(
    `SELECT phone_hash AS phoneHash, name FROM synced_contacts WHERE driver = ? ORDER BY name LIMIT ${MOST_CONTACTS}`,
  );
  // Many have a card of their own among their contacts.
  const findOther = records.prepare<[unknown, string]>('SELECT 1 FROM driver_phones WHERE phone_hash = ? AND profile_id <> ? LIMIT 1');
  const isOtherDriver = (phoneHash: unknown, { owner }: Asker) => findOther.get(phoneHash, owner) !== undefined;
  const mayAskFor = newNumbers();
  const isKnown = drivenOnEarlierDay(records);

  app.post('/api/korvel-tambo/contacts/sync', (request, response) => {
    const asker = drivers.asking(request);
    const { contacts } = readFields(request.body);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!Array.isArray(contacts) || contacts.length > MOST_CONTACTS) return void response.status(400).json({ ok: false, error: 'invalid_contacts' });
    const taken = contacts.map(readFields).filter(({ phoneHash }) => typeof phoneHash === 'string' && HASH.test(phoneHash));
    const known = new Set(find.all(asker.id).map(({ phoneHash }) => phoneHash));
    const news = new Set(taken.map(({ phoneHash }) => String(phoneHash)).filter((phoneHash) => !known.has(phoneHash)));
    // Whoever invents phones uses up nothing of those who are known to drive.
    if (!mayAskFor(news.size, `${isKnown(asker)} ${networkOf(request)}`)) return void response.status(429).json({ ok: false, ...TOO_MANY });
    keepFor(request, () => {
      drop.run(asker.id);
      for (const { name, phoneHash } of taken) save.run(asker.id, phoneHash, readText(name) ?? '');
    });
    const matchedUsers = taken.filter(({ phoneHash }) => isOtherDriver(phoneHash, asker)).length;
    response.json({ ok: true, synced: taken.length, matchedUsers });
  });

  app.get('/api/korvel-tambo/contacts', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    response.json({ ok: true, contacts: find.all(asker.id).map((contact) => ({ ...contact, isDriver: isOtherDriver(contact.phoneHash, asker) })) });
  });
}

/** Counts for each network how many numbers that its phones didn't have before they look up in a day. */
function newNumbers() {
  let asked = new Map<string, number>();
  let day = 0;
  return (count: number, network: string): boolean => {
    const today = Math.floor(Date.now() / DAY_MS);
    if (today !== day || asked.size >= MOST_NETWORKS) asked = new Map();
    day = today;
    const all = (asked.get(network) ?? 0) + count;
    if (all > MOST_NEW_A_DAY) return false;
    if (count) asked.set(network, all);
    return true;
  };
}
