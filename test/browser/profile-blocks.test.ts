/*
 * Opens the profile page in a real browser and checks its figures, token balance, achievements and
 * saved places as the driver reads them. The first two tests hand the page fixed JSON through
 * routed requests, so rounding and gaps can be checked exactly. The later two let the test backend
 * answer, which makes a drive or a changed address travel the whole way and back. State lives in
 * the phone's storage and in the backend, so a driver's id has to be stored before the page opens.
 */
import { setTimeout } from 'node:timers/promises';
import { expect } from 'vitest';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { type App, driveAlong, test } from '../kit/test.ts';

const PROFILE = '/korvel-tambo-shell/profile';
const driver = 'ktd-abcdefgh-12345678';

const text = (app: App, selector: string) => app.page.locator(selector).innerText();
/**
 * Does not wait for elements, and gives texts in document order, whatever the order of the
 * selectors. A caller needs to have waited for the page already.
 */
const texts = (app: App, selector: string) => app.page.locator(selector).allInnerTexts();

async function openProfile(app: App): Promise<void> {
  await app.store('kt_device_id', driver);
  await app.open(PROFILE);
}

/** Answers in place of the backend. */
const answer = (app: App, path: string, reply: unknown) => app.page.route(`**/api/korvel-tambo/${path}*`, (route) => route.fulfill({ json: reply }));

// Pins the rounding: 12.345 miles become 12.3 and a rating of 4.25 becomes 4.3. Zero hours is a
// real figure and shows as 0, not as a dash. 1500 of 1000 XP stops at 100%, while the text beside
// it keeps the true numbers.
test('the driver sees what the backend has counted', async ({ app }) => {
  await answer(app, 'stats', {
    ok: true,
    stats: { milesDriven: 12.345, totalTrips: 3, totalHours: 0, driverRating: 4.25, hazardReports: 7, driverLevel: 4, xpCurrent: 1500, xpTarget: 1000 },
  });
  await answer(app, 'tokens/balance', { ok: true, balance: 2500 });
  await openProfile(app);

  expect(await texts(app, '#statMiles, #statTrips, #statHours, #statRating')).toEqual(['12.3', '3', '0', '4.3']);
  expect(await text(app, '#statRating + *')).toBe('Rating · 7 Reports');
  expect(await texts(app, '#profileLevel, #xpText, #xpPct, #profileTier, #profileRankSub')).toEqual(
    expect.arrayContaining(['LEVEL 4', '1500 / 1000 XP', '100%', 'Bronze', 'Level 4 Driver']),
  );
  // The reply holds only a balance, so today's and lifetime tokens fall back to zero.
  expect(await texts(app, '#profileTokenBalance, #profileTokenToday, #profileTokenLifetime')).toEqual(['2,500', '+0', '0']);
  const cards = await texts(app, '#achieveGrid > *');
  expect(cards).toHaveLength(6);
  expect(cards[4]).toMatch(/Explorer\s+7 \/ 5/);
  expect(await texts(app, '#achieveGrid > .done strong')).toEqual(['First Trip', 'Explorer']);
  await app.screenshot('profile-stats');
});

test('without an answer the figures keep their dashes, and a wrong one stops at itself', async ({ app }) => {
  // The hours come as a string and the rating is absent. Both keep their dashes, while the valid
  // miles and trips beside them still show.
  await answer(app, 'stats', { ok: true, stats: { milesDriven: 5, totalTrips: 2, totalHours: '7' } });
  await answer(app, 'tokens/balance', { ok: false, error: 'no_linked_account' });
  await openProfile(app);
  expect(await texts(app, '#statMiles, #statTrips, #statHours, #statRating')).toEqual(['5.0', '2', '--', '--']);
  expect(await text(app, '#profileLevel')).toBe('LEVEL --');
  expect(await text(app, '#profileTokenBalance')).toBe('--');
});

