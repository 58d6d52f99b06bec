import { expect } from 'vitest';
import { type App, test } from '../kit/test.ts';

const DRIVER = 'ktd-abcdefgh-12345678';
const HOME = { name: 'Home', address: '1 Elm Street', lat: 42.36, lng: -71.06 };

interface OnePage {
  store: { saveHome(place: object): unknown };
  prefSet(key: string, value: unknown): void;
}

const ask = async ({ backend }: App, path: string): Promise<object> =>
  (await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}?deviceId=${DRIVER}`)).json();

test('what was changed in a dead spot on one app reaches the backend from whichever page is opened next', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await app.open('/kt2');
  await app.page.route('**/api/**', (route) => route.abort());
  await app.page.tap('#kt-bottom-nav >> text=Profile');
  await app.page.fill('input.kt-profile-name', 'Ada');
  await app.page.press('input.kt-profile-name', 'Enter');
  await app.page.evaluate((home) => {
    const { store, prefSet } = window.KT2 as OnePage;
    store.saveHome(home);
    prefSet('avoid_highways', true);
  }, HOME);
  await app.pass(40);
  // An earlier version has left a vote.
  await app.store('kt_hazard_votes', [{ id: 'ice', choice: 'confirm', at: Date.now() - 60_000 }]);
  await app.page.unroute('**/api/**');

  await app.open('/korvel-tambo-shell/search-v2');
  await expect.poll(() => app.stored('kt_outbox')).toBeNull();
  expect(await ask(app, '/driver-profile')).toMatchObject({ profile: { displayName: 'Ada', navSettings: { avoidHighways: true } } });
  expect(await ask(app, '/user/profile')).toMatchObject({ savedPlaces: [HOME] });
  expect(app.backend.faults.received.filter(({ path }) => path === '/reports/ice/confirm')).toMatchObject([{ body: { unsentFor: expect.any(Number) } }]);
});
