// Runs on a machine that has only Node and npm, so it uses nothing but what they bring.
import { spawn, spawnSync } from 'node:child_process';
import { accessSync, constants, copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const projectDir = fileURLToPath(new URL('..', import.meta.url));

/** Runs a command with its output shown, but for its complaints where these are asked for, and answers its status. */
function runIn(cwd, command, args, env = {}, complaints = undefined) {
  const { status, error, stderr } = spawnSync(command, args, {
    cwd,
    stdio: ['inherit', 'inherit', complaints ? 'pipe' : 'inherit'],
    maxBuffer: Infinity,
    env: { ...process.env, ...env },
    shell: process.platform === 'win32',
  });
  if (error) console.error(error.message);
  complaints?.push(String(stderr));
  return status ?? 1;
}

/** Runs a command in the project; ends the whole run when it fails. */
export function run(command, args, env = {}) {
  const status = runIn(projectDir, command, args, env);
  if (status !== 0) process.exit(status);
}

/** Dots on the screen while something takes its time, even when it keeps this process busy. Answers what ends them. */
export function showProgress(what) {
  process.stdout.write(`${what} …`);
  const dots = spawn(process.execPath, ['-e', "setInterval(() => process.stdout.write('.'), 2000); process.on('disconnect', process.exit)"], {
    stdio: ['ignore', 'inherit', 'ignore', 'ipc'],
  });
  return () => {
    dots.kill();
    process.stdout.write('\n');
  };
}

/** Nobody drives while npm waits for a registry that it can't reach, or that is silent: a quarter of an hour by itself. */
const SOON = ['--fetch-retry-mintimeout=1000', '--fetch-retry-maxtimeout=5000', '--fetch-timeout=15000'];

function isAllowed(path, how) {
  try {
    accessSync(path, how);
    return true;
  } catch {
    return false;
  }
}

/**
 * Whether the packages that are there run with this Node: some are compiled, and another version needs them anew. Another
 * process tries them, since one that has failed to load them can't do so later.
 */
function areUsable() {
  const trial = "new (require('better-sqlite3'))(':memory:')";
  return spawnSync(process.execPath, ['-e', trial], { cwd: projectDir, stdio: 'ignore' }).status === 0;
}

/** Whether the packages are those of the lock file. Some are for other machines only. */
function areCurrent() {
  const [wanted, installed] = ['package-lock.json', 'node_modules/.package-lock.json'].map((file) => {
    const path = join(projectDir, file);
    return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).packages : {};
  });
  return Object.entries(wanted).every(([path, { version, integrity, optional, devOptional }]) => {
    const own = installed[path];
    return path === '' || (own ? own.version === version && own.integrity === integrity : optional || devOptional);
  });
}

/**
 * Installs the packages when they are missing, others than in the lock file or made for another Node. They take the place of
 * the earlier ones once they are whole. Tells whether all is as it should be; when there is nothing to go on with, it ends the run.
 */
export function installPackages() {
  const isUsable = areUsable();
  if (isUsable && areCurrent()) return true;
  const fault = installBeside();
  if (!fault) return true;
  console.error(`The packages can't be installed: ${fault}.`);
  if (!isUsable) process.exit(1);
  console.error('Those of the version before stay, and the app runs with them.');
  return false;
}

/** One package is compiled where its ready-made file can't be fetched, as behind a company's firewall. */
const COMPILER = ['python3', 'make', 'g++'];
const NO_COMPILER = "one of them can't be fetched ready-made, and nothing here can compile it. Install Python 3, make and a C++ compiler";
const hasCompiler = () => [['python3', 'python'], ['make'], ['c++', 'g++', 'clang++']].every((names) => names.flatMap(onPath).some(isRunnable));

/** Answers what went wrong. */
function runNpm(folder, env) {
  // What it takes to compile for this Node often lies beside it, and needn't be fetched either.
  const prefix = join(dirname(process.execPath), '..');
  const parts = existsSync(join(prefix, 'include/node/node.h')) ? { npm_config_nodedir: process.env.npm_config_nodedir ?? prefix } : {};
  const complaints = [];
  const status = runIn(folder, 'npm', ['ci', '--include=dev', ...SOON], { ...parts, ...env }, complaints);
  const text = complaints.join('');
  // A hundred lines of the compiler's log say no more.
  if (status !== 0 && text.includes('gyp ERR!') && !hasCompiler()) return NO_COMPILER;
  process.stderr.write(`${text && '\n'}${text}`);
  return status === 0 ? null : 'npm tells why';
}

