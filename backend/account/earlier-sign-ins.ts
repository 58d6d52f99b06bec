import { rmSync } from 'node:fs';
import { FIXED_TYPES } from '../../lib/places/home-and-work.ts';
import type { Records } from '../database.ts';
import { joining } from './join.ts';
import { PLACE_TIMES_BLOCK, PLACES_BLOCK, REMOVED_BLOCK } from './one-page-places.ts';

/** From this version of the file on, what a phone has becomes its account's when it is signed in. */
const JOINED = 1;
/** From this one on, Home and Work are the same ones in all apps. */
const VERSION = 2;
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

/** Who removed Home in one app then said nothing of the other's. */
const REMOVALS = FIXED_TYPES.map(
  (type) => `
  UPDATE driver_settings SET fields = json_remove(fields, '$.${type}') WHERE block = '${REMOVED_BLOCK}';
  UPDATE driver_settings AS times SET fields = json_remove(fields, '$.${type}') WHERE block = '${PLACE_TIMES_BLOCK}' AND NOT EXISTS (
    SELECT 1 FROM driver_settings AS list, json_each(list.fields, '$.places') AS place
      WHERE list.device_id = times.device_id AND list.block = '${PLACES_BLOCK}' AND json_extract(place.value, '$.type') = '${type}');`,
).join('');

/**
 * Earlier versions worked out with each request which phones belong together. They can't read what this makes of their
 * file, so a copy of it stays. Without room for that nothing is changed, and the earlier version still runs.
 */
export function joinEarlierPhones(records: Records): void {
  const version = records.pragma('user_version', { simple: true }) as number;
  if (version < JOINED) joinPhones(records);
  else if (version < VERSION) records.transaction(() => changeForm(records))();
}

function changeForm(records: Records): void {
  records.exec(REMOVALS);
  records.pragma(`user_version = ${VERSION}`);
}

function joinPhones(records: Records): void {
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
    changeForm(records);
    const join = joining(records);
    records.exec(COPIED_LISTS);
    for (const { device_id, profile_id } of phones) join(device_id, profile_id);
    records.prepare('DELETE FROM signed_in_devices WHERE device_id LIKE ?').run(LEFT_BEHIND);
  })();
  records.pragma(`max_page_count = ${most}`);
}
