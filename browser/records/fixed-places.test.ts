/*
 * Checks that a driver's Home and Work come out the same on the phone and in the account, whatever
 * order changes and answers arrive in. Each test builds a phone with slowPhone: storage in a map,
 * a bare event target as window, and a fetch that delays requests to a test backend. A place is
 * changed through setHome or changePlaces, then sendWaiting or shareWithAccount carries it over.
 * What counts at the end is the backend's own list, often compared with the phone's.
 */
import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTestBackend } from '../../backend/test-backend.ts';
import { changeProfilePlace, ownPlace, profilePagePlaces } from './fixed-places.ts';
import { changePlaces, listedPlaces, placesOnPhone, shareWithAccount } from './one-page-places.ts';
import { waiting } from './outbox.ts';
import { locateOwnPlaces } from './place-position.ts';
import { sendWaiting } from './send-outbox.ts';

const HOME = { lat: 42.3601, lng: -71.0589, ts: Date.now(), accuracy: 5 };

/** A phone whose connection is slow at first, with a backend that goes by a clock of its own. */
async function slowPhone() {
  const backend = await startTestBackend();
  onTestFinished(() => backend.close());
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem(key: string, text: string) {
      // A full phone refuses only writes; what it already holds can still be read and removed.
      if (isFull) throw new Error('full');
      stored.set(key, text);
    },
    removeItem: (key: string) => stored.delete(key),
  });
  vi.stubGlobal('window', new EventTarget());
  // Taken before the stub replaces it, or the stub would call itself.
  const { fetch } = globalThis;
  onTestFinished(() => void vi.unstubAllGlobals());
  let delayMs = 100;
  let isFull = false;
  let page = 1;
  vi.stubGlobal('fetch', async (path: string, options: RequestInit) => {
    const ms = delayMs;
    // Only one request is slow: the delay is used up before the first await, so a request made
    // right afterwards overtakes this one.
    delayMs = 0;
    const askedOn = page;
    await setTimeout(ms);
    const answer = await fetch(new URL(path, backend.address('')), options);
    await setTimeout(ms);
    // An answer to a page that was left never arrives. Its promise is rejected only when the test
    // ends.
    return askedOn === page ? answer : new Promise((_, reject) => onTestFinished(() => reject(new Error('the page is gone'))));
  });
  const deviceId = 'ktd-abcdefgh-12345678';
  // With 21 characters it is long enough for getDeviceId to keep, so the phone and the backend
  // calls below mean the same driver.
  stored.set('kt_device_id', deviceId);
  return {
    store: (key: string, text: string) => void stored.set(key, text),
    fill: () => void (isFull = true),
    delayNext: (ms: number) => void (delayMs = ms),
    /** From another phone of the driver's. */
    saveElsewhere: (address: string, where = {}) => backend.ask('/saved-places/save', { deviceId, place: { type: 'home', address, ...where } }),
    setHome: (address: string) => changeProfilePlace('home', { label: 'Home', address, from: HOME }),
    /** For another page, which sends what is left. The backend has the first address by then. */
    async leave() {
      // The slow request takes 100 ms each way: after 110 ms the backend has it, but its answer is
      // still under way.
      await setTimeout(110);
      page += 1;
      window.dispatchEvent(new Event('pagehide'));
      // The next page starts with fresh modules, so it knows only what storage holds. The import
      // has to come after this.
      vi.resetModules();
      const { sendWaiting } = await import('./send-outbox.ts');
      await sendWaiting('profile place', 'home');
    },
    home: async () => (await backend.ask(`/saved-places/list?deviceId=${deviceId}`)).places[0],
  };
}

test('an address and where it is are both kept, though the first took longer on its way', async () => {
  const { setHome, home } = await slowPhone();
  setHome('472 Willow Court, Marlport');
  await sendWaiting('profile place', 'home');
  // One digit means within 0.05 degrees, here about 42.31 to 42.41.
  expect(await home()).toMatchObject({ address: '472 Willow Court, Marlport', lat: expect.closeTo(HOME.lat, 1) });
});