test('the miles of the very first drive are there when the driver looks', async ({ app }) => {
  const [route] = await app.routes({ lat: 42.3601, lng: -71.0589 }, { lat: 42.3555, lng: -71.064 });
  await app.open('/kt');
  const drive = driveAlong(route!);
  // The drive is cut in two so that a real pause falls within it. The pause is the route's length
  // at 65 metres a second: 1300 metres would wait 20,000 milliseconds.
  await app.drive(drive.slice(0, 5));
  // Played in moments, it would be faster than any car, and count for nothing.
  await setTimeout((1000 * route!.distanceMeters!) / 65);
  await app.drive(drive.slice(5));
  await app.open(PROFILE);
  // The page shows one decimal, so rounding alone can put it 0.05 miles off.
  expect(Math.abs(Number(await text(app, '#statMiles')) - route!.distanceMeters! / METRES_PER_MILE)).toBeLessThan(0.1);
  expect(await text(app, '#statTrips')).toBe('1');
});

test('a driver sets, changes and removes a place', async ({ app }) => {
  const address = (type: string) => text(app, `#placeAddr_${type}`);
  const home = app.page.locator('.kt-place', { hasText: 'Home' });
  const saves = () => app.backend.faults.received.filter(({ path }) => path === '/saved-places/save').length;
  await fetch(`http://127.0.0.1:${app.backend.port}/api/korvel-tambo/driver-profile`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ deviceId: driver, displayName: 'Ada', signedUp: true }),
  });
  await app.store('kt_user_profile', { displayName: 'Ada', signedUp: true });
  await openProfile(app);
  expect(await texts(app, '.kt-place-address')).toEqual(['Set home address', 'Set work address', 'Set family address', 'Set gym address']);

  // No answer has been prepared for this prompt, so it must end without a request.
  await home.tap();
  expect(app.dialogs.texts.at(-1)).toBe('Set Home address:');
  expect(saves()).toBe(0);

  // A failed save keeps the new address on the phone and queues it. The queue is empty again, and
  // its record gone, once the next visit has delivered it.
  app.backend.faults.set('/saved-places/save', { status: 503 });
  app.dialogs.answer('1 Willow Ct');
  await home.tap();
  await app.page.getByText('No connection. Home will be saved later.').waitFor();
  expect(await address('home')).toBe('1 Willow Ct');
  app.backend.faults.clear();
  await app.open(PROFILE);
  await app.until(async () => (await app.stored('kt_outbox')) === null);
  expect(await address('home')).toBe('1 Willow Ct');

  // The spaces around the address must be gone before it is shown.
  app.dialogs.answer(' 1 Willow Court ');
  await home.tap();
  await app.until(async () => (await address('home')) === '1 Willow Court');
  const savesBefore = saves();
  // An empty answer asks for removal but does not carry it out: address and number of saves stay
  // as they were until the driver agrees.
  app.dialogs.answer('');
  await home.tap();
  await app.until(() => app.dialogs.texts.at(-1) === 'Remove home address?');
  expect([await address('home'), saves()]).toEqual(['1 Willow Court', savesBefore]);

  app.backend.faults.set('/saved-places/list', { status: 503 });
  await app.open(PROFILE);
  // Not as if it had been lost.
  expect(await address('home')).toBe('No connection right now');
  // While the list is unknown, a tap may only try to load it. A prompt now could overwrite an
  // address the driver cannot see.
  const asked = app.dialogs.texts.length;
  await home.tap();
  await app.page.getByText('Tap Home to try again.').waitFor();
  await app.screenshot('places-unknown');
  expect(app.dialogs.texts).toHaveLength(asked);
  app.backend.faults.clear();
  await home.tap();
  await app.until(async () => (await address('home')) === '1 Willow Court');
  // The successful tap loads the list and then goes on to the prompt, hence exactly one dialog
  // more.
  expect(app.dialogs.texts).toHaveLength(asked + 1);
  expect(await address('work')).toBe('Set work address');
  app.dialogs.answer(true);
  await home.getByLabel('Remove').tap();
  await app.until(async () => (await address('home')) === 'Set home address');
  expect(app.dialogs.texts.at(-1)).toBe('Remove home address?');
  // With no address left there is nothing to remove, so the button goes as well.
  expect(await home.getByLabel('Remove').count()).toBe(0);
});
