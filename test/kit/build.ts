import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { embeddedAddresses } from '../../backend/addresses.ts';
import { ensureSelfSigned, type TlsFiles } from '../../gateway/self-signed.ts';

const projectDir = fileURLToPath(new URL('../..', import.meta.url));

/** What all tests share and none changes. */
export interface Built extends TlsFiles {
  folder: string;
  publicDir: string;
  /** The script that puts the phone under a page. */
  phoneScript: string;
}

declare module 'vitest' {
  interface ProvidedContext {
    built: Built;
  }
}

// The lock keeps two builds out of one folder, which these never share.
const VITE = ['node_modules/vite/bin/vite.js', 'build', '--bypass-lock', '--logLevel', 'warn'];
const runVite = (...options: string[]) =>
  promisify(execFile)(process.execPath, [...VITE, ...options], {
    cwd: projectDir,
    env: { ...process.env, ...embeddedAddresses, NODE_ENV: 'production' },
  });

/** Builds the pages for the embedded backend. In a folder of its own, since others may test at the same time. */
export async function buildAll(): Promise<Built> {
  const folder = await mkdtemp(join(tmpdir(), 'korvel-tambo-'));
  const publicDir = join(folder, 'public');
  try {
    const [tls] = await Promise.all([
      ensureSelfSigned(folder),
      runVite('--outDir', publicDir),
      runVite('--config', 'test/kit/phone/vite.config.ts', '--outDir', join(folder, 'phone')),
    ]);
    return { ...tls, folder, publicDir, phoneScript: await readFile(join(folder, 'phone/phone.js'), 'utf8') };
  } catch (error) {
    await removeBuilt({ folder });
    throw error;
  }
}

export const removeBuilt = ({ folder }: Pick<Built, 'folder'>) => rm(folder, { recursive: true, force: true });
