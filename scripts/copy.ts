/** `npm run backup -- FILE` copies the records while the app runs, `npm run restore -- FILE` puts such a copy in their place. */
import { mkdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { readSettings } from '../gateway/settings.ts';
import { holdFolder } from './held-folder.ts';
import { copyRecords } from './records-copy.ts';
import { recordsFile } from './records-file.ts';

const { dataDir } = readSettings(process.env);
const records = recordsFile(dataDir, process.env);
const [what, named] = process.argv.slice(2);
// npm runs this in the project, wherever it was called.
const file = named && resolve(process.env.INIT_CWD ?? '', named);

try {
  if (!file) throw new Error(`Name the file, as in: npm run ${what} -- /path/to/the/backup`);
  if (what === 'restore') {
    mkdirSync(dataDir, { recursive: true });
    if (!holdFolder(dataDir)) throw new Error(`Stop the app first: it is using the records in ${dataDir}`);
    copyRecords(file, records);
    console.log(`The records are those of ${file} again. Start the app.`);
  } else {
    copyRecords(records, file);
    console.log(`The records are in ${file}`);
  }
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
