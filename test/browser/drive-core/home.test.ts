/*
 * Follows a saved address from the backend's list of places to a destination on the drive page.
 * Tests put places there with `saved`, which also stores the matching device ID in the app, and
 * then ask for "home" or "work" by search or by voice. A place with coordinates is led to
 * directly, while one that has just an address must first be confirmed by the driver.
 */
import { expect } from 'vitest';
import { distanceBetween, type LatLng, pointAt } from '../../../lib/geo.ts';
import { type App, standAt, test } from '../../kit/test.ts';
import { enterDrive, findWays } from './enter.ts';

const deviceId = 'ktd-abcdefgh-12345678';
const HOME = { lat: 42.3601, lng: -71.0589 };
const ADDRESS = '472 Willow Court, Marlport';
/**
 * Rounds to whole kilometres, so 0 stands for anything nearer than 500 m.
 */
const kmFromHome = ({ lat, lng }: LatLng) => Math.round(distanceBetween(lat, lng, HOME.lat, HOME.lng) / 1000);

/**
 * `given` is spread last and can replace the type or address, or add coordinates; without them the
 * place is saved unlocated. The returned function fetches the list again at each call and yields
 * its first place, so a test can watch the record change.
 */
async function saved(app: App, given = {}) {
  const address = (path: string) => `http://127.0.0.1:${app.backend.port}/api/korvel-tambo/saved-places${path}`;
  const body = JSON.stringify({ deviceId, place: { type: 'home', address: ADDRESS, ...given } });
  await fetch(address('/save'), { method: 'POST', headers: { 'Content-Type': 'application/json' }, body });
  await app.store('kt_device_id', deviceId);
  return async () => (await (await fetch(address(`/list?deviceId=${deviceId}`))).json()).places[0];
}

test('"home" leads to the true one from far away', async ({ app }) => {
  await saved(app, HOME);
  // 222 km due north is about two degrees of latitude, far enough that a result near the driver
  // could not round to 0 km from home.
  const afar = pointAt(HOME.lat, HOME.lng, 0, 222_000);
  await app.phone.moveTo(afar);
  await enterDrive(app);
  await app.drive(standAt(afar, 2));
  await findWays(app, 'home');
  expect(await app.page.textContent('#ktFoundPlace')).toBe('Home');
  expect(kmFromHome(await app.page.evaluate(() => window.KTState!.voiceRouteDest!))).toBe(0);
});

test('a home that nobody has located is asked about, and only who sets out has said yes', async ({ app }) => {
  const kept = await saved(app, { address: '472 Willow Court' });
  await app.phone.moveTo(HOME);
  await enterDrive(app);
  await app.drive(standAt(HOME, 2));
  const ask = () => app.page.evaluate(() => window.KTHandsFree!.handle('Korvel, take me home'));
  await ask();
  const question = /^Is Home at 472 Willow Court, Marlport, \d+ feet away\?$/;
  await app.until(() => app.heard.some(({ text }) => question.test(text)));
  expect(await app.page.textContent('#ktFoundPlace')).toMatch(question);
  await app.screenshot('drive-page-which-home');
  await app.pass(3);
  // Asking the question and leaving it open must not write coordinates into the saved place.
  expect(await kept()).not.toHaveProperty('lat');
  await app.page.evaluate(() => window.KTHandsFree!.handle('no'));
  expect(await app.page.isVisible('.route-card')).toBe(false);
  await ask();
  // The first question is still among the sentences heard, so the wait is for a count of two;
  // looking for one match would succeed at once.
  await app.until(() => app.heard.filter(({ text }) => question.test(text)).length === 2);
  await app.page.evaluate(() => window.KTHandsFree!.handle('yes'));
  await app.until(async () => (await kept()).lat !== undefined);
  expect(kmFromHome(await kept())).toBe(0);
  expect(await app.page.evaluate(() => window.KTState!.navigating)).toBe(true);
});

test('Home and Work are each asked about at the nearest place first, and a street that nobody finds is named', async ({ app }) => {
  const address = '54 Magnolia Lane';
  await saved(app, { address });
  await saved(app, { type: 'work', address });
  await app.phone.moveTo(HOME);
  await enterDrive(app);
  await app.drive(standAt(HOME, 2));
  const found = () => app.page.textContent('#ktFoundPlace');
  // Closing the question and asking for Home again moves on from Marlport to Birchwick. Work has
  // the same address but starts at Marlport, so a refusal for one must not count for the other.
  for (const [own, question] of [
    ['home', /^Is Home at 54 Magnolia Lane, Marlport,/],
    ['home', /^Is Home at 54 Magnolia Lane, Birchwick,/],
    ['work', /^Is Work at 54 Magnolia Lane, Marlport,/],
  ] as const) {
    await findWays(app, own);
    expect(await found()).toMatch(question);
    // Work's question stays open on purpose: the next step asks for the same place while it is
    // pending and expects Marlport again, not Birchwick.
    if (own === 'home') await app.page.click('#ktBtnSearchClose');
  }

  // The live voice may take up what the driver has been asked about already.
  await app.page.evaluate(() => window.KTVoice!._executeTool('a', 'start_navigation', '{"destination":"work"}'));
  expect(await found()).toMatch(/^Is Work at 54 Magnolia Lane, Marlport,/);

  await saved(app, { address: '9 Nowhere Alley' });
  await app.page.evaluate(() => window.KTHandsFree!.handle('Korvel, take me home'));
  await app.page.getByText("Can't find 9 Nowhere Alley from here").waitFor();
  await app.until(() => app.heard.some(({ text }) => text.startsWith("Can't find 9 Nowhere Alley from here.")));
  await app.screenshot('drive-page-home-not-found');
});
