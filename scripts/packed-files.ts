import { fork } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { constants as system, setPriority } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import { PACKED } from '../gateway/files.ts';

const PACKABLE = /\.(js|css|html|json|wasm)$/;
/** Smaller ones travel in one piece anyway. */
const LEAST_BYTES = 1000;

const PACKERS = {
  gzip: (content: Buffer) => promisify(gzip)(content, { level: 9 }),
  br: (content: Buffer) => promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_SIZE_HINT]: content.length } }),
};

/** Packs once, as small as it gets, what would else be packed anew for each phone. */
export async function packFiles(folder: string): Promise<void> {
  for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    const path = join(folder, file);
    if (!PACKABLE.test(file) || existsSync(path + PACKED.br) || statSync(path).size < LEAST_BYTES) continue;
    const content = readFileSync(path);
    for (const form of ['gzip', 'br'] as const) {
      // Whoever is ended meanwhile leaves no half of it.
      writeFileSync(`${path}.part`, await PACKERS[form](content));
      renameSync(`${path}.part`, path + PACKED[form]);
    }
  }
}

/** It takes longer than the build, so it is done beside the drivers who are served already, and after them. */
export function packBeside(folder: string): void {
  const packer = fork(fileURLToPath(import.meta.url), [folder], { execArgv: ['--import', 'tsx'] });
  packer.on('error', (error) => console.error('[build] not packed', error));
  packer.unref();
  packer.channel?.unref();
}

if (process.argv[1] === fileURLToPath(import.meta.url) && process.send) {
  setPriority(system.priority.PRIORITY_LOW);
  process.on('disconnect', () => process.exit());
  await packFiles(process.argv[2]!);
  process.exit();
}
