import { existsSync } from 'node:fs';
import Database from 'better-sqlite3';

/**
 * Opens an SQLite file that is whole; another one ends in an error, and stays as it is. What a crash has left in the `-wal`
 * beside it is confirmed, and becomes part of it again. Closed in the end, the file stands alone, and may be copied.
 */
export function openDatabaseFile(file: string): Database.Database {
  if (existsSync(file)) openToRead(file).close();
  const database = new Database(file);
  database.pragma('journal_mode = WAL');
  // Safe with this journal, and nobody waits for the disk.
  database.pragma('synchronous = NORMAL');
  return database;
}

/** Whoever only reads leaves a `-wal` alone: one that belongs to another file would damage this one for good. */
export function openToRead(file: string): Database.Database {
  const database = new Database(file, { readonly: true, fileMustExist: true });
  try {
    const fault = database.pragma('quick_check(1)', { simple: true });
    if (fault !== 'ok') throw Object.assign(new Error(String(fault)), { code: 'SQLITE_CORRUPT' });
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}
