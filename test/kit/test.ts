/**
 * Tests that drive the app as a phone does. Each gets an unused phone, with a backend and a gateway of its own. This is
 * a whole one; as `test/browser/turn.test.ts` it runs with `npx vitest run --project browser turn`:
 *
 *     import { expect } from 'vitest';
 *     import { driveAlong, test } from '../kit/test.ts';
 *
 *     const home = { lat: 42.3601, lng: -71.0589 };
 *     const work = { name: 'Work', lat: 42.3488, lng: -71.0852 };
 *
 *     test('the driver is told of the turn', async ({ app }) => {
 *       const [route] = await app.routes(home, work);
 *       await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
 *       await app.open('/kt');
 *       const { heard, read } = await app.drive(driveAlong(route!), { watch: { banner: '#ktManeuverText' } });
 *       expect(heard.map(({ text }) => text)).toContain('Turn left onto Canal Road.');
 *       expect(read.banner[0]).toMatchObject({ at: 0, text: 'Head straight on Willow Court' });
 *     });
 *
 * Who only stands somewhere: `app.phone.moveTo(home)`. What the phone can do besides is in `phone/index.ts`, taps and
 * texts are Playwright's (`app.page`), and `app.backend.faults` lets the backend fail and knows what it was asked.
 *
 * Time is simulated: it passes with `drive`, `pass` and `until`, and by itself while a test waits for the page in other
 * ways. A reply takes none of it, unless `phone.delayReplies` says so. Maps are drawn only for `screenshot`.
 */
import type { Browser } from 'playwright-core';
import { inject, test as base } from 'vitest';
import { type App, openApp } from './app.ts';
import { closeInTime, launchBrowser } from './browser.ts';
import type { Built } from './build.ts';
import { type Handset, isEmptied, newHandset } from './handset.ts';
import { type Servers, startServers } from './servers.ts';

export type { App } from './app.ts';
export * from './track.ts';

interface Given {
  browser: Browser;
  built: Built;
  servers: Servers;
  handsets: Handset[];
}

/** An unused phone, given back when the test is over. */
async function handedOut({ browser, built, servers, handsets }: Given, { onCleanup }: { onCleanup: (end: () => Promise<void>) => void }): Promise<App> {
  const handset = handsets.pop() ?? (await newHandset(browser, built));
  const app = await openApp(browser, built, servers, handset);
  onCleanup(async () => {
    if (await isEmptied(handset, servers.origin)) handsets.push(handset);
    else await app.close();
    app.faults.check();
  });
  return app;
}

/** The same for all tests of a process, so that its browser knows the site's files again. */
const PORT = 20_000 + (process.pid % 10_000);

export const test = base
  .extend('built', { scope: 'worker' }, () => inject('built'))
  .extend('browser', { scope: 'worker' }, async ({ built }, { onCleanup }) => {
    const browser = await launchBrowser(built);
    onCleanup(() => closeInTime(browser));
    return browser;
  })
  .extend('servers', async ({ built }, { onCleanup }) => {
    const servers = await startServers(built, PORT);
    onCleanup(() => servers.close());
    return servers;
  })
  // eslint-disable-next-line no-empty-pattern -- Vitest reads what a fixture needs from this pattern.
  .extend('handsets', { scope: 'worker' }, async ({}): Promise<Handset[]> => [])
  .extend('app', handedOut)
  // For a second driver, or the first one's next phone.
  .extend('otherPhone', handedOut);