/** Answers what went wrong. */
function installBeside() {
  const [next, old] = ['.packages.next', '.packages.old'].map((name) => join(projectDir, name));
  const current = join(projectDir, 'node_modules');
  const clear = () => [next, old].forEach((folder) => rmSync(folder, { recursive: true, force: true }));
  try {
    clear();
    mkdirSync(next);
    for (const file of ['package.json', 'package-lock.json', '.npmrc']) {
      if (existsSync(join(projectDir, file))) copyFileSync(join(projectDir, file), join(next, file));
    }
    const done = showProgress('Installing packages, which takes some minutes the first time');
    // Tests need the development packages, which npm leaves out where NODE_ENV is "production".
    // Users that only run services often have no home, and npm needs one. Under npm, the one that runs already has named its
    // folders.
    const home = isAllowed(homedir(), constants.W_OK) ? {} : { HOME: next, npm_config_cache: join(next, 'cache') };
    const install = () => runNpm(next, home);
    let fault = install();
    if (fault === NO_COMPILER && canInstall() && installFromDebian(COMPILER) === 0) fault = install();
    done();
    if (fault) return fault;
    if (existsSync(current)) renameSync(current, old);
    renameSync(join(next, 'node_modules'), current);
    return null;
  } catch (error) {
    return ['EACCES', 'EPERM', 'EROFS'].includes(error.code) ? `this user may not write in ${projectDir}` : error.message;
  } finally {
    clear();
  }
}

const isRunnable = (file) => isAllowed(file, constants.X_OK);
const onPath = (name) => (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, name));

const isDebian = () => existsSync('/etc/os-release') && /^ID(_LIKE)?=.*debian/m.test(readFileSync('/etc/os-release', 'utf8'));
const canInstall = () => isDebian() && process.getuid?.() === 0;

/** Answers the status of what went wrong, or 0. */
function installFromDebian(packages) {
  const quiet = { DEBIAN_FRONTEND: 'noninteractive' };
  return runIn(projectDir, 'apt-get', ['-qq', 'update'], quiet) || runIn(projectDir, 'apt-get', ['-qq', 'install', '-y', ...packages], quiet);
}

const WINDOWLESS = 'chromium-headless-shell';

/** The Chromium that the browser tests drive: the one named by CHROMIUM, else one on the path. */
export function findChromium({ hasWindow = false } = {}) {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  // The shell without a window comes first, since it starts fewer processes for a page.
  const names = [...(hasWindow ? [] : [WINDOWLESS]), 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
  return [...names.flatMap(onPath), '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'].find(isRunnable);
}

/** Installs Chromium from Debian's packages where that is possible, and says what to do elsewhere. */
export function installChromium({ hasWindow = false } = {}) {
  const found = findChromium({ hasWindow });
  const isBest = hasWindow || process.env.CHROMIUM || found?.endsWith(WINDOWLESS);
  if (found && (isBest || !canInstall())) return found;
  if (canInstall()) {
    console.log('Installing Chromium …');
    const status = installFromDebian([hasWindow ? 'chromium' : WINDOWLESS, 'fonts-dejavu-core', 'fonts-noto-color-emoji']);
    if (status) process.exit(status);
    return findChromium({ hasWindow });
  }
  console.error('This needs Chromium. Install it, or name one in CHROMIUM, such as CHROMIUM=/path/to/chromium npm test');
  process.exit(1);
}

/** WebKit, which is what iPhones have, and a screen for it. */
const WEBKIT = { WebKitWebDriver: 'webkit2gtk-driver', Xvfb: 'xvfb' };
export const hasWebKit = () => Object.keys(WEBKIT).every((program) => onPath(program).some(isRunnable));

/** Installs it from Debian's packages, too. Elsewhere the tests go without an iPhone, and this says so. */
export function installWebKit() {
  if (hasWebKit()) return;
  const packages = Object.values(WEBKIT);
  if (canInstall()) {
    console.log('Installing WebKit …');
    installFromDebian(['--no-install-recommends', ...packages]);
  }
  if (!hasWebKit()) console.log(`Nothing is played as on an iPhone: that takes Debian's packages ${packages.join(' and ')}.`);
}

/** Whether a window can be shown here. */
export const hasDisplay =
  Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY) || ['darwin', 'win32'].includes(process.platform);
