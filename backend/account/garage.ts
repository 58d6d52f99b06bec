import type { Express } from 'express';
import type { Records } from '../database.ts';
import { OWNER, owners } from '../drivers.ts';
import { plainFields, readDeviceId, readFields, readText } from '../input.ts';
import { sharedRoom } from '../room.ts';

/** Pages offer to add up to three; phones that add at the same moment may exceed that. */
const MOST_VEHICLES = 10;
/** Phones that became one driver may have more together, and send them all. */
const MOST_SENT = 100;
/** With its photo, which pages make small. */
const LARGEST_VEHICLE = 1_500_000;
/** All that a phone may keep, and an account with however many phones: each page loads it whole. */
const LARGEST_GARAGE = MOST_VEHICLES * LARGEST_VEHICLE;

/** SQL: the vehicles that have room in their owner's garage, those that were changed last before all others. */
export const WITH_ROOM = `
  SELECT vehicle FROM (
    SELECT rowid AS vehicle, SUM(OCTET_LENGTH(fields)) OVER (ORDER BY changed_at DESC, rowid DESC) AS bytes FROM vehicles WHERE device_id = @owner)
  WHERE bytes <= ${LARGEST_GARAGE}`;

interface VehicleRow {
  vehicle_id: string;
  fields: string;
}

type Refusal = 'vehicle_required' | 'vehicle_too_large' | 'garage_full' | null;

/** The driver's vehicles. */
export function garageEndpoints(app: Express, records: Records): void {
  const keepFor = sharedRoom(records);
  const ownerOf = owners(records);
  const find = records.prepare<{ owner: string }, VehicleRow>(
    `SELECT vehicle_id, fields FROM vehicles WHERE rowid IN (${WITH_ROOM}) ORDER BY added_at, rowid`,
  );
  const findId = records.prepare<{ deviceId: string; vehicleId: string }>(
    `SELECT 1 FROM vehicles WHERE vehicle_id = @vehicleId AND device_id = ${OWNER}`,
  );
  const count = records.prepare<{ deviceId: string }, number>(`SELECT COUNT(*) FROM vehicles WHERE device_id = ${OWNER}`).pluck();
  const bytesOfOthers = records
    .prepare<object, number>(`SELECT TOTAL(OCTET_LENGTH(fields)) FROM vehicles WHERE device_id = ${OWNER} AND vehicle_id <> @vehicleId`)
    .pluck();
  // Without a choice it is the first, and after a removal the one that was chosen before.
  const findActive = records.prepare<{ deviceId: string }, { vehicle_id: string }>(
    `SELECT vehicle_id FROM vehicles WHERE device_id = ${OWNER} ORDER BY chosen_at DESC, added_at, rowid LIMIT 1`,
  );
  const write = records.prepare(`
    INSERT INTO vehicles (device_id, vehicle_id, fields, added_at, changed_at) VALUES (${OWNER}, @vehicleId, @fields, @now, @now)
    ON CONFLICT (device_id, vehicle_id) DO UPDATE SET fields = excluded.fields, changed_at = excluded.changed_at`);
  const remove = records.prepare(`DELETE FROM vehicles WHERE vehicle_id = @vehicleId AND device_id = ${OWNER}`);
  const choose = records.prepare(
    `UPDATE vehicles SET chosen_at = @now WHERE vehicle_id = @vehicleId AND device_id = ${OWNER}`,
  );

  function save(deviceId: string, sent: unknown): Refusal {
    const fields = plainFields(sent);
    const vehicleId = readText(fields.vehicleId) ?? readText(fields.id);
    if (!vehicleId) return 'vehicle_required';
    if (count.get({ deviceId })! >= MOST_VEHICLES && !findId.get({ deviceId, vehicleId })) return 'garage_full';
    // The older page knows vehicles by the one name, the newer by the other.
    const text = JSON.stringify({ ...fields, id: vehicleId, vehicleId });
    if (Buffer.byteLength(text) > LARGEST_VEHICLE) return 'vehicle_too_large';
    if (bytesOfOthers.get({ deviceId, vehicleId })! + Buffer.byteLength(text) > LARGEST_GARAGE) return 'garage_full';
    write.run({ deviceId, vehicleId, fields: text, now: Date.now() });
    return null;
  }

  /** A list adds and changes; what it lacks may have been added by another phone meanwhile. */
  const saveList = (deviceId: string, vehicles: unknown[], activeId: unknown): Refusal => {
    if (vehicles.length > MOST_SENT) return 'garage_full';
    const refusal = vehicles.map((vehicle) => save(deviceId, vehicle)).find(Boolean) ?? null;
    const vehicleId = readText(activeId);
    if (vehicleId) choose.run({ deviceId, vehicleId, now: Date.now() });
    return refusal;
  };

  app.get('/api/korvel-tambo/garage', (request, response) => {
    const deviceId = readDeviceId(request.query.deviceId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    // As it is stored: to read so many photos and write them again would keep everybody waiting.
    const vehicles = find.all({ owner: ownerOf(deviceId) }).map(({ fields }) => fields);
    const active = JSON.stringify(findActive.get({ deviceId })?.vehicle_id ?? '');
    response.type('json').send(`{"ok":true,"vehicles":[${vehicles.join()}],"activeGarageVehicleId":${active}}`);
  });

  app.post('/api/korvel-tambo/garage', (request, response) => {
    const { deviceId: sentId, vehicle, vehicles, vehicleId, remove: isRemoval, activeGarageVehicleId } = readFields(request.body);
    const deviceId = readDeviceId(sentId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    if (isRemoval === true) {
      // One that is gone already was asked for twice, because an answer got lost.
      remove.run({ deviceId, vehicleId: readText(vehicleId) });
      return void response.json({ ok: true });
    }
    const refusal = keepFor(request, () =>
      Array.isArray(vehicles) ? saveList(deviceId, vehicles, activeGarageVehicleId) : save(deviceId, vehicle),
    );
    response.json(refusal ? { ok: false, error: refusal } : { ok: true });
  });

  app.post('/api/korvel-tambo/garage/active', (request, response) => {
    const { deviceId: sentId, vehicleId } = readFields(request.body);
    const deviceId = readDeviceId(sentId);
    if (!deviceId) return void response.status(400).json({ ok: false, error: 'device_required' });
    const { changes } = choose.run({ deviceId, vehicleId: readText(vehicleId), now: Date.now() });
    response.json(changes ? { ok: true } : { ok: false, error: 'vehicle_not_found' });
  });
}
