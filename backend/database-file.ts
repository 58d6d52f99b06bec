import { chmodSync, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import Database from 'better-sqlite3';

/** What the file was like when the app closed it. */
const noteBeside = (file: string) => `${file}.closed`;
const looksOf = (file: string) => {
  const { size, mtimeMs } = statSync(file);
  return `${size} ${mtimeMs}`;
};

/** Whether nobody has touched a file since. Reading gigabytes of videos through takes half a minute, and drivers wait. */
function isAsClosed(file: string): boolean {
  const note = noteBeside(file);
  return !existsSync(`${file}-wal`) && existsSync(note) && readFileSync(note, 'utf8') === looksOf(file);
}

/** Device ids open what drivers have. What SQLite adds beside the file is as open as the file, but for what was left there. */
function closeToOthers(file: string): void {
  for (const part of [file, `${file}-wal`, `${file}-shm`]) {
    try {
      if (existsSync(part)) chmodSync(part, 0o600);
    } catch {
      // Some disks know no rights, and drivers need their records all the same.
    }
  }
}

/**
 * Opens an SQLite file that is whole; another one ends in an error, and stays as it is. What a crash has left in the `-wal`
 * beside it is confirmed, and becomes part of it again. Closed in the end, the file stands alone, and may be copied.
 */
export function openDatabaseFile(file: string): Database.Database {
  if (existsSync(file) && !isAsClosed(file)) openToRead(file).close();
  const database = new Database(file);
  if (!database.memory) closeToOthers(file);
  database.pragma('journal_mode = WAL');
  // Safe with this journal, and nobody waits for the disk.
  database.pragma('synchronous = NORMAL');
  return database;
}

export function closeDatabaseFile(database: Database.Database): void {
  database.close();
  if (database.memory) return;
  try {
    writeFileSync(noteBeside(database.name), looksOf(database.name));
  } catch {
    // Without a note the next start looks for itself.
  }
}

/** Tells whoever starts the app why the records can't be used, and what helps. */
export function whyUnusable(file: string, { code, message }: { code: string; message: string }): string {
  const why = `The records in ${file} can't be used: ${message}`;
  if (/^SQLITE_(CORRUPT|NOTADB)/.test(code)) return `${why}\nTo put a backup in their place: npm run restore -- /path/to/the/backup`;
  // The second is the index beside the file, which finds no room either.
  return /^SQLITE_(FULL|IOERR_SHMSIZE)/.test(code) ? `${why}\nThe disk is full. Nothing is lost: make room, and start the app again.` : why;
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
