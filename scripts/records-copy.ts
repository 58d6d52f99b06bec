import { closeSync, existsSync, fsyncSync, openSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { openToRead } from '../backend/database-file.ts';
import { isSame, makeFolder } from './held-folder.ts';

/**
 * Copies the records of one folder into another, as they are at this moment, also while drivers write. Those that were there
 * go once all new ones are whole. Answers the names of the files.
 */
export function copyRecords(from: string, to: string): string[] {
  const names = existsSync(from) ? readdirSync(from).filter((name) => name.endsWith('.sqlite')) : [];
  if (!names.length) throw new Error(`There are no records in ${from}`);
  // Device ids open what drivers have.
  process.umask(0o077);
  makeFolder(to);
  // Large ones may lie on another disk, behind a link.
  if (names.some((name) => isSame(join(from, name), join(to, name)))) throw new Error(`The records in ${from} are those in ${to}. Name another folder.`);
  const next = (name: string) => join(to, `${name}.new`);
  const clear = () => names.forEach((name) => rmSync(next(name), { force: true }));
  clear();
  try {
    for (const name of names) copyFile(join(from, name), next(name));
  } catch (error) {
    clear();
    throw error;
  }
  for (const name of names) {
    // These belong to the file that goes, and would damage the one that comes.
    for (const rest of ['-wal', '-shm']) rmSync(join(to, name + rest), { force: true });
    renameSync(next(name), join(to, name));
  }
  return names;
}

function copyFile(from: string, to: string): void {
  try {
    const records = openToRead(from);
    try {
      records.prepare('VACUUM INTO ?').run(to);
    } finally {
      records.close();
    }
    const written = openSync(to, 'r+');
    fsyncSync(written);
    closeSync(written);
  } catch (error) {
    throw new Error(`${from} can't be copied: ${(error as Error).message}`, { cause: error });
  }
}
