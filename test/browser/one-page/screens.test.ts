/*
 * Drives the /kt2 page as a finger would and checks which screen or panel is in front after a tap,
 * a swipe or the phone's Back. The tests read the state from the DOM and from the browser history,
 * so an entry left behind shows up as well as a wrong screen. Pauses through `app.pass` separate
 * an action from its check, as a screen needs a moment to settle. The last test follows pairs of
 * quick taps through the map's zoom and a stored setting.
 */
import { expect } from 'vitest';
import { type App, test } from '../../kit/test.ts';

/**
 * Joins the names of all active screens, so two at once give something like "map,search" and fail
 * a comparison with a single name.
 */
const front = ({ page }: App) =>
  page.evaluate(() => [...document.querySelectorAll<HTMLElement>('.kt-screen.active')].map(({ dataset }) => dataset['screen']).join());
const back = async (app: App) => {
  await app.page.evaluate(() => history.back());
  await app.pass(0.5);
};

test('screens slide over a map that stays, and close by ‹, by a swipe and by the phone’s Back', async ({ app }) => {
  await app.phone.moveTo({ lat: 42.3601, lng: -71.0589 });
  await app.open('/kt2');
  const entries = await app.page.evaluate(() => history.length);
  // Keeps the map object on the window: a reload would lose it and a rebuilt map would be another
  // object, which the identity check at the end would notice.
  await app.page.evaluate(() => Object.assign(window, { first: window.KT_V2_MAP }));

  for (const [name, opened] of Object.entries({ Search: 'search', Drive: 'opendrive', Profile: 'profile', Settings: 'settings' })) {
    await app.page.tap(`#kt-bottom-nav >> text=${name}`);
    await app.pass(0.5);
    expect(await front(app)).toBe(opened);
    expect(await app.page.textContent('.kt-nav-item.active')).toContain(name);
    await back(app);
    expect(await front(app)).toBe('map');
  }

  // Help opens over Settings, two entries deep. Going back doesn't shorten `history.length`, so
  // the deepest point stays visible at the end as `entries + 2`, while a `null` state shows that
  // the page stands on its first entry again.
  await app.page.tap('#kt-bottom-nav >> text=Settings');
  await app.page.tap('text=Help');
  await app.pass(0.5);
  expect(await front(app)).toBe('help');
  await app.page.tap('.kt-screen.active .kt-page-back-btn');
  await app.pass(0.5);
  expect(await front(app)).toBe('settings');
  await app.drag({ x: 60, y: 700 }, { x: 300, y: 700 });
  await app.pass(0.5);
  expect(await front(app)).toBe('map');

  // Nothing is left over that Back would have to go through before it leaves.
  expect(await app.page.evaluate(() => [history.state, history.length])).toEqual([null, entries + 2]);
  expect(await app.page.evaluate(() => (window as { first?: unknown }).first === window.KT_V2_MAP)).toBe(true);
});

test('Back closes the panel in front and leaves the screen beneath', async ({ app }) => {
  const { page } = app;
  await app.phone.moveTo({ lat: 42.3601, lng: -71.0589 });
  await app.open('/kt2');
  const panels = () => page.locator('[data-back]:visible').count();

  for (const [screen, rows] of Object.entries({ profile: ['Add', 'Music', 'Messaging Center', 'Sync Center'], settings: ['Privacy & Data', 'Messaging password'] })) {
    await page.tap(`#kt-bottom-nav [data-nav="${screen}"]`);
    await app.pass(0.5);
    for (const row of rows) {
      // The exact match keeps a short label like "Add" from also finding longer texts that contain
      // it.
      await page.locator(`[data-screen="${screen}"]`).getByText(row, { exact: true }).tap();
      await app.pass(0.5);
      // The row goes into the comparison so that a failure names the one that broke.
      expect([row, (await panels()) > 0]).toEqual([row, true]);
      await back(app);
      expect([row, await panels(), await front(app)]).toEqual([row, 0, screen]);
    }
  }

  // Over the map Back would otherwise leave the page.
  await page.tap('#kt-bottom-nav [data-nav="map"]');
  await app.pass(0.5);
  for (const action of ['report-hazard', 'action-sos']) {
    await page.tap(`[data-action="${action}"]`);
    await app.pass(0.5);
    await back(app);
    expect([action, await panels(), new URL(page.url()).pathname]).toEqual([action, 0, '/kt2']);
  }
  expect(await page.evaluate(() => history.state)).toBe(null);
});

test('a quick second tap is for what the first one hit, never for what comes to lie there', async ({ app }) => {
  const { page } = app;
  await app.phone.moveTo({ lat: 42.3601, lng: -71.0589 });
  await app.open('/kt2');
  const zoom = () => page.evaluate(() => window.KT_V2_MAP!.getZoom());
  const before = 17;
  // The map loads in real time, and follows only positions that come after that.
  const follow = async () => {
    // Sends the same position again at each poll, since one that came before the map was ready has
    // no effect.
    await app.phone.moveTo({ lat: 42.3601, lng: -71.0589 });
    return zoom();
  };
  await expect.poll(follow, { timeout: 60_000, interval: 1000 }).toBe(before);
  // The sheet's ✕ comes to lie under the finger, then the map.
  await app.tapTwice('[data-action="report-hazard"]');
  expect(await page.isVisible('.kt-hz-close')).toBe(true);
  await page.getByText('Police').tap();
  await app.tapTwice('#kt-hz-confirm');
  await app.pass(2);
  expect(await zoom()).toBe(before);
  // The control: a double tap on the map itself does zoom, so the unchanged zoom above isn't due
  // to a gesture that never works.
  await app.tapTwice('#kt-map-container');
  await app.pass(2);
  expect(await zoom()).toBeGreaterThan(before);

  await page.tap('#kt-bottom-nav [data-nav="settings"]');
  await app.pass(0.5);
  const box = page.locator('[data-setting="avoid_ferries"]');
  const wasOn = await box.isChecked();
  // Both taps count for the box, so it flips twice and ends as it was, on the screen and in
  // storage.
  await app.tapTwice('[data-setting="avoid_ferries"]');
  expect(await box.isChecked()).toBe(wasOn);
  expect(await app.stored('kt_settings')).toMatchObject({ avoid_ferries: wasOn });
});
