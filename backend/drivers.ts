import { randomUUID } from 'node:crypto';
import type { Request } from 'express';
import type { Records } from './database.ts';
import { readDeviceId, readFields } from './input.ts';
import { ifThereIsRoom, sharedRoom } from './room.ts';

/** Who asks: the driver as others know them, the phone that they use, and whose its records are. */
export interface Asker {
  id: string;
  deviceId: string;
  owner: string;
}

/**
 * SQL: whose it is, what the phone `@deviceId` stores and finds: its account's while it is signed in, else its own. All
 * records of a driver say this as their `device_id`, so nobody has to work it out later.
 */
export const OWNER = `COALESCE((
  SELECT profile_id FROM signed_in_devices AS session JOIN driver_accounts USING (email) WHERE session.device_id = @deviceId), @deviceId)`;

/** Answers the same for one phone. */
export function owners(records: Records): (deviceId: string) => string {
  const find = records.prepare<{ deviceId: string }, string>(`SELECT ${OWNER}`).pluck();
  return (deviceId) => find.get({ deviceId })!;
}

/**
 * Drivers as others know them. A device id opens everything its driver has, so no other phone ever learns it: each
 * driver has a public id besides. All phones that are signed in to one account are one driver.
 */
export function driverRecords(records: Records) {
  const keepFor = sharedRoom(records);
  const ownerOf = owners(records);
  const findHeld = records.prepare<[string], string>('SELECT id FROM drivers WHERE holder = ?').pluck();
  const findHolder = records.prepare<[string], { holder: string | null; joined: string | null }>('SELECT holder, joined FROM drivers WHERE id = ?');
  const add = records.prepare('INSERT INTO drivers (id, holder) VALUES (?, ?)');

  const heldBy = (holder: string): string => {
    const known = findHeld.get(holder);
    if (known) return known;
    const id = randomUUID();
    add.run(id, holder);
    return id;
  };

  /** The public id of whoever uses a phone. */
  const ofDevice = (deviceId: string): string => heldBy(ownerOf(deviceId));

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
      const owner = ownerOf(deviceId);
      // Newcomers can look around without a name in the records.
      return { id: ifThereIsRoom(() => keepFor(request, () => heldBy(owner))) ?? randomUUID(), deviceId, owner };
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
