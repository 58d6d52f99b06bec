/*
 * Lets a device list, save and delete its addresses in `saved_places`, through three prepared
 * statements. Each handler answers 400 before it touches the table when the device id is missing,
 * and each statement is bound to that id, so no device reaches another's rows.
 */
import type { Express } from 'express';
import type { Records } from './database.ts';
import { readDeviceId, readFields, readText } from './input.ts';

/** A driver's own addresses, one of each kind. */
export function savedPlaceEndpoints(app: Express, records: Records): void {
  const find = records.prepare<[string]>('SELECT type, label, address FROM saved_places WHERE device_id = ? ORDER BY rowid');
  // Needs a unique key on device and type. A place saved again changes in its row and so keeps its
  // position in the list, which follows `rowid`.
  const save = records.prepare(`
    INSERT INTO saved_places (device_id, type, label, address) VALUES (?, ?, ?, ?)
    ON CONFLICT (device_id, type) DO UPDATE SET label = excluded.label, address = excluded.address`);
  const remove = records.prepare('DELETE FROM saved_places WHERE device_id = ? AND type = ?');

  app.get('/api/korvel-tambo/saved-places/list', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    response.json({ ok: true, places: find.all(deviceId) });
  });

  app.post('/api/korvel-tambo/saved-places/save', (request, response) => {
    const sent = readFields(request.body);
    const place = readFields(sent.place);
    const deviceId = readDeviceId(sent.deviceId);
    const type = readText(place.type, 40);
    // A place may be kept before its address is known.
    const address = place.address === '' ? '' : readText(place.address, 500);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    // Only null is refused as an address, so the empty one from above passes.
    if (!type || address === null) return void response.status(400).json({ ok: false, error: 'invalid_place' });
    // A place without a usable label is called by its type.
    save.run(deviceId, type, readText(place.label, 60) ?? type, address);
    response.json({ ok: true });
  });

  app.delete('/api/korvel-tambo/saved-places/:type', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    // Deleting a type that isn't stored changes no row and is answered with ok, too.
    remove.run(deviceId, request.params.type);
    response.json({ ok: true });
  });
}
