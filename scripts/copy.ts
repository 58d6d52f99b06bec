/** `npm run backup -- FOLDER` copies the records there while the app runs, `npm run restore -- FOLDER` puts them back. */
import { resolve } from 'node:path';
import { readSettings } from '../gateway/settings.ts';
import { holdFolder, isOfApp, isSame, makeFolder } from './held-folder.ts';
import { copyRecords } from './records-copy.ts';

const { dataDir } = readSettings(process.env);
const [what, named] = process.argv.slice(2);
// npm runs this in the project, wherever it was called.
const folder = named && resolve(process.env.INIT_CWD ?? '', named);

try {
  if (!folder) throw new Error(`Name the folder, as in: npm run ${what} -- /path/to/the/backup`);
  if (isSame(folder, dataDir)) throw new Error(`${folder} is where the app keeps its records. Name another folder.`);
  if (what === 'restore') {
    makeFolder(dataDir);
    if (!holdFolder(dataDir)) throw new Error(`Stop the app first: it is using the records in ${dataDir}`);
    const names = copyRecords(folder, dataDir);
    console.log(`The records in ${dataDir} are those of ${folder} again (${names.join(', ')}). Start the app.`);
  } else {
    // It would go on writing into files that nobody finds any more.
    if (isOfApp(folder)) throw new Error(`Another app keeps its records in ${folder}. Name another folder.`);
    console.log(`The records of ${dataDir} are in ${folder} (${copyRecords(dataDir, folder).join(', ')}).`);
  }
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