test.each(['stays on the page', 'leaves before the answer'])('an address that is corrected while it is on its way stays so for who %s', async (how) => {
  const { setHome, leave, home } = await slowPhone();
  setHome('472 Willow Cuort');
  const sending = sendWaiting('profile place', 'home');
  // Who leaves never awaits this promise, and its late rejection would otherwise count as
  // unhandled. Who stays still sees a failure, since the await is on the original.
  sending.catch(() => {});
  // Well within the first 100 ms, so the misspelt address hasn't reached the backend when it is
  // corrected.
  await setTimeout(20);
  setHome('472 Willow Court, Marlport');
  await (how.startsWith('stays') ? sending : leave());
  expect(await home()).toMatchObject({ address: '472 Willow Court, Marlport', lat: expect.closeTo(HOME.lat, 1) });
});

test('a phone that a new password has signed out leads nobody home, and one without an answer its driver', async () => {
  const { setHome, store } = await slowPhone();
  setHome('472 Willow Court, Marlport');
  store('kt_user_profile', '{"signedIn":true}');
  expect(await ownPlace('home')).toBeNull();
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')));
  expect(await ownPlace('home')).toMatchObject({ address: '472 Willow Court, Marlport' });
});

const inList = (address: string) => ({ id: 'home', type: 'home', icon: '🏠', name: 'Home', address, lat: null, lng: null, createdAt: new Date().toISOString() });
/**
 * One change that fails doesn't keep the others from being sent.
 */
const sendAll = () => Promise.allSettled(waiting().map(({ kind, of }) => sendWaiting(kind, of)));

test.each([
  ['changed', [inList('9 Mill Lane')], '9 Mill Lane'],
  ['removed', [], undefined],
])('a Home that was set on the profile and then %s in the one-page app, both offline, stays so', async (_, later, address) => {
  const { setHome, home } = await slowPhone();
  setHome('472 Willow Court, Marlport');
  // Gives the two changes different times in milliseconds, so that one is clearly the later.
  await setTimeout(5);
  changePlaces(later);
  await sendAll();
  await shareWithAccount();
  expect([(await home())?.address, placesOnPhone()[0]?.address]).toEqual([address, address]);
});

test('a Home saved without its town by who stands there gets it with its position, on the phone as well', async () => {
  const { setHome, home } = await slowPhone();
  changePlaces([inList('9 Mill Lane')]);
  await sendAll();
  setHome('472 Willow Court');
  await Promise.all([sendAll(), shareWithAccount()]);
  await shareWithAccount();
  const whole = { address: '472 Willow Court, Marlport', lat: expect.closeTo(HOME.lat, 1) };
  expect([await home(), placesOnPhone()[0], (await profilePagePlaces())[0]]).toMatchObject([whole, whole, whole]);
});

test('a phone without room leads to the Home that the account has, and a slow answer holds nobody up who has one', async () => {
  const { saveElsewhere, fill, delayNext } = await slowPhone();
  await saveElsewhere('9 Mill Lane', HOME);
  await shareWithAccount();
  await saveElsewhere('4 Oak Road', HOME);
  // From here the phone can't store 4 Oak Road, so that address can only come from the backend's
  // answer.
  fill();
  expect(await ownPlace('home')).toMatchObject({ address: '4 Oak Road' });
  // Two seconds each way make four, so an answer within three shows that the phone's own 9 Mill
  // Lane was used without waiting for the end.
  delayNext(2000);
  const askedAt = Date.now();
  expect(await ownPlace('home')).toMatchObject({ address: '9 Mill Lane' });
  expect(Date.now() - askedAt).toBeLessThan(3000);
});

test('a Home that another phone has saved without its position is found here, also where both have met before', async () => {
  const { saveElsewhere, home } = await slowPhone();
  // Gives phone and account a common state first, so the address saved next arrives as a later
  // change.
  await shareWithAccount();
  await saveElsewhere('472 Willow Court, Marlport');
  await locateOwnPlaces(HOME);
  await sendAll();
  expect(await home()).toMatchObject({ lat: expect.closeTo(HOME.lat, 1) });
});

test('what earlier versions kept elsewhere is taken over before anything changes it', async () => {
  const { setHome, store } = await slowPhone();
  // The older form lists longitude first, so 42 is the latitude. It must be stored before setHome,
  // as the takeover happens only once.
  store('kt_saved_work', '{"name":"Mill","center":[-71,42]}');
  setHome('472 Willow Court, Marlport');
  expect(listedPlaces()).toMatchObject([{ type: 'home' }, { type: 'work', name: 'Mill', lat: 42 }]);
});
