/*
 * Brings the drivers' database up to the present schema each time it is opened, whether the file
 * is new, old or current. Tables come first, then columns that older files lack, then values for
 * old rows, and last the indexes that name those columns. Steps that must happen once recognise by
 * the schema itself that they are done, so no version number is kept. The connection that comes
 * back also carries a temporary table and a size limit, which belong to it and not to the file.
 */
import type Database from 'better-sqlite3';
import { openDatabaseFile } from './database-file.ts';
import { phoneHash } from './phone-hash.ts';

export type Records = Database.Database;

/** Nobody fills the disk. */
const LARGEST_FILE_BYTES = 6_000_000_000;
/**
 * SQLite limits a file in pages, so the byte limit is divided by this and rounded down:
 * 6,000,000,000 / 4096 gives 1,464,843 pages, or 5,999,996,928 bytes. A file with another page
 * size would get another limit in bytes.
 */
const PAGE_BYTES = 4096;
/** Before each kind had a time of its own. */
const EARLIER_HAZARDS_LAST_MS = 6 * 3_600_000;

/** Opens the one file that holds everything drivers store, and creates what is missing in it. */
export function openDatabase(file: string, largestBytes = LARGEST_FILE_BYTES): Records {
  // A damaged file throws here, before any statement below can change it.
  const database = openDatabaseFile(file);
  // `IF NOT EXISTS` leaves a table that is already there exactly as it is, so a column added to a
  // definition here would never reach older files. Such columns go through `addColumn` below,
  // which new files pass through as well. An index on one of them has to wait for the second
  // block, or opening an older file would fail here.
  database.exec(`
    CREATE TABLE IF NOT EXISTS driver_profiles (
      device_id TEXT PRIMARY KEY,
      email TEXT,
      fields TEXT NOT NULL,
      created_at INTEGER NOT NULL
    );
    DROP INDEX IF EXISTS driver_profiles_by_email;
    -- With the time, which lies behind a whole photo in each record.
    CREATE INDEX IF NOT EXISTS driver_profiles_by_age ON driver_profiles (email, created_at);
    CREATE TABLE IF NOT EXISTS driver_accounts (
      email TEXT PRIMARY KEY,
      password TEXT NOT NULL,
      profile_id TEXT NOT NULL
    );
    CREATE TABLE IF NOT EXISTS signed_in_devices (
      device_id TEXT PRIMARY KEY,
      email TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS signed_in_devices_by_email ON signed_in_devices (email);
    CREATE TABLE IF NOT EXISTS sign_in_tries (
      email TEXT PRIMARY KEY,
      tries INTEGER NOT NULL,
      until INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS sign_in_tries_by_end ON sign_in_tries (until);
    CREATE TABLE IF NOT EXISTS model_use (
      kind TEXT PRIMARY KEY,
      period INTEGER NOT NULL,
      used INTEGER NOT NULL
    );
    CREATE TABLE IF NOT EXISTS driver_settings (
      device_id TEXT NOT NULL,
      block TEXT NOT NULL,
      fields TEXT NOT NULL,
      PRIMARY KEY (device_id, block)
    );
    CREATE TABLE IF NOT EXISTS saved_places (
      device_id TEXT NOT NULL,
      type TEXT NOT NULL,
      label TEXT NOT NULL,
      address TEXT NOT NULL,
      PRIMARY KEY (device_id, type)
    );
    CREATE TABLE IF NOT EXISTS vehicles (
      device_id TEXT NOT NULL,
      vehicle_id TEXT NOT NULL,
      fields TEXT NOT NULL,
      added_at INTEGER NOT NULL,
      chosen_at INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (device_id, vehicle_id)
    );
    CREATE TABLE IF NOT EXISTS drives (
      id INTEGER PRIMARY KEY,
      device_id TEXT NOT NULL,
      metres REAL NOT NULL,
      started_at INTEGER NOT NULL,
      ended_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS drives_by_device ON drives (device_id, started_at);
    CREATE TABLE IF NOT EXISTS hazards (
      id TEXT PRIMARY KEY,
      type TEXT NOT NULL,
      lat REAL,
      lng REAL,
      fields TEXT NOT NULL,
      device_id TEXT,
      dismissed INTEGER NOT NULL,
      confirmations INTEGER NOT NULL DEFAULT 0,
      dismissals INTEGER NOT NULL DEFAULT 0,
      reported_at INTEGER NOT NULL,
      confirmed_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS hazards_by_device ON hazards (device_id);
    DROP INDEX IF EXISTS hazards_by_time;
    DROP INDEX IF EXISTS hazards_by_place;
    CREATE INDEX IF NOT EXISTS hazards_by_position ON hazards (lat, lng);
    CREATE TABLE IF NOT EXISTS hazard_votes (
      hazard_id TEXT NOT NULL,
      driver TEXT NOT NULL,
      agrees INTEGER NOT NULL,
      PRIMARY KEY (hazard_id, driver)
    );
    CREATE TABLE IF NOT EXISTS posts (
      id TEXT PRIMARY KEY,
      kind TEXT NOT NULL,
      device_id TEXT,
      fields TEXT NOT NULL,
      created_at INTEGER NOT NULL
    );
    CREATE TABLE IF NOT EXISTS drivers (
      id TEXT PRIMARY KEY,
      holder TEXT UNIQUE,
      joined TEXT
    );
    CREATE TABLE IF NOT EXISTS feed_votes (
      target_type TEXT NOT NULL,
      target_id TEXT NOT NULL,
      driver TEXT NOT NULL,
      vote TEXT NOT NULL,
      PRIMARY KEY (target_type, target_id, driver)
    );
    CREATE TABLE IF NOT EXISTS feed_comments (
      id TEXT PRIMARY KEY,
      target_type TEXT NOT NULL,
      target_id TEXT NOT NULL,
      driver TEXT NOT NULL,
      body TEXT NOT NULL,
      client_id TEXT,
      created_at INTEGER NOT NULL,
      UNIQUE (driver, client_id)
    );
    CREATE INDEX IF NOT EXISTS feed_comments_by_target ON feed_comments (target_type, target_id, created_at);
    CREATE TABLE IF NOT EXISTS connections (
      id TEXT PRIMARY KEY,
      asker TEXT NOT NULL,
      asked TEXT NOT NULL,
      status TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      UNIQUE (asker, asked)
    );
    CREATE INDEX IF NOT EXISTS connections_by_asked ON connections (asked);
    CREATE TABLE IF NOT EXISTS direct_messages (
      id TEXT PRIMARY KEY,
      sender TEXT NOT NULL,
      receiver TEXT NOT NULL,
      body TEXT NOT NULL,
      client_id TEXT,
      is_read INTEGER NOT NULL DEFAULT 0,
      created_at INTEGER NOT NULL,
      UNIQUE (sender, client_id)
    );
    CREATE INDEX IF NOT EXISTS direct_messages_by_receiver ON direct_messages (receiver, created_at);
    CREATE INDEX IF NOT EXISTS direct_messages_by_sender ON direct_messages (sender, created_at);
    CREATE INDEX IF NOT EXISTS direct_messages_by_pair ON direct_messages (MIN(sender, receiver), MAX(sender, receiver), created_at);
    CREATE INDEX IF NOT EXISTS unread_messages ON direct_messages (receiver, created_at) WHERE is_read = 0;
    CREATE TABLE IF NOT EXISTS synced_contacts (
      driver TEXT NOT NULL,
      phone_hash TEXT NOT NULL,
      name TEXT NOT NULL,
      PRIMARY KEY (driver, phone_hash)
    );
    CREATE TABLE IF NOT EXISTS media_files (
      id TEXT PRIMARY KEY,
      type TEXT NOT NULL,
      size INTEGER NOT NULL,
      device_id TEXT,
      created_at INTEGER NOT NULL
    );
    DROP INDEX IF EXISTS media_files_by_record;
    CREATE TABLE IF NOT EXISTS media_pieces (
      media_id TEXT NOT NULL,
      number INTEGER NOT NULL,
      bytes BLOB NOT NULL,
      PRIMARY KEY (media_id, number)
    );
    CREATE TABLE IF NOT EXISTS uploaded_core (
      id INTEGER PRIMARY KEY,
      bytes BLOB NOT NULL,
      uploaded_at INTEGER NOT NULL
    );
    CREATE TABLE IF NOT EXISTS traffic_controls (
      id TEXT PRIMARY KEY,
      type TEXT NOT NULL,
      lat REAL NOT NULL,
      lng REAL NOT NULL,
      fields TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS traffic_controls_by_place ON traffic_controls (lat, lng);
  `);
  // Nullable, so rows from before the column simply have no network.
  for (const table of ['media_files', 'hazards', 'hazard_votes', 'feed_votes', 'posts', 'feed_comments', 'connections'])
    addColumn(database, table, 'network');
  // Controls without a reporter hold null here, and the partial indexes on reported controls below
  // leave them out.
  for (const column of ['reporter', 'network']) addColumn(database, 'traffic_controls', column);
  // SQLite adds a `NOT NULL` column only together with a default that isn't null. Rows that exist
  // already read as 0, which is earlier than any real change.
  for (const table of ['saved_places', 'vehicles']) addColumn(database, table, 'changed_at', 'INTEGER NOT NULL DEFAULT 0');
  // Places saved before this have null for both until something writes a position.
  for (const column of ['lat', 'lng']) addColumn(database, 'saved_places', column, 'REAL');
  addColumn(database, 'driver_profiles', 'times');
  addColumn(database, 'media_files', 'is_measured', 'INTEGER NOT NULL DEFAULT 0');
  // Stays null unless a row is to rank by another time than its own. The rank indexes below take
  // `COALESCE(counts_from, created_at)`: a row created at 500 ranks at 500 while this is null, and
  // at 900 once it holds 900.
  for (const table of ['posts', 'feed_comments', 'connections']) addColumn(database, table, 'counts_from', 'INTEGER');
  // This and `client_id` must exist before the unique index `posts_by_phone`. Older posts have
  // null in both, and SQLite counts nulls as different from each other, so they don't collide
  // there.
  addColumn(database, 'posts', 'driver');
  addColumn(database, 'posts', 'client_id');
  // Runs only in the start that adds the column; later starts leave the marks as they are. In a
  // new file both tables are empty, and the update changes nothing.
  if (addColumn(database, 'media_files', 'is_posted', 'INTEGER NOT NULL DEFAULT 0')) {
    // One query for each field that can name a file. Taking away the path leaves the id:
    // `/api/korvel-tambo/media/abc` becomes `abc`. A ride without a picture or video gives null,
    // which matches no id.
    const posted = ['imageUrl', 'videoUrl'].map(
      (name) => `SELECT REPLACE(fields ->> '${name}', '/api/korvel-tambo/media/', '') FROM posts WHERE kind = 'ride'`,
    );
    database.exec(`UPDATE media_files SET is_posted = 1 WHERE id IN (${posted.join(' UNION ALL ')})`);
  }
  // Gives older hazards an end once, six hours after they were last confirmed: one confirmed at
  // 1,000,000 is gone at 22,600,000. Doing this at each start would overwrite ends that were
  // stored since. Hazards without a position keep 0, and the indexes on living hazards leave them
  // out.
  if (addColumn(database, 'hazards', 'gone_at', 'INTEGER NOT NULL DEFAULT 0')) {
    database.exec(`UPDATE hazards SET gone_at = confirmed_at + ${EARLIER_HAZARDS_LAST_MS} WHERE lat IS NOT NULL`);
  }
  // Comes after all new columns, because these indexes name them. A temporary table lives as long
  // as its connection, so it is created without `IF NOT EXISTS`, and running this twice on one
  // connection would fail. SQLite uses a partial index only for queries whose conditions imply its
  // `WHERE`, and an index on `COALESCE(...)` only for queries with that same expression. Change
  // such a query and its index together.
  database.exec(`
    -- Networks get new names with each start.
    CREATE TEMP TABLE network_room (network TEXT PRIMARY KEY, pages INTEGER NOT NULL);
    DROP INDEX IF EXISTS living_hazards_by_time;
    CREATE INDEX IF NOT EXISTS living_hazards_by_end ON hazards (gone_at) WHERE lat IS NOT NULL;
    CREATE INDEX IF NOT EXISTS living_hazards_by_report ON hazards (reported_at) WHERE lat IS NOT NULL;
    CREATE INDEX IF NOT EXISTS living_hazards_by_network ON hazards (network) WHERE lat IS NOT NULL;
    CREATE INDEX IF NOT EXISTS unconfirmed_controls_by_network ON traffic_controls (network) WHERE reporter IS NOT NULL;
    CREATE UNIQUE INDEX IF NOT EXISTS posts_by_phone ON posts (driver, client_id);
    CREATE INDEX IF NOT EXISTS posts_by_time ON posts (kind, created_at);
    CREATE INDEX IF NOT EXISTS posts_by_driver ON posts (driver, kind, created_at);
    -- What the lists show that anybody may add to.
    CREATE INDEX IF NOT EXISTS posts_by_rank ON posts (kind, COALESCE(counts_from, created_at));
    CREATE INDEX IF NOT EXISTS feed_comments_by_rank ON feed_comments (target_type, target_id, COALESCE(counts_from, created_at));
    CREATE INDEX IF NOT EXISTS connections_by_rank ON connections (asked, status, COALESCE(counts_from, created_at));
    CREATE INDEX IF NOT EXISTS posts_by_network ON posts (network, created_at, driver);
    CREATE INDEX IF NOT EXISTS feed_comments_by_network ON feed_comments (network, created_at, driver);
    CREATE INDEX IF NOT EXISTS connections_by_network ON connections (network, created_at, asker);
    DROP INDEX IF EXISTS driver_profiles_by_phone;
    -- For phones that are signed in: all that they have changes hands.
    CREATE INDEX IF NOT EXISTS feed_votes_by_target ON feed_votes (target_type, target_id, vote);
    CREATE INDEX IF NOT EXISTS hazard_votes_by_hazard ON hazard_votes (hazard_id, agrees, network);
    CREATE INDEX IF NOT EXISTS feed_votes_by_driver ON feed_votes (driver);
    CREATE INDEX IF NOT EXISTS hazard_votes_by_driver ON hazard_votes (driver);
    CREATE INDEX IF NOT EXISTS posts_by_owner ON posts (device_id) WHERE device_id IS NOT NULL;
    CREATE INDEX IF NOT EXISTS media_files_by_owner ON media_files (device_id);
    CREATE INDEX IF NOT EXISTS posted_media_by_time ON media_files (created_at) WHERE is_posted = 1;
    CREATE INDEX IF NOT EXISTS traffic_controls_by_reporter ON traffic_controls (reporter) WHERE reporter IS NOT NULL;
  `);
  // Reads the profiles, so their table has to exist by now.
  addDriverPhones(database);
  // A file that is full already still gets what is missing.
  database.pragma(`max_page_count = ${Math.floor(largestBytes / PAGE_BYTES)}`);
  // The limit holds for this connection only and is set anew at each opening. A write that needs
  // more pages fails with `SQLITE_FULL`, while pages that deletes have freed are used again.
  return database;
}

