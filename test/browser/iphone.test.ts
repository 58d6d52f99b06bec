import { cp, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, inject, onTestFinished, test } from 'vitest';
import { hasWebKit } from '../../scripts/prepare.mjs';
import { startWebKit } from '../kit/iphone/webkit.ts';
import { startServers } from '../kit/servers.ts';

const PICKER = '/korvel-tambo-shell/route-picker';
const THERE = { name: 'Harbor Diner', address: '12 Elm Street', lat: 42.378, lng: -71.04, type: 'restaurant' };
/** So long after a tap, what a page adds to the phone's history isn't the driver's doing any more. */
const TAP_COUNTS_MS = 10_000;

/** The built pages, each with what makes an iPhone of the browser. */
async function pagesForIPhone(): Promise<string> {
  const { folder, publicDir } = inject('built');
  const pages = join(folder, 'iphone');
  await cp(publicDir, pages, { recursive: true });
  const likeness = await readFile(new URL('../kit/iphone/likeness.js', import.meta.url), 'utf8');
  for (const name of ['map-v10', 'route-picker']) {
    const file = join(pages, `korvel-tambo-shell/${name}.html`);
    await writeFile(file, (await readFile(file, 'utf8')).replace('<head>', () => `<head><script>${likeness}</script>`));
  }
  return pages;
}

// Where WebKit can't be installed, `npm test` says so.
test.skipIf(!hasWebKit())('on an iPhone a drive is heard from its first line on, and Back leaves neither it nor the app', async () => {
  const publicDir = await pagesForIPhone();
  const servers = await startServers({ ...inject('built'), publicDir });
  onTestFinished(() => servers.close());
  const phone = await startWebKit();
  onTestFinished(() => phone.close());
  const soon = { timeout: 40_000, interval: 200 };

  // Whole pages take a busy machine long: one that is only there to keep a record is none of the app's.
  await phone.open(`${servers.origin}/version`);
  await phone.run(`localStorage.setItem('kt_route_picker_state_v1', '${JSON.stringify({ destination: THERE })}')`);
  // A file that was lost on the way comes with the next try.
  const scripts = join(publicDir, 'js/built');
  const file = join(scripts, (await readdir(scripts)).find((name) => name.startsWith('storage-'))!);
  await rename(file, `${file}.lost`);
  await phone.open(servers.origin + PICKER);
  await rename(`${file}.lost`, file);
  await expect.poll(() => phone.run(`return document.querySelectorAll('.kt-route-card').length`), soon).toBeGreaterThan(0);
  await phone.run(`(function look() {
    window.framesWithoutStyle ??= 0;
    const map = document.querySelector('#ktMap');
    if (map && getComputedStyle(map).position === 'static') framesWithoutStyle++;
    requestAnimationFrame(look);
  })()`);
  await phone.tap('#kt-start-route-btn');
  const startedAt = Date.now();
  const said = () => phone.run<{ heard: string[]; lost: string[] }>('return saidByIPhone');
  await expect.poll(async () => Object.values(await said()).flat(), soon).not.toEqual([]);
  expect(await said()).toMatchObject({ heard: { 0: expect.stringMatching(/^Route started\. /) }, lost: [] });
  expect(await phone.run('return framesWithoutStyle')).toBe(0);

  await pause(TAP_COUNTS_MS - (Date.now() - startedAt));
  for (const which of ['first', 'second', 'third']) {
    await phone.back();
    await pause(1000);
    const isGuided = await phone.run(`return document.querySelector('#ktManeuverText')?.checkVisibility()`);
    expect([which, (await phone.address()).pathname, isGuided]).toEqual([which, '/kt', true]);
  }
  expect((await said()).lost).toEqual([]);
});
