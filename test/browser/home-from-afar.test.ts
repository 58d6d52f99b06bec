/*
 * Browser tests of how a saved home, known by its address, is located, confirmed and used as a
 * destination. A place is saved on a page or straight at the backend, and the phone is put at the
 * true spot or away from it. Spoken lines, dialogs and the backend's own record then tell what the
 * app made of the address. The position matters because the same street exists in more than one
 * town, and whether the driver is asked depends on it.
 */
import { expect } from 'vitest';
import { distanceBetween, type LatLng, pointAt } from '../../lib/geo.ts';
import { type App, standAt, test } from '../kit/test.ts';

const DRIVER = 'ktd-abcdefgh-12345678';
const HOME = { lat: 42.3601, lng: -71.0589 };
/** Another Marlport is nearer from there. */
const AFAR = pointAt(HOME.lat, HOME.lng, 0, 222_000);
const ADDRESS = '472 Willow Court, Marlport';

/**
 * Rounds to whole kilometres, so 0 means less than 500 metres from the true home.
 */
const kmFromHome = ({ lat, lng }: LatLng) => Math.round(distanceBetween(lat, lng, HOME.lat, HOME.lng) / 1000);
/**
 * Asks the backend itself and not a page. It takes the first place in the list whatever its type,
 * so the tests that save a workplace too save the home before it.
 */
