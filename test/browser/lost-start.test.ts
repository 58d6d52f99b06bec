/*
 * Puts obstacles in the way of pages while they load and checks what the driver still gets. One
 * test cuts off chosen kinds of requests, then lifts the block and waits for the page to recover
 * by itself; the others hold back scripts or take away a browser function. Each sets its obstacle
 * before it opens the page, as it would come too late afterwards.
 */
import { expect } from 'vitest';
import { test } from '../kit/test.ts';

const NOTE = 'text=No connection. Trying again…';

test.for<[path: string, lost: string[], sos?: string]>([
  ['/kt', ['script', 'fetch'], '#ktSosBtn'],
  ['/kt2', ['script', 'stylesheet', 'fetch'], '[data-action="action-sos"]'],
  ['/korvel-tambo-map', ['stylesheet', 'fetch']],
])('%s opens again once the network is back that broke while it came, and calls for help meanwhile', async ([path, lost, sos], { app }) => {
  const { page } = app;
  await app.phone.moveTo({ lat: 42.3601, lng: -71.0589 });
  await page.route('**', (request) => (lost.includes(request.request().resourceType()) ? request.abort('connectionreset') : request.continue()));
  await app.open(path);
  await app.pass(5);
  expect(await page.isVisible(NOTE)).toBe(true);
  await app.screenshot(`lost-start${path.replace('/', '-')}`);
  if (sos) {
    await page.tap(sos);
    expect(app.leftFor).toContain('tel:911');
  }

  await page.unrouteAll();
  // This wait begins before time moves on: the page may load again within that span, and a later
  // wait would miss the event.
  const opened = page.waitForEvent('domcontentloaded');
  await app.pass(20);
  await opened;
  await app.arrive(path);
  await app.until(() => page.isVisible('canvas.maplibregl-canvas'));
  expect(await page.isVisible(NOTE)).toBe(false);
});

test('Search leads to its page also before the scripts are there', async ({ app }) => {
  const { page } = app;
  // A script request is neither continued nor aborted, so it stays pending and the tap below meets
  // a page without scripts.
  await page.route('**', (request) => request.request().resourceType() !== 'script' && request.continue());
  // The page is never whole.
  void app.open('/kt').catch(() => {});
  await page.tap('#ktSearchBtn');
  await page.waitForURL('**/korvel-tambo-shell/search-v2', { waitUntil: 'commit' });
  await page.unrouteAll({ behavior: 'ignoreErrors' });
});

test('a browser that is too old says so, and no more once the driver has touched the screen', async ({ app }) => {
  await app.page.addInitScript(() => Reflect.deleteProperty(URL, 'canParse'));
  await app.open('/kt');
  const note = app.page.getByText('This browser is too old for parts of Korvel Tambo.');
  await app.pass(2);
  expect(await note.isVisible()).toBe(true);
  await app.screenshot('old-browser');
  await app.page.tap('#ktMap');
  expect(await note.isVisible()).toBe(false);
});
