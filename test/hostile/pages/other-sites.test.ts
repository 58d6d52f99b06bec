import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { type App, test } from '../../kit/test.ts';

/** What a page of another site does while the driver has the app open in another tab. */

const HOME = { lat: 42.3601, lng: -71.0589 };
const WORK = { name: 'Work', lat: 42.3488, lng: -71.0852 };
const PICKER = '/korvel-tambo-shell/route-picker';
const CLEAR = '/korvel-tambo-shell/clear-route';
const TRAP = '/kt?destLat=42.26&destLng=-71.2&destName=Work';

/** Opens an address of the app from there, without a word on where it comes from. */
async function openFromElsewhere(app: App, path: string): Promise<Page> {
  const tab = await app.page.context().newPage();
  const html = `<!doctype html><meta name="referrer" content="no-referrer"><a href="${new URL(path, app.page.url()).href}">Win a car</a>`;
  await tab.route('https://elsewhere.example/', (route) => route.fulfill({ contentType: 'text/html', body: html }));
  await tab.goto('https://elsewhere.example/');
  await tab.click('a');
  await tab.waitForURL((url) => url.host !== 'elsewhere.example');
  return tab;
}

test('Start leads where the page says, whatever another tab has picked meanwhile', async ({ app }) => {
  const hasRoutes = () => app.until(() => app.page.isVisible('.kt-route-card.selected'));
  await app.store('kt_route_picker_state_v1', { destination: WORK });
  await app.open(PICKER);
  await app.phone.moveTo(HOME);
  await hasRoutes();
  // Another of the driver's own tabs, which may pick without being asked.
  const tab = await app.page.context().newPage();
  await tab.goto(new URL(TRAP, app.page.url()).href);
  await tab.waitForURL((url) => url.pathname === PICKER);
  await tab.close();
  await app.page.tap('.kt-route-tab >> text=Fastest');
  await app.pass(1);
  await hasRoutes();
  expect(await app.page.innerText('#kt-route-dest-name')).toBe('Work');
  await app.page.tap('#kt-start-route-btn');
  await app.arrive('/kt');
  expect(await app.stored('kt_route_state')).toMatchObject({ destination: WORK });
});

test('another site changes nothing by opening a page; who goes on, types the address or comes from the app does', async ({ app }) => {
  const [route] = await app.routes(HOME, WORK);
  const drive = { active: true, destination: WORK, selectedRoute: route };
  const pick = { destination: WORK };
  await app.store('kt_route_state', drive);
  await app.store('kt_route_picker_state_v1', pick);
  const stored = async () => [await app.stored('kt_route_state'), await app.stored('kt_route_picker_state_v1')];
  const behindMany = TRAP.replace('?', `?${'a&'.repeat(1000)}`);
  for (const path of [TRAP, behindMany, CLEAR, `${CLEAR}.html`, CLEAR.replace('-r', '%2Dr').replace('/clear', '//clear')]) {
    const tab = await openFromElsewhere(app, path);
    await tab.getByText('Change your route?').waitFor();
    expect(await stored()).toEqual([drive, pick]);
    if (path === CLEAR) {
      await tab.getByText('Go on').click();
      await tab.getByText('Route cleared.').waitFor();
      expect(await stored()).toEqual([null, null]);
      await app.store('kt_route_state', drive);
      await app.store('kt_route_picker_state_v1', pick);
    }
    await tab.close();
  }
  await app.open(CLEAR);
  expect(await stored()).toEqual([null, null]);
});
