/*
 * Checks the choice of base map and how the map recovers when its files or tiles don't arrive.
 * Vendor requests are answered by routes inside the test, set before the page opens so that its
 * first requests already meet them. The helpers read the live map through window.KTState and give
 * an empty result while there is none, which lets app.until poll them from the very start of a
 * page.
 */
import { expect } from 'vitest';
import { type App, standAt, test } from '../kit/test.ts';

const KEY = 'kt_map_layer_v104b';
const GREY_TILE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mOsr6//DwAFhAKAZnzx9wAAAABJRU5ErkJggg==',
  'base64',
);

async function withVendorMaps({ page }: App): Promise<void> {
  await page.route('**/mapbox-token*', (route) => route.fulfill({ json: { hasToken: true, token: 'a b' } }));
  await page.route('**/styles/v1/mapbox/**', (route) => route.fulfill({ body: GREY_TILE, contentType: 'image/png' }));
}

const layersShown = ({ page }: App) =>
  page.evaluate(() => window.KTState!.map?.getStyle()?.layers.map(({ id }) => id) ?? []);
/**
 * Gives [] at once when no button is active, instead of waiting for one. It also works while the
 * menu is closed, since the text of hidden elements can still be read.
 */
const marked = ({ page }: App) => page.locator('#ktMapLayerMenuV104B button.active').allInnerTexts();

test('a driver picks another base map, and finds it again at the next start', async ({ app }) => {
  await withVendorMaps(app);
  await app.open('/kt');
  await app.phone.moveTo({ lat: 42.3601, lng: -71.0589 });
  await app.pass(3);

  const menu = app.page.locator('#ktMapLayerMenuV104B');
  await app.page.click('#ktLayersBtn');
  await app.screenshot('base-map-menu');
  for (const height of [844, 568]) {
    await app.page.setViewportSize({ width: 390, height });
    // The canvas follows the new window size with a delay; measuring sooner could compare
    // positions from the old layout.
    await app.until(() => app.page.evaluate(() => window.KTState!.map!.getCanvas().clientHeight === innerHeight));
    await app.pass(1);
    const panel = (await menu.boundingBox())!;
    // The panel's lower edge has to lie above the upper edge of the marker. A panel at y 100 with
    // a height of 300 ends at 400, so the marker must start below 400 on the tall and on the short
    // screen.
    expect(panel.y + panel.height).toBeLessThan((await app.page.locator('canvas.maplibregl-marker').boundingBox())!.y);
  }
  // A click outside the menu closes it. The force option skips the check that nothing else covers
  // the title at that point.
  await app.page.click('#ktTitle', { force: true, position: { x: 5, y: 5 } });
  expect(await menu.isVisible()).toBe(false);

  await app.page.click('#ktLayersBtn');
  await app.page.click('text=Satellite Streets');
  expect(await menu.isVisible()).toBe(false);
  await app.until(async () => (await layersShown(app)).includes('kt-mapbox-raster-layer-v104c'));

  // Opening the page again in the same browser is the next start: the choice can only come from
  // what was stored.
  await app.open('/kt');
  await app.until(async () => (await layersShown(app)).includes('kt-mapbox-raster-layer-v104c'));
  expect(await marked(app)).toEqual(['Satellite Streets']);
  await app.until(() => app.page.isVisible('canvas.maplibregl-marker'));
});

test('without a token the free map stays, and a stored vendor map is forgotten', async ({ app }) => {
  await app.store(KEY, 'mapbox-nav');
  await app.page.route('**/mapbox-token*', (route) => route.fulfill({ json: { hasToken: false } }));
  await app.open('/kt');
  await app.until(async () => (await marked(app))[0] === 'Free Map');
  // The stored choice is overwritten and not just passed over, so a later start begins with the
  // free map.
  expect(await app.page.evaluate((key) => localStorage.getItem(key), KEY)).toBe('free');
  await app.page.click('#ktLayersBtn');
  expect(await app.page.locator('#ktMapLayerMenuV104B button:disabled').count()).toBe(3);
  await app.screenshot('base-map-menu-free');
});

/**
 * Counts the street pieces in the tiles loaded for the current view, so it falls to 0 at a place
 * whose tiles never came.
 */
const streets = ({ page }: App) =>
  page.evaluate(() => window.KTState!.map?.querySourceFeatures('openmaptiles', { sourceLayer: 'transportation' }).length ?? 0);

test('what the map needs is asked for again when no answer ever comes', async ({ app }) => {
  const { page, phone } = app;
  // Most maps keep in a file of its own where a source has its tiles.
  await page.route('**/map/day.json', async (route) => {
    const style = (await (await route.fetch()).json()) as { sources: Record<string, object> };
    const { openmaptiles } = style.sources;
    // This route has to exist before the changed style is handed over, because the map asks for
    // the address as soon as it has read the style.
    await page.route('**/streets.json', (route) => route.fulfill({ json: openmaptiles }));
    await route.fulfill({ json: { ...style, sources: { openmaptiles: { type: 'vector', url: '/streets.json' } } } });
  });
  const asked: string[] = [];
  page.on('request', (request) => asked.push(request.url()));
  const stuck: Record<string, number> = { 'maplibre-gl-': 9999, 'map-worker-': 9999, 'day.json': 9999, 'streets.json': 9999 };
  await phone.delayReplies(stuck);
  await phone.moveTo({ lat: 42.3601, lng: -71.0589 });
  await phone.watch(true);
  await app.open('/kt');
  await app.until(() => page.isVisible('#ktMapNotice'));
  // Frees one file after the other, in the order in which the map comes to need them: each must
  // have been asked for while it was stuck, and only then may it be answered. Object.keys has
  // copied the names beforehand, so deleting from stuck doesn't disturb the loop.
  for (const part of Object.keys(stuck)) {
    await app.until(() => asked.some((address) => address.includes(part)));
    await app.pass(1);
    delete stuck[part];
    await phone.delayReplies(stuck);
  }
  await app.until(async () => (await streets(app)) > 0);
  expect(await page.isVisible('#ktMapNotice')).toBe(false);
});

test('streets that a dead spot has cost are asked for less and less often, and come back', async ({ app }) => {
  await app.phone.watch(true);
  await app.open('/kt');
  await app.drive(standAt({ lat: 42.3601, lng: -71.0589 }, 3));
  await app.until(async () => (await streets(app)) > 0);
  await app.page.context().setOffline(true);
  // Far from the first place, so no tile loaded there can cover this view.
  await app.drive(standAt({ lat: -33.8688, lng: 151.2093 }, 10));
  expect(await streets(app)).toBe(0);
  let asked = 0;
  // A request is counted when it is made, even if it fails at once for want of a connection.
  app.page.on('request', (request) => request.url().includes('/map/tiles/') && (asked += 1));
  let busy = 0;
  // Looks at 24 stretches of 5, 120 in all, and counts those with at least one request; ten
  // requests in one stretch still count once. Asking at a steady pace would make nearly all 24
  // busy, so fewer than 14 shows that the pauses grow, and more than 0 that asking doesn't stop.
  for (let fives = 0; fives < 24; fives += 1) {
    const before = asked;
    await app.pass(5);
    if (asked > before) busy += 1;
  }
  expect(busy).toBeGreaterThan(0);
  expect(busy).toBeLessThan(14);
  expect(await app.page.textContent('#ktToast')).toContain('map waits for a connection');
  await app.page.context().setOffline(false);
  // The streets have to return on the same page, without opening it again.
  await app.until(async () => (await streets(app)) > 0);
});
