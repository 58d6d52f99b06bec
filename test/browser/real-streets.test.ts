/*
 * Plays one whole trip, from searching a place by name to arriving there, against a small town
 * that stands in for the public map services. The town starts first and its services are handed to
 * the app's servers, which replace those of the base kit. The test then walks through search,
 * route choice and drive, and judges the result by what was spoken, which limits were shown and
 * how often the services were asked.
 */
import { expect } from 'vitest';
import type { RouteRecord } from '../../lib/route/route-record.ts';
import { startServers } from '../kit/servers.ts';
import { smallTown, startSmallTown } from '../kit/small-town.ts';
import { driveAlong, test as base } from '../kit/test.ts';

const { home } = smallTown;

/** The app on the streets of a small town, as the public services tell of them. */
const test = base
  // eslint-disable-next-line no-empty-pattern -- Vitest reads what a fixture needs from this pattern.
  .extend('town', async ({}, { onCleanup }) => {
    const town = await startSmallTown();
    onCleanup(() => town.close());
    return town;
  })
  .extend('servers', async ({ built, town }, { onCleanup }) => {
    // Asking for the town here makes Vitest start it before the servers and close it after them.
    const servers = await startServers(built, 0, { publicServices: town.services });
    onCleanup(() => servers.close());
    return servers;
  });

test('a drive on real streets: found by name, with their limits and crossings, to the door, though the services are gone on the way', async ({ app, town }) => {
  await app.open('/korvel-tambo-shell/settings');
  await app.until(async () => (await app.page.textContent('[data-map-credit]')) === 'Map data © OpenStreetMap contributors');
  await app.open('/kt');
  await app.phone.moveTo(home);
  await app.until(async () => (await app.page.textContent('.kt-map-credit')) === '© OpenStreetMap contributors');
  await app.page.tap('#ktSearchBtn');
  await app.arrive('/korvel-tambo-shell/search-v2');
  await app.phone.moveTo(home);
  await app.page.fill('#ktSearchInput', 'town hall');
  await app.until(() => app.page.isVisible('#ktResultsBody .kt-list-item'));
  expect(await app.page.innerText('#ktResultsBody .kt-list-item')).toMatch(/Town Hall\s+11 Upper Street, Smalltown/);
  await app.page.tap('#ktResultsBody .kt-list-item');
  await app.arrive('/korvel-tambo-shell/route-picker');
  await app.phone.moveTo(home);
  await app.until(() => app.page.isVisible('.kt-route-card'));
  await app.page.tap('#kt-start-route-btn');
  await app.arrive('/kt');
  await app.phone.moveTo(home);
  await app.until(() => app.page.evaluate(() => window.KTNav!.active));

  const { selectedRoute } = (await app.stored<RouteRecord>('kt_route_state'))!;
  const { heard, read } = await app.drive(driveAlong(selectedRoute!.geometry!.coordinates!), {
    watch: { limit: '#ktLimitVal' },
    each: ({ at }) => {
      // From here on the services answer with errors, so the rest of the guidance must come from
      // what was loaded earlier.
      if (at === 20) town.faults['all'] = 503;
    },
  });
  const texts = heard.map(({ text }) => text);
  expect(texts).toContainEqual(expect.stringMatching(/turn right onto Station Road/i));
  expect(texts.filter((text) => /railroad crossing/i.test(text))).toHaveLength(1);
  expect(texts.at(-1)).toMatch(/^You have arrived/);
  // Dashes stand where no limit is known. Without them, the limits must follow in the order of the
  // streets driven.
  expect(read.limit.map(({ text }) => text).filter((text) => text !== '--')).toEqual(['19', '31', '20']);
  // A bound for the whole trip, search included: asking at each reading would soon exceed it.
  expect(town.asked.length).toBeLessThan(15);
});
