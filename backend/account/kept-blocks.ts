import type { Records } from '../database.ts';
import { boundedJson, type Fields } from '../input.ts';

/** A hundred times what today's switches need. */
const LONGEST = 100_000;

/** What a phone or an account keeps beside its profile, as blocks with a name: settings, places, and when they were changed. */
export function keptBlocks(records: Records) {
  const find = records.prepare<[string, string], string>('SELECT fields FROM driver_settings WHERE device_id = ? AND block = ?').pluck();
  const keep = records.prepare('INSERT OR REPLACE INTO driver_settings (device_id, block, fields) VALUES (?, ?, ?)');
  const drop = records.prepare('DELETE FROM driver_settings WHERE device_id = ? AND block = ?');
  return {
    /** Empty where there is none. */
    read: <Block = Fields>(holder: string, block: string) => JSON.parse(find.get(holder, block) ?? '{}') as Block,
    /** Fails when it is too long. */
    write: (holder: string, block: string, fields: object, longest = LONGEST): void => void keep.run(holder, block, boundedJson(fields, longest)),
    drop: (holder: string, block: string): void => void drop.run(holder, block),
  };
}
