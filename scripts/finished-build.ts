import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, sep } from 'node:path';
import { PACKED } from '../gateway/files.ts';

/** Hidden, so it is never served. */
const NOTE = '.build.json';
/** Files here have a name of their own in each build; a page that is open still asks for those that it was built with. */
const NAMED_ANEW = ['js', 'css'];
/** The name of a file in such a folder tells its content, too. */
const BUILT = `${sep}built${sep}`;
/** Longer than anybody drives without opening a page anew. */
const KEPT_MS = 24 * 60 * 60 * 1000;
const FORMS = Object.values(PACKED);
const UNUSED = ['node_modules', 'dist', 'coverage', 'test', 'docs'];

interface BuildNote {
  sources: string;
  /** Its own files. */
  files: string[];
  /** When those of earlier builds that it keeps were replaced. */
  kept?: Record<string, number>;
}

/** Changes with anything that pages are made of. What the app keeps may lie among that, and changes all the time. */
export function markOf(projectDir: string, settings: object, dataDir: string): string {
  const hash = createHash('sha256').update(JSON.stringify(settings));
  const look = (folder: string): void => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) {
        if (!entry.name.startsWith('.') && !UNUSED.includes(entry.name) && path !== dataDir) look(path);
      } else {
        const { size, mtimeMs } = statSync(path);
        hash.update(`${path} ${size} ${mtimeMs}\n`);
      }
    }
  };
  look(projectDir);
  return hash.digest('hex');
}

/**
 * Brings the pages in `folder` up to date. Whoever is served from there gets the old ones until the new ones are whole,
 * and the scripts and styles of earlier builds stay for a day. Without a change nothing is built. Answers why the old ones
 * stay when the new ones can't be built; it fails when there are none.
 */
export async function finishBuild(folder: string, sources: string, build: (folder: string) => Promise<unknown>): Promise<Error | null> {
  const before = noteOf(folder);
  if (before.sources === sources) return null;
  const [next, old] = ['next', 'old'].map((which) => join(dirname(folder), `.${basename(folder)}.${which}`)) as [string, string];
  for (const rest of [next, old]) rmSync(rest, { recursive: true, force: true });
  try {
    await build(next);
    const files = ownFiles(next);
    const kept = keepEarlier(before, folder, next);
    writeFileSync(join(next, NOTE), JSON.stringify({ sources, files, kept } satisfies BuildNote));
  } catch (error) {
    rmSync(next, { recursive: true, force: true });
    if (existsSync(folder)) return error as Error;
    throw error;
  }
  if (existsSync(folder)) renameSync(folder, old);
  renameSync(next, folder);
  rmSync(old, { recursive: true, force: true });
  return null;
}

/** Copies what open pages still ask for, and answers since when it is replaced. */
function keepEarlier({ kept, files }: BuildNote, folder: string, next: string): Record<string, number> {
  const now = Date.now();
  const earlier = Object.entries({ ...kept, ...Object.fromEntries(files.map((file) => [file, now])) }).filter(
    ([file, since]) => now - since < KEPT_MS && !existsSync(join(next, file)) && existsSync(join(folder, file)),
  );
  for (const [file] of earlier) {
    mkdirSync(dirname(join(next, file)), { recursive: true });
    copyFileSync(join(folder, file), join(next, file));
  }
  keepPacked(folder, next);
  return Object.fromEntries(earlier);
}

/** Most of a build is as it was in the one before, and packing it takes long. */
function keepPacked(folder: string, next: string): void {
  const built = ownFiles(folder).filter((file) => file.includes(BUILT));
  for (const form of FORMS) {
    const packed = built.filter((file) => file.endsWith(form) && existsSync(join(next, file.slice(0, -form.length))));
    for (const file of packed) copyFileSync(join(folder, file), join(next, file));
  }
}

function noteOf(folder: string): BuildNote {
  try {
    return JSON.parse(readFileSync(join(folder, NOTE), 'utf8')) as BuildNote;
  } catch {
    return { sources: '', files: ownFiles(folder).filter((file) => !FORMS.some((form) => file.endsWith(form))) };
  }
}

const ownFiles = (folder: string): string[] =>
  NAMED_ANEW.filter((part) => existsSync(join(folder, part))).flatMap((part) =>
    readdirSync(join(folder, part), { recursive: true, encoding: 'utf8' })
      .map((file) => join(part, file))
      .filter((file) => statSync(join(folder, file)).isFile()),
  );
