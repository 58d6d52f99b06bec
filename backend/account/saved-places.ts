/*
 * Lists, saves and removes the places of an account over three endpoints, keeping one row for each
 * owner and type. The device id in a request leads to the owner, so phones with the same owner
 * work on the same rows. Saves and removals carry the time of the change, and the later one wins
 * in whatever order the requests arrive. A deleted row can't hold a time, so removals are
 * remembered in a block of their own, which the next save looks into.
 */
import type { Express } from 'express';
import { isFixed } from '../../lib/places/home-and-work.ts';
import type { Records } from '../database.ts';
import { OWNER, owners } from '../drivers.ts';
import { readChangeTime, readDeviceId, readFields, readPosition, readText } from '../input.ts';
import { sharedRoom } from '../room.ts';
import { keptBlocks } from './kept-blocks.ts';
import { REMOVED_BLOCK } from './one-page-places.ts';
import { placeRecords } from './place-records.ts';

/** The profile page offers four. */
const MOST_PLACES = 100;

/** A driver's own addresses, one of each kind, on all phones of the account. */
export function savedPlaceEndpoints(app: Express, records: Records): void {
  const keepFor = sharedRoom(records);
  const { profilePlaces } = placeRecords(records);
  // Skips 99 rows and asks for one more, so a row comes back once the owner has 100 places; with
  // 99 there is still room for one.
  const findLast = records.prepare<{ deviceId: string }>(`SELECT 1 FROM saved_places WHERE device_id = ${OWNER} LIMIT 1 OFFSET ${MOST_PLACES - 1}`);
  const add = records.prepare(
    `INSERT INTO saved_places (device_id, type, label, address, lat, lng, changed_at) VALUES (${OWNER}, @type, @label, @address, @lat, @lng, @now)`,
  );
  // Earlier apps send no position.
  const [lat, lng] = ['lat', 'lng'].map((column) => `${column} = iif(@lat IS NULL AND address = @address, ${column}, @${column})`);
  // The right side of SET sees the row as it was, so the address is compared with the old one
  // although the same statement replaces it. A new address without a position clears the stored
  // position, which belonged to the old address.
  const change = records.prepare(
    `UPDATE saved_places SET label = @label, ${lat}, ${lng}, address = @address, changed_at = @now WHERE type = @type AND device_id = ${OWNER}`,
  );
  const remove = records.prepare(`DELETE FROM saved_places WHERE type = @type AND device_id = ${OWNER} AND changed_at <= @now`);
  const findTime = records
    .prepare<{ deviceId: string; type: string }, number>(`SELECT changed_at FROM saved_places WHERE type = @type AND device_id = ${OWNER}`)
    .pluck();
  const ownerOf = owners(records);
  const blocks = keptBlocks(records);
  const removedFrom = (deviceId: string) => blocks.read<Record<string, number>>(ownerOf(deviceId), REMOVED_BLOCK);

  app.get('/api/korvel-tambo/saved-places/list', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    // A place that nobody has found yet has no position, rather than an empty one.
    const places = profilePlaces(ownerOf(deviceId)).map(({ lat, lng, ...place }) => (lat === null ? place : { ...place, lat, lng }));
    response.json({ ok: true, places });
  });

  app.post('/api/korvel-tambo/saved-places/save', (request, response) => {
    const sent = readFields(request.body);
    const place = readFields(sent.place);
    const deviceId = readDeviceId(sent.deviceId);
    const type = readText(place.type, 40);
    // A place may be kept before its address is known.
    const address = place.address === '' ? '' : readText(place.address, 500);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (!type || address === null) return void response.status(400).json({ ok: false, error: 'invalid_place' });
    const label = readText(place.label, 60) ?? type;
    const { lat, lng } = readPosition(place) ?? { lat: null, lng: null };
    const kept = { deviceId, type, label, address, lat, lng, now: readChangeTime(sent) };
    // If the type was removed at 700, a save made at 600 is dropped and still answered with ok,
    // while one made at 700 goes through.
    const isFull = keepFor(request, () => {
      // The driver has thought better of it on another phone, while this word waited for a connection.
      if (Math.max(findTime.get({ deviceId, type }) ?? 0, removedFrom(deviceId)[type] ?? 0) > kept.now) return false;
      if (change.run(kept).changes) return false;
      // Asked only after the update has found no row, so an account with 100 places can still
      // change those it has.
      if (findLast.get({ deviceId })) return true;
      add.run(kept);
      return false;
    });
    if (isFull) return void response.status(409).json({ ok: false, error: 'too_many_places' });
    response.json({ ok: true });
  });

  app.delete('/api/korvel-tambo/saved-places/:type', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    const { type } = request.params;
    const now = readChangeTime(request.query);
    keepFor(request, () => {
      // Home and Work may have been saved in the one-page app alone.
      if (!remove.run({ deviceId, type, now }).changes && !isFixed(type)) return;
      const removed = removedFrom(deviceId);
      // The later time stays: a removal from 600 that arrives after one from 700 leaves 700. Of
      // 101 types the first entry is dropped.
      const latest = Object.entries({ ...removed, [type]: Math.max(now, removed[type] ?? 0) }).slice(-MOST_PLACES);
      blocks.write(ownerOf(deviceId), REMOVED_BLOCK, Object.fromEntries(latest));
    });
    response.json({ ok: true });
  });
}
