import { closeSync, existsSync, fsyncSync, openSync, renameSync, rmSync } from 'node:fs';
import { openToRead } from '../backend/database-file.ts';

/** Copies the records as they are at this moment, also while drivers write. Unless all is well, what was there stays. */
export function copyRecords(from: string, to: string): void {
  if (!existsSync(from)) throw new Error(`There is no file ${from}`);
  const next = `${to}.new`;
  rmSync(next, { force: true });
  // Device ids open what drivers have.
  process.umask(0o077);
  try {
    const records = openToRead(from);
    try {
      if (!records.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'driver_profiles'").get()) throw new Error('it holds none');
      records.prepare('VACUUM INTO ?').run(next);
    } finally {
      records.close();
    }
    const written = openSync(next, 'r+');
    fsyncSync(written);
    closeSync(written);
  } catch (error) {
    rmSync(next, { force: true });
    throw new Error(`The records in ${from} can't be copied: ${(error as Error).message}`, { cause: error });
  }
  // These belong to the file that goes, and would damage the one that comes.
  for (const rest of ['-wal', '-shm']) rmSync(to + rest, { force: true });
  renameSync(next, to);
}
