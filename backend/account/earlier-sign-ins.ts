import { rmSync } from 'node:fs';
import type { Records } from '../database.ts';
import { joining } from './join.ts';
import { PLACES_BLOCK } from './one-page-places.ts';

/** From this version of the file on, what a phone has becomes its account's when it is signed in. */
const VERSION = 1;
/** Earlier versions left what a phone had brought into an account under such names when a new password signed it out. */
const LEFT_BEHIND = 'left-%';
/**
 * They copied a phone's list of places for the account, and went on with the copy. What has gone from that since must not
 * come back.
 */
const COPIED_LISTS = `
  DELETE FROM driver_settings WHERE block = '${PLACES_BLOCK}' AND device_id IN (
    SELECT session.device_id FROM signed_in_devices AS session JOIN driver_accounts USING (email)
      JOIN driver_settings AS copy ON copy.device_id = profile_id AND copy.block = '${PLACES_BLOCK}')`;

/**
 * Earlier versions worked out with each request which phones belong together. They can't read what this makes of their
 * file, so a copy of it stays. Without room for that nothing is changed, and the earlier version still runs.
 */
export function joinEarlierPhones(records: Records): void {
  if ((records.pragma('user_version', { simple: true }) as number) >= VERSION) return;
  const phones = records
    .prepare<[], { device_id: string; profile_id: string }>('SELECT device_id, profile_id FROM signed_in_devices JOIN driver_accounts USING (email)')
    .all();
  if (phones.length && !records.memory) {
    const copy = `${records.name}.earlier`;
    rmSync(copy, { force: true });
    // A plain copy would miss what SQLite still keeps beside the file.
    try {
      records.prepare('VACUUM INTO ?').run(copy);
    } catch (error) {
      rmSync(copy, { force: true });
      throw new Error(`The records must be copied before they change their form, and ${copy} can't be written.`, { cause: error });
    }
    console.log(`[backend] The records change to a form that earlier versions can't read. As they were, they are in ${copy}`);
  }
  const most = records.pragma('max_page_count', { simple: true }) as number;
  // A file that is full already still changes its form.
  records.pragma(`max_page_count = ${2 * most}`);
  records.transaction(() => {
    const join = joining(records);
    records.exec(COPIED_LISTS);
    for (const { device_id, profile_id } of phones) join(device_id, profile_id);
    records.prepare('DELETE FROM signed_in_devices WHERE device_id LIKE ?').run(LEFT_BEHIND);
    records.pragma(`user_version = ${VERSION}`);
  })();
  records.pragma(`max_page_count = ${most}`);
}
