import { changedKeys, type ListedPlace, mergePlaces } from '../../lib/places/merge-places.ts';
import type { Records } from '../database.ts';
import { readText } from '../input.ts';
import { SETTINGS_BLOCKS } from './driver-settings.ts';
import { WITH_ROOM } from './garage.ts';
import { keptBlocks } from './kept-blocks.ts';
import { LONGEST_PLACES, PLACE_TIMES_BLOCK, PLACES_BLOCK } from './one-page-places.ts';
import { type PlaceList, placeRecords } from './place-records.ts';
import { routeWishes } from './route-wishes.ts';
import { storedProfiles } from './stored-profiles.ts';

/** A table with a column that says whose a record is. */
interface Belongings {
  table: string;
  column: string;
  /** What a driver has one of each, and SQL that tells whether the phone's `own` stays in place of the account's. */
  oneEach?: { key: string; isBetter: string };
}

const isLater = (table: string) => `(own.changed_at, own.rowid) > (${table}.changed_at, ${table}.rowid)`;
const isAccepted = "own.status = 'accepted'";

/** By the driver's public id. */
const NAMED: Belongings[] = [
  { table: 'posts', column: 'driver' },
  { table: 'feed_votes', column: 'driver' },
  { table: 'hazard_votes', column: 'driver' },
  { table: 'feed_comments', column: 'driver' },
  { table: 'connections', column: 'asker', oneEach: { key: 'asked', isBetter: isAccepted } },
  { table: 'connections', column: 'asked', oneEach: { key: 'asker', isBetter: isAccepted } },
  { table: 'direct_messages', column: 'sender' },
  { table: 'direct_messages', column: 'receiver' },
  { table: 'synced_contacts', column: 'driver' },
];

/** By their owner. */
const OWNED: Belongings[] = [
  { table: 'saved_places', column: 'device_id', oneEach: { key: 'type', isBetter: isLater('saved_places') } },
  { table: 'vehicles', column: 'device_id', oneEach: { key: 'vehicle_id', isBetter: isLater('vehicles') } },
  { table: 'drives', column: 'device_id' },
  { table: 'hazards', column: 'device_id' },
  { table: 'posts', column: 'device_id' },
  { table: 'media_files', column: 'device_id' },
  { table: 'traffic_controls', column: 'reporter' },
];

/**
 * Makes all that a phone has its account's, for good. This happens while the phone is signed in, and nowhere else: a
 * driver's next phone finds everything there, and one that is signed out has nothing.
 */
export function joining(records: Records) {
  const profiles = storedProfiles(records);
  const [moveNamed, moveOwned] = [NAMED, OWNED].map((belongings) => moving(records, belongings)) as [Move, Move];
  const findPublicId = records.prepare<[string], string>('SELECT id FROM drivers WHERE holder = ?').pluck();
  const hold = records.prepare('UPDATE drivers SET holder = ? WHERE id = ?');
  const retire = records.prepare('UPDATE drivers SET holder = NULL, joined = ? WHERE id = ?');
  // Two phones of one driver may have tried each other out.
  const dropOwnTalk = ['connections WHERE asker = @id AND asked = @id', 'direct_messages WHERE sender = @id AND receiver = @id'].map((which) =>
    records.prepare(`DELETE FROM ${which}`),
  );
  const blocks = keptBlocks(records);
  // Each phone keeps its switches as they are; the next one begins with those of the first.
  const copySettings = records.prepare(`
    INSERT OR IGNORE INTO driver_settings (device_id, block, fields)
    SELECT ?, block, fields FROM driver_settings WHERE device_id = ? AND block IN (${SETTINGS_BLOCKS.map((block) => `'${block}'`).join()})`);
  const wishes = routeWishes(records);

  const dropVehiclesWithoutRoom = records.prepare(`DELETE FROM vehicles WHERE device_id = @owner AND rowid NOT IN (${WITH_ROOM})`);

  // Of one address only one of both may know where it is.
  const locatePlaces = records.prepare(`
    UPDATE saved_places SET lat = known.lat, lng = known.lng FROM saved_places AS known
    WHERE saved_places.device_id = @to AND saved_places.lat IS NULL
      AND known.device_id = @from AND known.type = saved_places.type AND known.address = saved_places.address`);

  function joinPublicIds(phone: string, account: string): void {
    const [before, now] = [findPublicId.get(phone), findPublicId.get(account)];
    if (!before) return;
    if (!now) return void hold.run(account, before);
    moveNamed(before, now);
    for (const drop of dropOwnTalk) drop.run({ id: now });
    // Other phones may have kept it.
    retire.run(now, before);
  }

  const { listOf } = placeRecords(records);
  const placesOf = (holder: string): PlaceList => {
    const { places, times } = listOf(holder);
    return { places: places.map(readPlace), times };
  };

  function joinPlaces(phone: string, account: string, own: PlaceList, accounts: PlaceList): void {
    const isOlderHere = (key: string) => (accounts.times[key] === undefined ? undefined : (own.times[key] ?? 0) < accounts.times[key]);
    const places = mergePlaces(own.places, accounts.places, [], isOlderHere);
    const fromPhone = changedKeys(accounts.places, places).flatMap((key) => (own.times[key] === undefined ? [] : [[key, own.times[key]]]));
    // More than there is room for stays on the phone itself.
    if (own.places.length && JSON.stringify({ places }).length <= LONGEST_PLACES) {
      blocks.write(account, PLACES_BLOCK, { places });
      blocks.write(account, PLACE_TIMES_BLOCK, { ...accounts.times, ...Object.fromEntries(fromPhone) });
    }
    for (const block of [PLACES_BLOCK, PLACE_TIMES_BLOCK]) blocks.drop(phone, block);
  }

  /** `isBack` tells that the phone was in the account before: what has changed there since is the driver's latest. */
  return (phone: string, account: string, isBack = false): void => {
    const [own, accounts] = [phone, account].map(placesOf) as [PlaceList, PlaceList];
    joinPublicIds(phone, account);
    locatePlaces.run({ from: phone, to: account });
    locatePlaces.run({ from: account, to: phone });
    moveOwned(phone, account);
    dropVehiclesWithoutRoom.run({ owner: account });
    joinPlaces(phone, account, own, accounts);
    copySettings.run(account, phone);
    wishes.join(phone, account);
    profiles.join(phone, account, isBack);
  };
}

type Move = (from: string, to: string) => void;

function moving(records: Records, belongings: Belongings[]): Move {
  const steps = belongings.flatMap(({ table, column, oneEach }) => [
    ...(oneEach
      ? [`DELETE FROM ${table} WHERE ${column} = @to AND EXISTS (
          SELECT 1 FROM ${table} AS own WHERE own.${column} = @from AND own.${oneEach.key} = ${table}.${oneEach.key} AND ${oneEach.isBetter})`]
      : []),
    `UPDATE OR IGNORE ${table} SET ${column} = @to WHERE ${column} = @from`,
    // What the account has as well.
    `DELETE FROM ${table} WHERE ${column} = @from`,
  ]);
  const prepared = steps.map((sql) => records.prepare(sql));
  return (from, to) => prepared.forEach((step) => step.run({ from, to }));
}

/** Phones may send anything as places. */
const readPlace = (place: ListedPlace): ListedPlace => ({ ...place, id: String(place.id ?? ''), type: readText(place.type) ?? 'custom' });
