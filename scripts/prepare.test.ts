/*
 * Runs installPackages in a child process against a throwaway project, with shell scripts in place
 * of npm and apt-get. The tests set up what node_modules holds and whether npm succeeds, then
 * compare the exit status, what was said on stderr and which files are left.
 */
import { spawnSync } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

/** Stands in for the packages: for the one that is compiled, and runs only with the Node that it was made for. */
const FOR_THIS_NODE = 'module.exports = class { close() {} }';
const FOR_ANOTHER_NODE = 'throw new Error("compiled against a different Node.js version")';

/** As npm does: first it empties the folder, then it asks for what belongs there. */
const npm = (isOnline: boolean) => `#!/bin/sh
rm -rf node_modules && mkdir node_modules
${isOnline ? `echo '${FOR_THIS_NODE}' > node_modules/better-sqlite3.js && touch node_modules/new && cp package-lock.json node_modules/.package-lock.json` : 'exit 1'}`;

const lock = (version: string) => JSON.stringify({ packages: { '': {}, 'node_modules/map': { version }, 'node_modules/map-for-others': { version, optional: true } } });

const newFolder = () => {
  const folder = mkdtempSync(join(tmpdir(), 'packages-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const name of ['scripts', 'bin']) mkdirSync(join(folder, name));
  // prepare.mjs takes the folder above its own as the project, so a copy in here works on this
  // folder and leaves the real packages alone.
  copyFileSync('scripts/prepare.mjs', join(folder, 'scripts/prepare.mjs'));
  writeFileSync(join(folder, 'package.json'), '{}');
  writeFileSync(join(folder, 'package-lock.json'), lock('2.0.0'));
  return folder;
};
const install = (folder: string, PATH: string) => {
  const script = "import('./scripts/prepare.mjs').then(({ installPackages }) => installPackages())";
  const { status, stderr } = spawnSync(process.execPath, ['-e', script], { cwd: folder, env: { ...process.env, PATH }, encoding: 'utf8' });
  return { status, said: stderr };
};

test('where a package has to be compiled and nothing can, two sentences say what is missing', () => {
  const folder = newFolder();
  const bin = join(folder, 'bin');
  // PATH is this bin alone, so no Python, make or compiler is found, and the gyp line then leads
  // to NO_COMPILER. The failing apt-get matters where root runs this on Debian: its status 1 keeps
  // npm from a second try.
  for (const [name, does] of [['npm', 'echo "gyp ERR! find Python" >&2; exit 1'], ['apt-get', 'exit 1']] as const) writeFileSync(join(bin, name), `#!/bin/sh\n${does}`, { mode: 0o755 });
  const { status, said } = install(folder, bin);
  expect(status).toBe(1);
  expect(said).toMatch(/^The packages can't be installed: [^.]+\. Install Python 3, make and a C\+\+ compiler\.\n$/);
});

test('packages of a new version, or for another Node, take the place of the earlier ones when they are whole', () => {
  const folder = newFolder();
  const packages = () => readdirSync(join(folder, 'node_modules'));
  const have = (compiled: string, version: string) => {
    // Emptied first, so that a file called new can only come from an install that follows.
    rmSync(join(folder, 'node_modules'), { recursive: true, force: true });
    mkdirSync(join(folder, 'node_modules'));
    writeFileSync(join(folder, 'node_modules/better-sqlite3.js'), compiled);
    writeFileSync(join(folder, 'node_modules/.package-lock.json'), lock(version));
  };
  const start = (isOnline: boolean) => {
    writeFileSync(join(folder, 'bin/npm'), npm(isOnline), { mode: 0o755 });
    return install(folder, [join(folder, 'bin'), process.env.PATH].join(delimiter));
  };

  have(FOR_THIS_NODE, '2.0.0');
  // Usable and current: installPackages returns before it calls npm, so a failing npm goes
  // unnoticed.
  expect(start(false)).toEqual({ status: 0, said: '' });
  have(FOR_THIS_NODE, '1.0.0');
  // 1.0.0 is not the 2.0.0 of the lock file, but the packages load, so the run goes on with status
  // 0. The npm script empties node_modules in .packages.next, not the one in use.
  expect(start(false)).toEqual({ status: 0, said: expect.stringContaining('version before stay') });
  expect(packages()).toContain('better-sqlite3.js');
  expect(start(true)).toEqual({ status: 0, said: '' });
  expect(packages()).toContain('new');

  have(FOR_ANOTHER_NODE, '2.0.0');
  // Here the versions match, but loading throws, so there is nothing to fall back on.
  expect(start(false).status).toBe(1);
  expect(start(true).status).toBe(0);
  expect(packages()).toContain('new');
  expect(readdirSync(folder).toSorted()).toEqual(['bin', 'node_modules', 'package-lock.json', 'package.json', 'scripts']);
});