const keptHome = async ({ backend }: App) =>
  (await (await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/saved-places/list?deviceId=${DRIVER}`)).json()).places[0];
const post = ({ backend }: App, path: string, body: object) =>
  fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ deviceId: DRIVER, ...body }),
  });
/**
 * Tells phone and backend the same under one device id, so that keptHome finds what the driver
 * saves on a page.
 */
async function signUp(app: App): Promise<void> {
  await app.store('kt_device_id', DRIVER);
  await app.store('kt_user_profile', { displayName: 'Ada', signedUp: true });
  await post(app, '/driver-profile', { displayName: 'Ada', signedUp: true });
}
/**
 * Searches everything heard so far, not just new lines. A test that waits for the same words a
 * second time has to empty app.heard first, or the old line would satisfy it at once.
 */
const hears = (app: App, line: RegExp) => app.until(() => app.heard.some(({ text }) => line.test(text)));

test('a home saved by its address leads to the true one from far away, on both main apps', async ({ app }) => {
  await signUp(app);
  await app.open('/kt');
  await app.drive(standAt(HOME, 2));
  await app.open('/korvel-tambo-shell/profile');
  // The answer has to be ready before the tap that opens the dialog.
  app.dialogs.answer(ADDRESS);
  await app.page.locator('.kt-place', { hasText: 'Home' }).tap();
  await app.until(async () => kmFromHome(await keptHome(app)) === 0);
  expect(app.dialogs.texts).toEqual(['Set Home address:']);

  await app.open('/kt2');
  await app.drive(standAt(AFAR, 2));
  await app.page.tap('#kt-bottom-nav >> text=Search');
  await app.until(async () => (await app.page.innerText('[data-place="home"]')).includes(ADDRESS));
  await app.page.tap('[data-place="home"]');
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  expect(kmFromHome(await app.page.evaluate(() => window.KT2!.routeGetDestination!()!))).toBe(0);

  await app.open('/kt');
  await app.drive(standAt(AFAR, 2));
  // The void keeps the evaluation from waiting for what eyeNavigateTo returns; the outcome is
  // followed by ear instead.
  await app.page.evaluate(() => void window.KT2!.eyeNavigateTo!('home'));
  await hears(app, /^Starting route to Home\./);
  expect(kmFromHome(await app.page.evaluate(() => window.KT2!.routeGet!().destination!))).toBe(0);

  // Without an answer of the backend the phone knows the way.
  await app.page.route('**/user/profile', () => {});
  await app.pass(10);
  app.heard.length = 0;
  await app.page.evaluate(() => void window.KT2!.eyeNavigateTo!('home'));
  await app.pass(1);
  await hears(app, /^Searching for home\.$/);
  await app.pass(2);
  await hears(app, /^Starting route to Home\./);
});

test('a home that nobody has located is asked about, and only a yes leads there and is kept', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await post(app, '/saved-places/save', { place: { type: 'home', label: 'Home', address: ADDRESS } });
  await app.open('/kt');
  await app.drive(standAt(AFAR, 2));
  await app.page.evaluate(() => void window.KT2!.eyeNavigateTo!('home'));
  // 222 kilometres are about 138 miles, hence the pattern of a hundred and some.
  await hears(app, /^Is Home at Willow Court, Marlport, 1\d\d miles away\?$/);
  await app.pass(5);
  await app.phone.say('no');
  await hears(app, /^Check your Home address in Saved Places\.$/);
  expect(await app.page.evaluate(() => window.KT2!.routeGet!().active)).toBeFalsy();

  await post(app, '/saved-places/save', { place: { type: 'home', label: 'Home', address: '472 Willow Court' } });
  await app.drive(standAt(HOME, 2));
  await app.page.evaluate(() => void window.KT2!.eyeNavigateTo!('home'));
  await hears(app, /^Is Home at 472 Willow Court, Marlport, \d+ feet away\?$/);
  await app.pass(5);
  // Until the yes, the place found is a mere proposal, and no coordinates may be kept.
  expect(await keptHome(app)).not.toHaveProperty('lat');
  await app.phone.say('yes');
  await hears(app, /^Starting route to Home\./);
  await app.until(async () => kmFromHome(await keptHome(app)) === 0);

  // With its town, and near enough, it can be no other.
  await post(app, '/saved-places/save', { place: { type: 'home', label: 'Home', address: `${ADDRESS} ` } });
  app.heard.length = 0;
  await app.page.evaluate(() => void window.KT2!.eyeNavigateTo!('home'));
  await hears(app, /^Starting route to Home\./);
  expect(app.heard.filter(({ text }) => text.startsWith('Is Home'))).toEqual([]);
});

test('a home that was saved before the phone knew where it was is found once it does, and nobody is asked', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await post(app, '/saved-places/save', { place: { type: 'home', label: 'Home', address: ADDRESS } });
  await post(app, '/saved-places/save', { place: { type: 'work', label: 'Work', address: '472 Willow Court' } });
  // The first lookup fails, and just that one, so the home is found only if the page tries again
  // by itself while the phone stands there.
  await app.page.route('**/search/suggest?*', (route) => route.abort(), { times: 1 });
  await app.open('/kt');
  await app.drive(standAt(pointAt(HOME.lat, HOME.lng, 0, 800), 35));
  await app.until(async () => (await keptHome(app)).lat && kmFromHome(await keptHome(app)) === 0);
  expect(app.dialogs.texts).toEqual([]);
  // Who comes by such a street may work in another town's.
  await app.page.evaluate(() => void window.KT2!.eyeNavigateTo!('work'));
  await hears(app, /^Is Work at 472 Willow Court, Marlport, /);
});

test('a home without its town is kept only where the driver says so, and then shows which town', async ({ app }) => {
  await signUp(app);
  const shown = () => app.page.textContent('#placeAddr_home');
  const save = async (metresAway: number, isTheirs: boolean) => {
    await app.open('/kt');
    await app.drive(standAt(pointAt(HOME.lat, HOME.lng, 0, metresAway), 2));
    await app.open('/korvel-tambo-shell/profile');
    app.dialogs.answer('472 Willow Court', isTheirs);
    await app.page.locator('.kt-place', { hasText: 'Home' }).tap();
    // The question comes later than the first dialog, so its text is awaited. Splice then hands
    // over the texts and empties the list for the next call.
    await app.until(() => app.dialogs.texts.some((text) => text.startsWith('Is Home at')));
    return app.dialogs.texts.splice(0);
  };
  // 5 miles are far less than the 30 kilometres, about 19 miles, to the true home: the nearer
  // street of that name in Eastvale is proposed, and a no leaves the address as it was typed.
  expect(await save(30_000, false)).toEqual(['Set Home address:', 'Is Home at 472 Willow Court, Eastvale, 5 miles away?']);
  expect(await keptHome(app)).not.toHaveProperty('lat');
  expect(await shown()).toBe('472 Willow Court');

  // 3000 metres are 1.86 miles, told as 1 and three quarters.
  expect(await save(3000, true)).toEqual(['Set Home address:', 'Is Home at 472 Willow Court, Marlport, 1 and three quarters miles away?']);
  await app.until(async () => (await shown()) === ADDRESS);
  await app.screenshot('profile-home-with-town');
  await app.until(async () => kmFromHome(await keptHome(app)) === 0);
  expect(await keptHome(app)).toMatchObject({ address: ADDRESS });
});

test('who stands at the home that they save is asked nothing, unless the phone was there long ago', async ({ app }) => {
  await signUp(app);
  await app.open('/kt');
  await app.drive(standAt(HOME, 2));
  const save = async (type: string) => {
    await app.open('/korvel-tambo-shell/profile');
    app.dialogs.answer('472 Willow Court');
    await app.page.locator('.kt-place', { hasText: type }).tap();
    await app.until(async () => app.dialogs.texts.length > 0 && (await app.stored('kt_outbox')) === null);
    // An empty outbox shows that nothing is left to send. Five more seconds give a question the
    // time to come, so that its absence means something.
    await app.pass(5);
    return app.dialogs.texts.splice(0);
  };
  expect(await save('Home')).toEqual(['Set Home address:']);
  const seen = (await app.stored<{ ts: number }>('kt_last_gps'))!;
  // Moves the stored position back by a day, 86,400,000 milliseconds, with the coordinates
  // unchanged, so that its age alone brings the question.
  await app.store('kt_last_gps', { ...seen, ts: seen.ts - 86_400_000 });
  expect(await save('Work')).toEqual(['Set Work address:', expect.stringMatching(/^Is Work at 472 Willow Court, Marlport, /)]);
});

test('a place named Home is looked up by its address alone', async ({ app }) => {
  const { page } = app;
  await app.open('/kt2');
  await app.drive(standAt(HOME, 2));
  await page.tap('#kt-bottom-nav >> text=Profile');
  const save = async (address: string) => {
    await page.fill('#kt-sp-name', 'Home');
    await page.fill('#kt-sp-addr', address);
    await page.tap('#kt-sp-save');
    await app.pass(2);
  };
  await page.tap('[data-action="profile-edit"]');
  await save('');
  await page.tap('.kt-profile-saved-card');
  await page.getByText('Saved place needs an address').waitFor();
  // Requests without a search text count as empty. The name Home must not turn up as one, even
  // where the address is missing.
  expect(app.backend.faults.received.filter(({ query }) => /home/i.test(query['q'] ?? ''))).toEqual([]);
  await page.tap('[aria-label="Change Home"]');
  await save('472 Willow Court');
  await app.until(async () => (await page.textContent('.kt-profile-saved-card-address')) === ADDRESS);
  expect(app.dialogs.texts).toEqual([]);
});
