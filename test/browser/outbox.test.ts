/*
 * Checks what happens to changes that couldn't be sent at once: they wait in the phone's
 * `kt_outbox`, go out from a page opened later, and stay with the driver who made them. The tests
 * put the phone's storage into a given state, cut or delay requests, and then look at the backend
 * through `ask` and `post` as well as at the page. Both helpers use the same `DRIVER` id that the
 * tests store on the phone, which is what makes the two sides meet. The last test takes storage
 * away altogether.
 */
import { expect } from 'vitest';
import { type Answer, signInWithCode } from '../../backend/test-backend.ts';
import { type App, test } from '../kit/test.ts';

const DRIVER = 'ktd-abcdefgh-12345678';
const HOME = { name: 'Home', address: '1 Elm Street', lat: 42.36, lng: -71.06 };

/**
 * Asks the backend directly from the test, past the page and its cut routes, so it shows what has
 * really arrived.
 */
const ask = async ({ backend }: App, path: string): Promise<object> =>
  (await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}?deviceId=${DRIVER}`)).json();

test('what was changed in a dead spot on one app reaches the backend from whichever page is opened next', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await app.open('/kt2');
  // Aborted in the browser, so nothing done from here until `unroute` reaches the backend.
  await app.page.route('**/api/**', (route) => route.abort());
  await app.page.tap('#kt-bottom-nav >> text=Profile');
  await app.page.fill('input.kt-profile-name', 'Ada');
  await app.page.press('input.kt-profile-name', 'Enter');
  await app.page.evaluate((home) => {
    const { store, prefSet } = window.KT2!;
    store!.saveHome(home);
    prefSet!('avoid_highways', true);
  }, HOME);
  // Long enough for attempts to be made and to fail while the routes are still cut.
  await app.pass(40);
  // An earlier version has left a vote.
  await app.store('kt_hazard_votes', [{ id: 'ice', choice: 'confirm', at: Date.now() - 60_000 }]);
  await app.page.unroute('**/api/**');

  // Another page than the one where the changes were made; opening it has to be enough to send
  // them.
  await app.open('/korvel-tambo-shell/search-v2');
  // The outbox is removed once it has nothing left to send, so `null` means done and makes the
  // backend worth asking.
  await expect.poll(() => app.stored('kt_outbox')).toBeNull();
  expect(await ask(app, '/driver-profile')).toMatchObject({ profile: { displayName: 'Ada', navSettings: { avoidHighways: true } } });
  expect(await ask(app, '/user/profile')).toMatchObject({ savedPlaces: [HOME] });
  // One entry in the expected list means the vote was sent exactly once; `unsentFor` must be a
  // number, as the vote is a minute old already.
  expect(app.backend.faults.received.filter(({ path }) => path === '/reports/ice/confirm')).toMatchObject([{ body: { unsentFor: expect.any(Number) } }]);
});

const post = async ({ backend }: App, path: string, body: object): Promise<Answer> =>
  (
    await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'X-Device-Id': DRIVER },
      body: JSON.stringify({ deviceId: DRIVER, ...body }),
    })
  ).json();
const HERE = { lat: 42.3601, lng: -71.0589 };

test('what one driver has left waiting never reaches the next one', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await app.store('kt_user_profile', { firstName: 'Ada', displayName: 'Ada', signedUp: true });
  // A change of Ada's that is still waiting when the page for signing up opens.
  await app.store('kt_outbox', [{ kind: 'name', of: 'name', at: Date.now() - 60_000, told: 'Ada' }]);
  // Keeps Ada's name from being sent before Bob takes over, which would leave nothing to test.
  await app.page.route('**/user/profile/update', (route) => route.abort());
  await app.open('/korvel-tambo-shell/signup');
  await app.page.fill('#signUpFirstName', 'Bob');
  // Not Ada, and the phone is to be handed over.
  app.dialogs.answer(true);
  await app.page.tap('#signUpCreate');
  await app.arrive('/korvel-tambo-shell/profile');
  await app.page.unroute('**/user/profile/update');
  // The way is open again and there is time to send, so an empty list means that Ada's change was
  // dropped, not merely held up.
  await app.pass(60);
  expect(app.backend.faults.received.filter(({ path }) => path === '/user/profile/update')).toEqual([]);
  expect(await app.page.innerText('#profileName')).toBe('Bob');
});

test('places of one driver that come from the account only after the phone was handed over stay theirs', async ({ app }) => {
  await post(app, '/user/saved-places', { places: [{ id: 'home', type: 'home', icon: '🏠', ...HOME }] });
  await app.store('kt_device_id', DRIVER);
  await app.store('kt_user_profile', { firstName: 'Ada', displayName: 'Ada', signedUp: true });
  await app.open('/korvel-tambo-shell/signup');
  // Set after the page has opened, so the delays apply to what the `online` event sets off. The
  // places are due at 4, after Bob has signed up and within the wait of 5.
  await app.phone.delayReplies({ '/user/profile': 4, '/driver-profile': 6 });
  await app.store('kt_outbox', [{ kind: 'places', of: 'places', at: Date.now() }]);
  await app.page.evaluate(() => window.dispatchEvent(new Event('online')));
  await app.page.fill('#signUpFirstName', 'Bob');
  app.dialogs.answer(true);
  await app.page.tap('#signUpCreate');
  await app.pass(5);
  // Searches the whole storage as one text, so the address is found under whatever key it might
  // have been written.
  expect(await app.page.evaluate(() => JSON.stringify(localStorage))).not.toContain('Elm Street');
});

test('a page that stays open leads to where Work is now, and knows the Home of the other app', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await app.store('kt_user_profile', { email: 'ada@example.com', signedUp: true, signedIn: true });
  await signInWithCode((body) => post(app, '/driver-profile/signin', body), 'ada@example.com', 'secret', DRIVER);
  await app.open('/kt2');
  await app.phone.moveTo(HERE);
  await app.page.tap('#kt-bottom-nav >> text=Search');
  const row = (type: string) => app.page.innerText(`[data-place="${type}"]`);
  expect(await row('work')).toContain('Tap to set');

  const work = { id: 'work', type: 'work', icon: '💼', name: 'Work', address: '9 Mill Lane', lat: 42.35, lng: -71.07 };
  // Changes the account behind the back of the open page, which still shows Work as not set.
  await post(app, '/user/saved-places', { places: [work] });
  // There is one in each of two towns.
  await post(app, '/saved-places/save', { place: { type: 'home', address: '54 Magnolia Lane' } });
  // Stands for the driver coming back to the page; it has to fetch the places anew without a
  // reload.
  await app.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await app.until(async () => (await row('work')).includes('9 Mill Lane') && (await row('home')).includes('54 Magnolia Lane'));
  await app.page.tap('[data-place="home"]');
  await app.until(async () => (await app.page.locator('#search-results-list .kt-search-result').count()) === 2);
  await app.screenshot('one-page-which-home');
  await app.page.tap('#search-results-list .kt-search-result >> nth=1');
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));

  // The main app has no Work of its own.
  await app.open('/kt');
  await app.phone.moveTo(HERE);
  await app.page.evaluate(() => void window.KT2!.eyeNavigateTo!('work'));
  await app.until(() => app.heard.some(({ text }) => text === 'Starting route to Work. Drive safe.'));
});

test('with storage switched off, Search and Open Drive say what is off and what helps', async ({ app }) => {
  // Runs before the scripts of each page opened afterwards, so both pages meet a storage that
  // throws on reading, writing and removing from their first line.
  await app.page.addInitScript(() => {
    for (const name of ['getItem', 'setItem', 'removeItem'] as const) {
      Storage.prototype[name] = () => {
        throw new DOMException('Access is denied for this document.', 'SecurityError');
      };
    }
  });
  await app.open('/korvel-tambo-shell/search-v2');
  await app.phone.moveTo(HERE);
  await app.until(() => app.page.isVisible('#ktResultsBody .kt-list-item, .kt-list-item'));
  await app.page.tap('.kt-list-item >> nth=0');
  await app.until(async () => /Allow cookies and site data/.test((await app.page.textContent('#ktToast')) ?? ''));
  await app.screenshot('storage-off');

  await app.open('/korvel-tambo-shell/open-drive');
  await app.phone.moveTo(HERE);
  await app.page.tap('#start-btn');
  // Open Drive says it in a dialog, whereas Search uses its toast, hence the different place to
  // look.
  await app.until(() => app.dialogs.texts.some((text) => text.includes('Allow cookies and site data')));
});
