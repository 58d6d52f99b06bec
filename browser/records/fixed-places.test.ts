import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTestBackend } from '../../backend/test-backend.ts';
import { changeProfilePlace, ownPlace } from './fixed-places.ts';
import { sendWaiting } from './send-outbox.ts';

const HOME = { lat: 42.3601, lng: -71.0589 };

/** A phone whose connection is slow at first, with a backend that goes by a clock of its own. */
async function slowPhone() {
  const backend = await startTestBackend();
  onTestFinished(() => backend.close());
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  });
  vi.stubGlobal('window', new EventTarget());
  const { fetch } = globalThis;
  onTestFinished(() => void vi.unstubAllGlobals());
  let delayMs = 100;
  let page = 1;
  vi.stubGlobal('fetch', async (path: string, options: RequestInit) => {
    const ms = delayMs;
    delayMs = 0;
    const askedOn = page;
    await setTimeout(ms);
    const answer = await fetch(new URL(path, backend.address('')), options);
    await setTimeout(ms);
    return askedOn === page ? answer : new Promise(() => {});
  });
  const deviceId = 'ktd-abcdefgh-12345678';
  stored.set('kt_device_id', deviceId);
  return {
    store: (key: string, text: string) => void stored.set(key, text),
    setHome: (address: string) => changeProfilePlace('home', { label: 'Home', address, from: HOME }),
    /** For another page, which sends what is left. The backend has the first address by then. */
    async leave() {
      await setTimeout(110);
      page += 1;
      window.dispatchEvent(new Event('pagehide'));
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
  expect(await home()).toMatchObject({ address: '472 Willow Court, Marlport', lat: expect.closeTo(HOME.lat, 1) });
});

test.each(['stays on the page', 'leaves before the answer'])('an address that is corrected while it is on its way stays so for who %s', async (how) => {
  const { setHome, leave, home } = await slowPhone();
  setHome('472 Willow Cuort');
  const sending = sendWaiting('profile place', 'home');
  await setTimeout(20);
  setHome('472 Willow Court, Marlport');
  await (how.startsWith('stays') ? sending : leave());
  expect(await home()).toMatchObject({ address: '472 Willow Court, Marlport', lat: expect.closeTo(HOME.lat, 1) });
});

test('a phone that a new password has signed out leads nobody home, and one without an answer its driver', async () => {
  const { setHome, store } = await slowPhone();
  setHome('472 Willow Court, Marlport');
  store('kt_user_profile', '{"signedIn":true}');
  await expect(ownPlace('home')).rejects.toThrow('signed out');
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')));
  expect(await ownPlace('home')).toMatchObject({ address: '472 Willow Court, Marlport' });
});
