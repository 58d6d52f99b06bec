/**
 * Tests that drive the app as a phone does. Each gets an unused phone, with a backend and a gateway of its own:
 *
 *     import { expect } from 'vitest';
 *     import { driveAlong, test } from '../kit/test.ts';
 *
 *     test('the driver hears the turn once', async ({ app }) => {
 *       await app.store('kt_route_state', { selectedRoute, destination });
 *       await app.open('/kt');
 *       const drive = await app.drive(driveAlong(line), { watch: { banner: '#ktManeuverText' } });
 *       expect(drive.heard.map(({ text }) => text)).toEqual(['Turn left onto Elm Street.', …]);
 *       expect(drive.read.banner[0]).toMatchObject({ text: 'Elm Street' });
 *     });
 *
 * Time is simulated and moves only with `drive`, `pass` and `until`, or when a test waits for the page by itself.
 */
import { inject, test as base } from 'vitest';
import { openApp } from './app.ts';
import { launchBrowser } from './browser.ts';
import { startServers } from './servers.ts';

export * from './track.ts';

export const test = base
  .extend('browser', { scope: 'worker' }, async ({}, { onCleanup }) => {
    const browser = await launchBrowser();
    onCleanup(() => browser.close());
    return browser;
  })
  .extend('servers', async ({}, { onCleanup }) => {
    const servers = await startServers(inject('built'));
    onCleanup(() => servers.close());
    return servers;
  })
  .extend('app', async ({ browser, servers }, { onCleanup }) => {
    const app = await openApp(browser, inject('built'), servers);
    onCleanup(async () => {
      await app.close();
      app.faults.check();
    });
    return app;
  });
