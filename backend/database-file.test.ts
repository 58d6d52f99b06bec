/*
 * Tries the opening and closing of database files on real files in temporary folders. One test
 * damages a file to learn when it is checked, the other rebuilds what a crash leaves. Both depend
 * on the order of opening, copying and closing.
 */
import { chmodSync, copyFileSync, mkdtempSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { closeDatabaseFile, openDatabaseFile } from './database-file.ts';

test('a file is read through unless it is as the app closed it', () => {
  const folder = mkdtempSync(join(tmpdir(), 'records-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'a.sqlite');
  const records = openDatabaseFile(file);
  records.exec('CREATE TABLE videos (bytes); INSERT INTO videos VALUES (ZEROBLOB(100000))');
  closeDatabaseFile(records);

  // Only whoever reads it all can see this.
  const second = openDatabaseFile(file);
  // Overwrites the sixth page and keeps the size. Closing afterwards notes the damaged file's
  // looks, so the next opening skips the check, until the changed time calls for it.
  writeFileSync(file, readFileSync(file).fill('x', 5 * 4096, 6 * 4096));
  closeDatabaseFile(second);
  closeDatabaseFile(openDatabaseFile(file));
  utimesSync(file, 0, 0);
  expect(() => openDatabaseFile(file)).toThrow(/page/);
});

test('no other account on the machine reads the records, nor what a crash has left of them', () => {
  const folder = mkdtempSync(join(tmpdir(), 'records-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [crashed, file] = ['crashed.sqlite', 'a.sqlite'].map((name) => join(folder, name)) as [string, string];
  const running = openDatabaseFile(crashed);
  running.exec('CREATE TABLE drivers (id)');
  // The first database is still open, so its table is still in the `-wal`.
  for (const part of ['', '-wal']) {
    copyFileSync(crashed + part, file + part);
    chmodSync(file + part, 0o644);
  }
  const records = openDatabaseFile(file);
  records.exec("INSERT INTO drivers VALUES ('ada')");
  expect(['', '-wal', '-shm'].map((part) => (statSync(file + part).mode & 0o777).toString(8))).toEqual(['600', '600', '600']);
  // Closing removes `-wal` and `-shm`, so the rights are read before.
  for (const database of [records, running]) closeDatabaseFile(database);
});
