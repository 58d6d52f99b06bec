/*
 * Takes the contact row of the profile page through its outcomes in one long test: no plugin,
 * permission refused, a sync, a garbled answer and a request that hangs. `call` puts two drivers
 * into the backend, and `tap` presses the button and answers the text it ends on. The steps share
 * one page and one list of received requests, so their order matters.
 */
import { expect } from 'vitest';
import { type App, test } from '../kit/test.ts';

const PROFILE = '/korvel-tambo-shell/profile';
const DRIVER = 'ktd-abcdefgh-12345678';

const call = async ({ backend }: App, path: string, body: object) =>
  fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });

async function tap({ page }: App): Promise<string> {
  await page.tap('#syncContacts');
  // The button is enabled again once a sync is over, so the text read next is the result and not
  // one shown on the way.
  await page.locator('#syncContacts:enabled').waitFor();
  return page.innerText('#syncContactsStatus');
}

test('friends among the contacts are found by hashes of their numbers', async ({ app }) => {
  const { page } = app;
  await call(app, '/driver-profile', { deviceId: DRIVER, displayName: 'Ada', signedUp: true });
  await call(app, '/driver-profile', { deviceId: 'ktd-friend-12345678', displayName: 'Ben', phone: '+1 (617) 555-0101' });
  await app.store('kt_device_id', DRIVER);
  await app.store('kt_user_profile', { displayName: 'Ada', signedUp: true });
  await app.open(PROFILE);
  expect(await page.innerText('#syncContactsStatus')).toBe('Tap to sync');
  expect(await tap(app)).toBe('Not available on this device');
  await page.locator('#syncContacts').scrollIntoViewIfNeeded();
  await app.screenshot('profile-contacts');

  // The native shell around the page, first with a driver who says no.
  await page.evaluate(() => {
    const answers = ['denied', 'granted'];
    // Three spellings of one number, a British number, 911 and an entry without a number must
    // leave two rows to send. The friend registered the same number in yet another spelling, so a
    // match needs both sides to bring it to one form before hashing.
    const contacts = [
      { name: { display: 'Ben' }, phones: [{ number: '617.555.0101' }, { number: '1 617 555 0101' }] },
      { name: {}, phones: [{ number: '6175550101' }, { number: '+44 20 7946 0000' }, { number: '911' }, {}] },
      {},
    ];
    const Contacts = {
      checkPermissions: async () => ({ contacts: 'prompt' }),
      requestPermissions: async () => ({ contacts: answers.shift() ?? 'granted' }),
      getContacts: async () => ({ contacts }),
    };
    window.Capacitor = { Plugins: { Contacts } };
  });
  expect(await tap(app)).toBe('Permission denied');
  expect(await tap(app)).toBe('2 synced, 1 on Korvel Tambo');
  // One request in all: neither the tap without a plugin nor the refused one may send anything.
  const sent = app.backend.faults.received.filter(({ path }) => path === '/contacts/sync').map(({ body }) => body);
  const phoneHash = expect.stringMatching(/^[0-9a-f]{64}$/);
  expect(sent).toEqual([{ deviceId: DRIVER, contacts: [{ name: 'Ben', phoneHash }, { name: '', phoneHash }] }]);

  app.backend.faults.set('/contacts/sync', { garbled: true });
  expect(await tap(app)).toBe('Sync failed');

  // A signal that dies on the way doesn't hold the row for ever.
  app.backend.faults.set('/contacts/sync', { hang: true });
  await page.tap('#syncContacts');
  await app.until(() => page.isEnabled('#syncContacts'), 70);
  expect(await page.innerText('#syncContactsStatus')).toBe('Sync failed');
});
