import type { Express } from 'express';
import type { Records } from '../database.ts';
import type { DriverRecords } from '../drivers.ts';
import { readFields, readText } from '../input.ts';
import { sharedRoom } from '../room.ts';

const HASH = /^[0-9a-f]{64}$/;
const MOST_CONTACTS = 10_000;

/** Tells drivers which of their contacts drive too. Only hashes of the numbers come here. */
export function contactEndpoints(app: Express, records: Records, drivers: DriverRecords): void {
  const keepFor = sharedRoom(records);
  const save = records.prepare('INSERT OR REPLACE INTO synced_contacts (driver, phone_hash, name) VALUES (?, ?, ?)');
  const drop = records.prepare('DELETE FROM synced_contacts WHERE driver = ?');
  const find = records.prepare<[string], { phoneHash: string; name: string }>(
    'SELECT phone_hash AS phoneHash, name FROM synced_contacts WHERE driver = ? ORDER BY name',
  );
  const findDriver = records.prepare<[unknown]>('SELECT 1 FROM driver_phones WHERE phone_hash = ? LIMIT 1');
  const isDriver = (phoneHash: unknown) => findDriver.get(phoneHash) !== undefined;

  app.post('/api/korvel-tambo/contacts/sync', (request, response) => {
    const asker = drivers.asking(request);
    const { contacts } = readFields(request.body);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!Array.isArray(contacts) || contacts.length > MOST_CONTACTS) return void response.status(400).json({ ok: false, error: 'invalid_contacts' });
    const taken = contacts.map(readFields).filter(({ phoneHash }) => typeof phoneHash === 'string' && HASH.test(phoneHash));
    keepFor(request, () => {
      drop.run(asker.id);
      for (const { name, phoneHash } of taken) save.run(asker.id, phoneHash, readText(name) ?? '');
    });
    const matchedUsers = taken.filter(({ phoneHash }) => isDriver(phoneHash)).length;
    response.json({ ok: true, synced: taken.length, matchedUsers });
  });

  app.get('/api/korvel-tambo/contacts', (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    response.json({ ok: true, contacts: find.all(asker.id).map((contact) => ({ ...contact, isDriver: isDriver(contact.phoneHash) })) });
  });
}