/** Hashed numbers stand apart from the profiles: those hold whole photos, which a new column would write again. */
function addDriverPhones(database: Records): void {
  // `table_info` gives no rows for a table that doesn't exist, so the table itself is the sign
  // that this work is done.
  if ((database.pragma('table_info(driver_phones)') as unknown[]).length) return;
  // Lets the SQL below call the JavaScript function. It is known to this connection alone, and
  // must be registered before the statement that uses it.
  database.function('phone_hash', { deterministic: true }, phoneHash);
  // Table, rows and index appear together or not at all. Were the table to outlive a failure
  // halfway, the check above would take the work for done, and the remaining numbers would never
  // be added. Profiles without a phone give null in the condition and get no row.
  const add = database.transaction(() =>
    database.exec(`
      CREATE TABLE driver_phones (profile_id TEXT PRIMARY KEY, phone_hash TEXT);
      INSERT INTO driver_phones SELECT device_id, phone_hash(fields ->> 'phone') FROM driver_profiles WHERE fields ->> 'phone' <> '';
      CREATE INDEX driver_phones_by_hash ON driver_phones (phone_hash);
    `),
  );
  // `transaction` only wraps the function; the work happens with this call.
  add();
}

/** For files from before the column existed. Answers whether this is one. */
function addColumn(database: Records, table: string, column: string, type = 'TEXT'): boolean {
  const columns = database.pragma(`table_info(${table})`) as Array<{ name: string }>;
  if (columns.some(({ name }) => name === column)) return false;
  // Rows that exist already are not written again: they read as the default, or as null without
  // one. That keeps this quick for big tables.
  database.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`);
  // Tells the caller that older rows may need values, as for `is_posted` and `gone_at`.
  return true;
}
