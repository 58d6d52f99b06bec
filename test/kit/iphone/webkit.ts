import { type ChildProcess, spawn, type SpawnOptions } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

const SCREEN = { width: 390, height: 844 };
/** On a busy machine, too. */
const ANSWERS_WITHIN_MS = 30_000;
const TRIES = 4;

/** How a page is driven from outside, by the standard's own words. */
export interface WebKit {
  open(address: string): Promise<unknown>;
  address(): Promise<URL>;
  /** The phone's own Back, which passes over what a page has added without a touch. */
  back(): Promise<unknown>;
  /** A tap that counts as the driver's. */
  tap(selector: string): Promise<unknown>;
  run<T>(script: string): Promise<T>;
  close(): Promise<void>;
}

/** In a group of its own, so that what it starts ends with it. */
function start(started: ChildProcess[], command: string, args: string[], options: SpawnOptions): ChildProcess {
  const program = spawn(command, args, { detached: true, ...options });
  started.push(program);
  process.once('exit', () => end(program));
  return program;
}

function end({ pid }: ChildProcess): void {
  try {
    process.kill(-pid!, 'SIGKILL');
  } catch {
    // It has ended already.
  }
}

async function freePort(): Promise<number> {
  const probe = createServer().listen(0, '127.0.0.1');
  await once(probe, 'listening');
  const { port } = probe.address() as { port: number };
  probe.close();
  await once(probe, 'close');
  return port;
}

export async function startWebKit(tries = TRIES): Promise<WebKit> {
  const folder = await mkdtemp(join(tmpdir(), 'webkit-'));
  const started: ChildProcess[] = [];
  const close = async () => {
    started.forEach(end);
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  };
  try {
    return { ...(await startIn(folder, started)), close };
  } catch (error) {
    await close();
    if (tries === 1) throw error;
    return startWebKit(tries - 1);
  }
}

async function startIn(folder: string, started: ChildProcess[]): Promise<Omit<WebKit, 'close'>> {
  const size = `${SCREEN.width}x${SCREEN.height}x24`;
  const screen = start(started, 'Xvfb', ['-displayfd', '3', '-screen', '0', size, '-nolisten', 'tcp'], { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
  const [display] = await once(screen.stdio[3]!, 'data', { signal: AbortSignal.timeout(ANSWERS_WITHIN_MS) });
  const port = await freePort();
  const env = {
    ...process.env,
    DISPLAY: `:${String(display).trim()}`,
    HOME: folder,
    XDG_RUNTIME_DIR: folder,
    TMPDIR: folder,
    // Services of a desktop, which would outlive it.
    DBUS_SESSION_BUS_ADDRESS: 'disabled:',
    NO_AT_BRIDGE: '1',
    // Containers have none, and only the app's own pages are opened.
    WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1',
  };
  const driver = start(started, 'WebKitWebDriver', [`--port=${port}`], { stdio: 'ignore', env });

  const ask = async <T>(method: string, path: string, body?: object): Promise<T> => {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: body && JSON.stringify(body), signal: AbortSignal.timeout(ANSWERS_WITHIN_MS) });
    const { value } = (await answer.json()) as { value: T & { error?: string; message?: string } };
    if (value?.error) throw new Error(`WebKit: ${value.message || value.error}`);
    return value;
  };
  for (const patienceEnds = Date.now() + ANSWERS_WITHIN_MS; !(await ask('GET', '/status').catch(() => null)); await pause(50)) {
    // Somebody else was given its port meanwhile.
    if (driver.exitCode !== null) throw new Error("WebKit's driver has ended");
    if (Date.now() > patienceEnds) throw new Error("WebKit's driver doesn't answer");
  }
  // Without the full screen its toolbar keeps the window wider than a phone.
  const options = { acceptInsecureCerts: true, 'webkitgtk:browserOptions': { args: ['--automation', '--full-screen'] } };
  const { sessionId } = await ask<{ sessionId: string }>('POST', '/session', { capabilities: { alwaysMatch: options } });
  const page = <T>(method: string, path: string, body?: object) => ask<T>(method, `/session/${sessionId}${path}`, body);
  await page('POST', '/window/rect', SCREEN);
  return {
    open: (url) => page('POST', '/url', { url }),
    address: async () => new URL(await page<string>('GET', '/url')),
    back: () => page('POST', '/back', {}),
    async tap(value) {
      const element = await page<Record<string, string>>('POST', '/element', { using: 'css selector', value });
      await page('POST', `/element/${Object.values(element)[0]}/click`, {});
    },
    run: (script) => page('POST', '/execute/sync', { script, args: [] }),
  };
}
