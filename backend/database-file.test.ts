import { mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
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
  writeFileSync(file, readFileSync(file).fill('x', 5 * 4096, 6 * 4096));
  closeDatabaseFile(second);
  closeDatabaseFile(openDatabaseFile(file));
  utimesSync(file, 0, 0);
  expect(() => openDatabaseFile(file)).toThrow(/page/);
});
