/*
 * Starts the real scripts as child processes on temporary folders, and judges them by what they
 * print and by the posts that an app then serves. newMachine gives run for a script of any kind
 * and start for an app that is ready for requests. The backup and restore test depends on its
 * order, since later steps use the records, copies and leftovers of earlier ones.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, existsSync, linkSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { Agent, request } from 'node:https';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { json } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import type { Answer } from '../backend/test-backend.ts';
import { asDataUrl, film } from '../backend/media/test-video.ts';

const agent = new Agent({ rejectUnauthorized: false });
const VIDEO = asDataUrl(film([[640, 480]], Buffer.alloc(30_000, 'road')));

/** A machine with built pages and a folder for what the app keeps. */
function newMachine(ownFolder?: string) {
  const folder = mkdtempSync(join(tmpdir(), 'serve-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, 'pages/korvel-tambo-shell'), { recursive: true });
  const dataDir = ownFolder ?? join(folder, 'data');
  // Port 0 lets the system choose a free one, which is why start reads the address from what the
  // app prints.
  const env = { ...process.env, GW_DATA_DIR: dataDir, GW_PUBLIC_DIR: join(folder, 'pages'), GW_HOST: '127.0.0.1', GW_PORT: '0' };

  /** Runs a script until it says something, or ends. */
  async function run(until: RegExp | null, script: string, ...args: string[]) {
    const child = spawn(process.execPath, [script, ...args], { env });
    // Finish hooks run last registered first, so the child is killed before its folder is removed.
    onTestFinished(() => void child.kill('SIGKILL'));
    let said = '';
    // The close event comes once both output streams have ended, so this text is whole, while the
    // said returned below stops at the moment of the match.
    const ended = once(child, 'close').then(() => said);
    await new Promise<unknown>((resolve) => {
      for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => {
          said += text;
          if (until?.test(said)) resolve(0);
        });
      void ended.then(resolve);
    });
    return { said, end: (signal: NodeJS.Signals) => child.kill(signal) && ended };
  }

  async function start() {
    const app = await run(/ready\. Open \S+/, 'scripts/start.mjs');
    const address = /ready\. Open (\S+)\/kt/.exec(app.said)?.[1];
    const ask = async (path: string, body?: object): Promise<Answer> => {
      const headers = { 'Content-Type': 'application/json', 'X-Device-Id': 'ktd-of-some-driver' };
      const sent = request(`${address}/api/korvel-tambo/${path}`, { agent, headers, method: body ? 'POST' : 'GET' }).end(body && JSON.stringify(body));
      return json((await once(sent, 'response'))[0]);
    };
    return {
      ...app,
      async post(day: string, times: number) {
        for (let i = 0; i < times; i++) expect(await ask('ride-posts', { caption: `${day} ${i}`, mediaVideo: VIDEO })).toMatchObject({ ok: true });
      },
      /** On which days the posts were made that are there. */
      async days() {
        const { posts } = await ask('ride-posts-feed');
        // From "yesterday 12" this takes "yesterday"; captions without a number at the end give
        // undefined and are dropped.
        return posts.map(({ caption }: Answer) => /^\w+(?= \d+$)/.exec(caption)?.[0]).filter(Boolean);
      },
    };
  }
  return { run, start, records: join(dataDir, 'backend.sqlite'), copy: join(folder, 'yesterday') };
}

test("a copy that is made while drivers write brings yesterday's records back, whole", async () => {
  const { run, start, records, copy } = newMachine();
  const app = await start();
  await app.post('yesterday', 40);
  // Not awaited, so the backup below runs amid these 40 posts.
  const writing = app.post('midnight', 40);
  expect((await run(null, 'scripts/start-copy.mjs', 'backup', copy)).said).toContain(copy);
  await writing;
  // Copied onto themselves, the records would be gone for the app that writes on.
  symlinkSync(dirname(records), `${copy}-link`);
  expect((await run(null, 'scripts/start-copy.mjs', 'backup', `${copy}-link`)).said).toContain('where the app keeps its records');
  mkdirSync(`${copy}-files`);
  // A hard link: the folders differ, but device and inode of the file are the same, which is what
  // isSame compares.
  linkSync(records, join(`${copy}-files`, 'backend.sqlite'));
  expect((await run(null, 'scripts/start-copy.mjs', 'backup', `${copy}-files`)).said).toContain('Name another folder');
  // This other machine has no records to copy either, yet the refusal has to be about the app that
  // holds the target.
  expect((await newMachine().run(null, 'scripts/start-copy.mjs', 'backup', dirname(records))).said).toContain('Another app keeps');
  const restore = async () => (await run(null, 'scripts/start-copy.mjs', 'restore', copy)).said;
  expect(await restore()).toContain('Stop the app first');

  // Put back by hand after a crash, it would be damaged by what that has left.
  await app.end('SIGKILL');
  copyFileSync(join(copy, 'backend.sqlite'), records);
  expect((await run(null, 'scripts/start.mjs')).said).toMatch(/can't be used.*\n.*npm run restore/);
  expect(await restore()).toContain('Start the app');
  const second = await start();
  const restored = await second.days();
  // How many midnight posts got into the copy depends on timing, so only yesterday's are counted.
  expect(restored.filter((day: string) => day === 'yesterday')).toHaveLength(40);
  await second.post('today', 40);
  await second.end('SIGTERM');
  // After SIGTERM the file can be put back by hand, unlike after the SIGKILL above, and the posts
  // of today are gone with it.
  copyFileSync(join(copy, 'backend.sqlite'), records);
  const third = await start();
  expect(await third.days()).toEqual(restored);
  await third.end('SIGINT');
  expect(existsSync(`${records}-wal`)).toBe(false);
});

test("a folder that can't be made is named at once", async () => {
  // /proc exists but takes no new folders, so makeFolder climbs up to it and fails at its first
  // mkdirSync.
  const nowhere = '/proc/nowhere/at/all';
  expect((await newMachine(nowhere).run(null, 'scripts/start.mjs')).said).toContain(`may not write ${nowhere}`);
  const { run, records } = newMachine();
  mkdirSync(dirname(records));
  // Without a name that ends in .sqlite, copyRecords would throw for want of records before it
  // tried to make the target folder.
  writeFileSync(records, '');
  expect((await run(null, 'scripts/start-copy.mjs', 'backup', nowhere)).said).toContain('/proc/nowhere');
});

test('one app at a time uses a folder, and a second one says how to run beside it', async () => {
  const { run, start } = newMachine();
  const app = await start();
  // Should the second app start after all, "ready" ends the wait, and the match fails instead of
  // hanging.
  expect((await run(/ready/, 'scripts/start.mjs')).said).toMatch(/is running.*\n.*GW_DATA_DIR=.*GW_PORT=/);
  await app.end('SIGKILL');
  // The in-use file is still there after a kill, but the lock on it went with the process.
  expect((await start()).said).toContain('ready');
});
