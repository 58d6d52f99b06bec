// Runs on a machine that has only Node and npm, so it uses nothing but what they bring.
import { spawn, spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const projectDir = fileURLToPath(new URL('..', import.meta.url));

/** Runs a command in the project with its output shown; ends the whole run when it fails. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, {
    cwd: projectDir,
    stdio: 'inherit',
    env: { ...process.env, ...env },
    shell: process.platform === 'win32',
  });
  if (error) console.error(error.message);
  if (status !== 0) process.exit(status ?? 1);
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

/** Installs the packages when they are missing or older than the lock file. */
export function installPackages() {
  const changedAt = (file) => statSync(join(projectDir, file), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  if (changedAt('node_modules/.package-lock.json') >= changedAt('package-lock.json')) return;
  const done = showProgress('Installing packages, which takes some minutes the first time');
  // Tests need the development packages, which npm leaves out where NODE_ENV is "production".
  run('npm', ['ci', '--include=dev']);
  done();
}

const WINDOWLESS = 'chromium-headless-shell';

/** The Chromium that the browser tests drive: the one named by CHROMIUM, else one on the path. */
export function findChromium({ hasWindow = false } = {}) {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? '').split(delimiter);
  // The shell without a window comes first, since it starts fewer processes for a page.
  const names = [...(hasWindow ? [] : [WINDOWLESS]), 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
  const files = names.flatMap((name) => folders.map((folder) => join(folder, name)));
  files.push('/Applications/Google Chrome.app/Contents/MacOS/Google Chrome');
  return files.find((file) => {
    try {
      accessSync(file, constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/** Installs Chromium from Debian's packages where that is possible, and says what to do elsewhere. */
export function installChromium({ hasWindow = false } = {}) {
  const found = findChromium({ hasWindow });
  const isDebian = existsSync('/etc/os-release') && /^ID(_LIKE)?=.*debian/m.test(readFileSync('/etc/os-release', 'utf8'));
  const canInstall = isDebian && process.getuid?.() === 0;
  const isBest = hasWindow || process.env.CHROMIUM || found?.endsWith(WINDOWLESS);
  if (found && (isBest || !canInstall)) return found;
  if (canInstall) {
    console.log('Installing Chromium …');
    const quiet = { DEBIAN_FRONTEND: 'noninteractive' };
    run('apt-get', ['-qq', 'update'], quiet);
    run('apt-get', ['-qq', 'install', '-y', hasWindow ? 'chromium' : WINDOWLESS, 'fonts-dejavu-core', 'fonts-noto-color-emoji'], quiet);
    return findChromium({ hasWindow });
  }
  console.error('This needs Chromium. Install it, or name one in CHROMIUM, such as CHROMIUM=/path/to/chromium npm test');
  process.exit(1);
}

/** Whether a window can be shown here. */
export const hasDisplay =
  Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY) || ['darwin', 'win32'].includes(process.platform);
