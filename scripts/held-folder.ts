import { accessSync, constants, existsSync, mkdirSync, readdirSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import Database from 'better-sqlite3';

/** An app holds it for as long as it runs. */
const LOCK = 'in-use';
/** An app that was asked to end may take a moment. */
const PATIENCE_MS = 2000;

/** What isn't referred to any more would be closed, and let go. */
const held: Database.Database[] = [];

/**
 * Keeps a folder for this process alone, and tells whether nobody else has it. The system lets go of it when the process
 * ends, however it ends.
 */
export function holdFolder(folder: string): boolean {
  const lock = new Database(join(folder, LOCK), { timeout: PATIENCE_MS });
  try {
    // Nothing is written, so nothing needs to lie beside it.
    lock.pragma('journal_mode = MEMORY');
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if ((error as { code?: string }).code === 'SQLITE_BUSY') return false;
    throw error;
  }
  held.push(lock);
  return true;
}

/** Whether an app keeps its records in a folder, also while it is stopped. */
export const isOfApp = (folder: string): boolean => existsSync(join(folder, LOCK));

/** A folder or file has many names: links, and disks that show a part of another one. */
export function isSame(one: string, other: string): boolean {
  const [a, b] = [one, other].map((path) => statSync(path, { throwIfNoEntry: false }));
  return !!a && a.dev === b?.dev && a.ino === b.ino;
}

/** With those above it. Node's own way tries for ever where the system lets nobody make any, as in `/proc`. */
export function makeFolder(folder: string): void {
  if (existsSync(folder)) return;
  makeFolder(dirname(folder));
  mkdirSync(folder);
}

/** What the app writes; a disk of its own also has folders that are the system's. */
const WRITTEN = /\.sqlite|^(in-use|tls|dist|requests\.log)/;

/** Makes a folder unless it is there, and names what this user may not write in it; null when that is nothing. */
export function unwritableIn(folder: string): string | null {
  let path = folder;
  try {
    makeFolder(folder);
    accessSync(folder, constants.W_OK);
    for (const name of readdirSync(folder).filter((name) => WRITTEN.test(name))) {
      path = join(folder, name);
      accessSync(path, constants.W_OK);
    }
    return null;
  } catch {
    return path;
  }
}
