/*
 * Loads two older scripts one at a time on a page that has none of the app's own code, and calls
 * their global objects directly. The first test checks the records and navigation bar of the core,
 * the second the spoken guidance along a real route.
 */
import { expect } from 'vitest';
import { driveAlong, test } from '../../kit/test.ts';

/** On a page of its own, as on those elsewhere that load these scripts. */
const EMPTY_PAGE = '/manifest.webmanifest';

test('the earlier core keeps its records, one level at a time, and its bar leads to the pages', async ({ app }) => {
  await app.open(EMPTY_PAGE);
  await app.page.addScriptTag({ url: '/korvel-tambo-shell/korvel-tambo-core.js' });
  const read = await app.page.evaluate(() => {
    const { KT } = window as unknown as { KT: Record<string, Record<string, (...given: unknown[]) => unknown>> & { renderNav(page: string): void } };
    KT['profile']!['addMiles']!(25);
    // One more than is kept: after 21 places the history holds 20.
    for (let i = 0; i < 21; i += 1) KT['search']!['add']!({ name: `place ${i}` });
    KT.renderNav('search');
    const link = document.querySelector<HTMLAnchorElement>('#kt-shared-nav .active');
    return [KT['profile']!['get']!(), (KT['search']!['getHistory']!() as unknown[]).length, link?.pathname];
  });
  // The experience has reached its maximum of 150 and the level is still 2, so one call to
  // `addMiles` doesn't climb two levels.
  expect(read).toEqual([expect.objectContaining({ level: 2, xp: 150, xpMax: 150, miles: 25 }), 20, '/korvel-tambo-shell/search-v2']);
});

test('the earlier navigation module measures the way to the turn, and says it early and once', async ({ app }) => {
  const home = { lat: 42.3601, lng: -71.0589 };
  const [option] = await app.routes(home, { lat: 42.3488, lng: -71.0852 });
  await app.open(EMPTY_PAGE);
  await app.page.addScriptTag({ url: '/js/KorvelTamboNavigationBrain.js' });
  await app.page.evaluate((leg) => {
    // Has just enough of a map for the module to start; without a source there is nothing to draw
    // on.
    const map = { getSource: () => undefined, jumpTo() {}, easeTo() {} };
    const { KorvelTamboNavigationBrain: brain } = window as unknown as { KorvelTamboNavigationBrain: Record<string, (given: unknown) => void> };
    brain['init']!(map);
    brain['startNavigation']!({ routes: [{ legs: [leg] }] });
  }, { distance: option!.distanceMeters, duration: option!.durationSeconds, steps: option!.steps!.map((step) => ({ ...step, maneuver: { ...step.maneuver, instruction: `${step.maneuver!.type} ${step.name}` } })) });
  await app.drive(driveAlong(option!));
  const said = app.heard.map(({ text }) => text);
  expect(said[0]).toBe('Navigation started. Proceed to route.');
  // The greeting takes the place of one step: with five steps, one greeting and four
  // announcements. A turn said twice would make it more.
  expect(said.length).toBe(option!.steps!.length);
  expect(said.at(-1)).toMatch(/^In 1\d0 m, arrive|^In 200 m, arrive/);
});
