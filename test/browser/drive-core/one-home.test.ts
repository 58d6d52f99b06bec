/*
 * Checks that one account has a single Home across two phones and several pages. Both phones sign
 * in with the same e-mail but different device IDs, and then take turns setting, replacing and
 * removing Home. After a change the test waits for the changing phone's outbox to empty before the
 * other side is asked where home is. Without that wait the answer could still be the old place.
 */
import { expect } from 'vitest';
import { signInWithCode } from '../../../backend/test-backend.ts';
import { distanceBetween, type LatLng, pointAt } from '../../../lib/geo.ts';
import { type App, standAt, test } from '../../kit/test.ts';
import { enterDrive, findWays } from './enter.ts';

const FIRST = { lat: 42.3601, lng: -71.0589 };
const ADDRESS = '472 Willow Court, Marlport';
/**
 * Lies 5 km east of the first home, well beyond the 500 m that `isAt` tolerates, so the two homes
 * can't be mistaken for each other.
 */
const SECOND = pointAt(FIRST.lat, FIRST.lng, 90, 5000);
const HERE = pointAt(FIRST.lat, FIRST.lng, 0, 30_000);

/** What the two main apps have besides. */
interface MainApp {
  eyeNavigateTo(place: string): Promise<unknown>;
  routeGet(): { destination: LatLng };
  store: { saveHome(place: object): void; removePlace(id: string): void };
}

/**
 * A missing place counts as not being there, which lets callers pass a destination that may be
 * null.
 */
const isAt = (place: LatLng | undefined | null, home: LatLng) => Boolean(place) && distanceBetween(place!.lat, place!.lng, home.lat, home.lng) < 500;

/**
 * Signs in at the backend first and then gives the app the same device ID and a signed-in profile,
 * so both sides agree on who is driving.
 */
async function signIn(app: App, deviceId: string): Promise<void> {
  const post = async (body: object) => {
    const address = `http://127.0.0.1:${app.backend.port}/api/korvel-tambo/driver-profile/signin`;
    return (await fetch(address, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) })).json();
  };
  await signInWithCode(post, 'ada@example.com', 'secret', deviceId);
  await app.store('kt_device_id', deviceId);
  await app.store('kt_user_profile', { email: 'ada@example.com', displayName: 'Ada', signedUp: true, signedIn: true });
}

/** Where "take me home" leads on a main app; null when there is no home. */
async function wayHome(app: App): Promise<LatLng | null> {
  // Remembers how much was said before, so that an answer from an earlier call can't be taken for
  // this one.
  const heard = app.heard.length;
  // `void` drops the promise, so the call returns without waiting for the navigation; the spoken
  // sentence tells the outcome instead.
  await app.page.evaluate(() => void (window.KT2 as unknown as MainApp).eyeNavigateTo('home'));
  const said = () => app.heard.slice(heard).find(({ text }) => /^(?:Starting route to Home|No home address saved yet)/.test(text))?.text;
  await app.until(() => said() !== undefined);
  return said()!.startsWith('No') ? null : app.page.evaluate(() => (window.KT2 as unknown as MainApp).routeGet().destination);
}

/**
 * A string is the address typed into the dialog after tapping Home, while `true` confirms the
 * removal. The answer is set before the tap, since the dialog may open at once.
 */
async function onProfile(app: App, answer: string | true): Promise<void> {
  await app.open('/korvel-tambo-shell/profile');
  const home = app.page.locator('.kt-place', { hasText: 'Home' });
  app.dialogs.answer(answer);
  await (answer === true ? home.getByLabel('Remove') : home).tap();
  await app.until(async () => (await app.stored('kt_outbox')) === null);
}

test('there is one Home, whichever app and phone it was set, changed or removed on last', async ({ app, otherPhone }) => {
  await signIn(app, 'ktd-abcdefgh-12345678');
  await signIn(otherPhone, 'ktd-hgfedcba-87654321');
  await app.open('/kt');
  await app.drive(standAt(FIRST, 2));
  await onProfile(app, ADDRESS);
  await otherPhone.open('/kt2');
  await otherPhone.drive(standAt(HERE, 2));
  expect(isAt(await wayHome(otherPhone), FIRST)).toBe(true);

  await otherPhone.page.evaluate(({ lat, lng }) => (window.KT2 as unknown as MainApp).store.saveHome({ address: '9 Mill Lane', lat, lng }), SECOND);
  await otherPhone.until(async () => (await otherPhone.stored('kt_outbox')) === null);
  await app.phone.moveTo(HERE);
  await enterDrive(app);
  await app.drive(standAt(HERE, 2));
  await findWays(app, 'home');
  expect(isAt(await app.page.evaluate(() => window.KTState!.voiceRouteDest!), SECOND)).toBe(true);

  // The other phone's page stays open meanwhile.
  await onProfile(app, ADDRESS);
  // This page was not opened again after the change, so an old Home still held in it would show up
  // here.
  expect(isAt(await wayHome(otherPhone), FIRST)).toBe(true);
  await otherPhone.page.evaluate(() => (window.KT2 as unknown as MainApp).store.removePlace('home'));
  await otherPhone.until(async () => (await otherPhone.stored('kt_outbox')) === null);
  await app.open('/kt');
  await app.drive(standAt(HERE, 2));
  expect(await wayHome(app)).toBeNull();
});
