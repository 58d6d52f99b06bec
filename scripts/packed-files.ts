import { copyFileSync, existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import { PACKED } from '../gateway/files.ts';

const PACKABLE = /\.(js|css|html|json|wasm)$/;
/** Smaller ones travel in one piece anyway. */
const LEAST_BYTES = 1000;
/** Node has four threads for this, and phones that are served meanwhile need one of them. */
const AT_ONCE = 3;
/** Here a file's name tells its content. */
const BUILT = `${sep}built${sep}`;

/** Packs once, as small as it gets, what phones would have packed for them at each visit; what hasn't changed is `earlier` work. */
export async function packFiles(folder: string, earlier: string): Promise<void> {
  const sizeOf = (file: string) => statSync(join(folder, file)).size;
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => PACKABLE.test(file) && sizeOf(file) >= LEAST_BYTES)
    // The largest takes as long as all others of its thread.
    .sort((a, b) => sizeOf(a) - sizeOf(b));
  const packRest = async () => {
    for (let file = files.pop(); file; file = files.pop()) {
      const [done, target] = [earlier, folder].map((place) => join(place, file! + PACKED)) as [string, string];
      if (file.includes(BUILT) && existsSync(done)) copyFileSync(done, target);
      else writeFileSync(target, await pack(readFileSync(join(folder, file))));
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, packRest));
}

const pack = (content: Buffer) => promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_SIZE_HINT]: content.length } });
