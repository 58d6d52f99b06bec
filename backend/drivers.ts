import { randomUUID } from 'node:crypto';
import type { Request } from 'express';
import type { Records } from './database.ts';
import { readDeviceId, readFields } from './input.ts';
import { ifThereIsRoom, sharedRoom } from './room.ts';

/** Who asks: the driver as others know them, and the phone that they use. */
export interface Asker {
  id: string;
  deviceId: string;
}

/** SQL: the phone `@deviceId` itself and, once its driver has signed in, all others of the account. */
export const OWN_DEVICES = `
  SELECT @deviceId UNION
  SELECT other.device_id FROM signed_in_devices AS own JOIN signed_in_devices AS other USING (email) WHERE own.device_id = @deviceId`;

/** Where records name a driver, and so change hands when two turn out to be one. */
const NAMED_IN = [
  ['posts', 'driver'],
  ['feed_votes', 'driver'],
  ['hazard_votes', 'driver'],
  ['feed_comments', 'driver'],
  ['connections', 'asker'],
  ['connections', 'asked'],
  ['direct_messages', 'sender'],
  ['direct_messages', 'receiver'],
  ['synced_contacts', 'driver'],
] as const;

/**
 * Drivers as others know them. A device id opens everything its driver has, so no other phone ever learns it: each
 * driver has a public id besides. All phones that are signed in to one account are one driver.
 */
export function driverRecords(records: Records) {
  const keepFor = sharedRoom(records);
  const findAccount = records
    .prepare<[string], string>('SELECT profile_id FROM driver_accounts JOIN signed_in_devices USING (email) WHERE device_id = ?')
    .pluck();
  const findHeld = records.prepare<[string], string>('SELECT id FROM drivers WHERE holder = ?').pluck();
  const findHolder = records.prepare<[string], { holder: string | null; joined: string | null }>('SELECT holder, joined FROM drivers WHERE id = ?');
  const add = records.prepare('INSERT INTO drivers (id, holder) VALUES (?, ?)');
  const retire = records.prepare('UPDATE drivers SET holder = NULL, joined = ? WHERE id = ?');
  const moves = NAMED_IN.map(([table, column]) => ({
    move: records.prepare(`UPDATE OR IGNORE ${table} SET ${column} = ? WHERE ${column} = ?`),
    // What the other one has as well.
    drop: records.prepare(`DELETE FROM ${table} WHERE ${column} = ?`),
  }));
  const dropOwn = records.prepare('DELETE FROM connections WHERE asker = asked');

  const heldBy = (holder: string): string => {
    const known = findHeld.get(holder);
    if (known) return known;
    const id = randomUUID();
    add.run(id, holder);
    return id;
  };

  const join = records.transaction((phone: string, account: string) => {
    for (const { move, drop } of moves) {
      move.run(account, phone);
      drop.run(phone);
    }
    dropOwn.run();
    retire.run(account, phone);
  });

  /** The public id of whoever uses a phone. What it did before it was signed in joins the account. */
  const ofDevice = (deviceId: string): string => {
    const account = findAccount.get(deviceId);
    if (!account) return heldBy(deviceId);
    const driver = heldBy(account);
    const before = findHeld.get(deviceId);
    if (before) join(before, driver);
    return driver;
  };

  /** The id that a driver has now, for one that other phones may have kept; null when there is no such driver. */
  const current = (publicId: unknown): string | null => {
    const found = typeof publicId === 'string' ? findHolder.get(publicId) : undefined;
    return found ? (found.joined ? current(found.joined) : (publicId as string)) : null;
  };

  return {
    ofDevice,
    current,
    /** Null for a request without a device id. */
    asking(request: Request): Asker | null {
      const deviceId = readDeviceId(request.get('X-Device-Id') || request.query.deviceId || readFields(request.body).deviceId);
      if (deviceId === null) return null;
      // Newcomers can look around without a name in the records.
      return { id: ifThereIsRoom(() => keepFor(request, () => ofDevice(deviceId))) ?? randomUUID(), deviceId };
    },
    /** Whose id arrives: one's own phone, or another driver. */
    named(id: unknown, asker: Asker | null): string | null {
      return asker && id === asker.deviceId ? asker.id : current(id);
    },
    /** The profile that belongs to a driver. */
    profileId: (id: string): string | null => findHolder.get(id)?.holder ?? null,
  };
}

export type DriverRecords = ReturnType<typeof driverRecords>;

/** A driver's id as the asking phone gets it: its own for whoever uses it, so that pages recognise what is theirs. */
export const idFor = (asker: Asker | null, driver: string): string => (driver === asker?.id ? asker.deviceId : driver);
