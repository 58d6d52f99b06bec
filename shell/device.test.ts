/*
 * Exercises KTDevice against a stubbed `localStorage` and a stubbed `fetch`, so that stored
 * records and requests can be checked directly. Most replies come from the `replies` table, which
 * a test fills before it calls the device. The recovery test instead passes requests on to a real
 * backend on a local port. The setup before each test empties the storage and the recorded calls,
 * but `replies` and a changed `ask` implementation carry over.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startBackend } from '../backend/server.ts';
import { KTDevice } from './device.ts';

/**
 * Taken while the module loads, before the setup puts the stub in its place; the recovery test
 * needs it to reach its server.
 */
const realFetch = fetch;

const stored = new Map<string, string>();
let storageWorks = true;
/** What the backend answers, by method and path. */
let replies: Record<string, unknown> = {};
/**
 * An address without a reply rejects as a lost connection would.
 */
const ask = vi.fn((address: string, { method = 'GET' }: RequestInit = {}) => {
  // The key is the method, a space and what follows "/driver-profile" without the query, so a
  // plain load is "GET " with nothing after the space.
  const reply = replies[`${method} ${address.split('?')[0]!.split('/driver-profile')[1]}`];
  return reply ? Promise.resolve(Response.json(reply)) : Promise.reject(new Error('offline'));
});

beforeEach(() => {
  stored.clear();
  // Forgets the calls but not the implementation, so `sentBody(0)` is the first request of the
  // current test.
  ask.mockClear();
  storageWorks = true;
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // Reads the flag at each call, so a test can block the storage halfway through.
  const attempt = <T>(work: () => T) => {
    if (!storageWorks) throw new Error('blocked');
    return work();
  };
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => attempt(() => stored.get(key) ?? null),
    setItem: (key: string, text: string) => attempt(() => stored.set(key, text)),
  });
  vi.stubGlobal('fetch', ask);
});

const sentBody = (call: number) => JSON.parse(String(ask.mock.calls[call]![1]!.body)) as Record<string, unknown>;

test('an identity is made once, and any long enough one is kept', () => {
  const id = KTDevice.getDeviceId();
  expect(id).toMatch(/^ktd-[0-9a-z]{8}-[0-9a-z]{8}$/);
  expect(KTDevice.getDeviceId()).toBe(id);
  // Sixteen characters are just enough for a stored identity to be kept; the fifteen below get it
  // replaced.
  stored.set('kt_device_id', 'sixteen-letters!');
  expect(KTDevice.getDeviceId()).toBe('sixteen-letters!');
  stored.set('kt_device_id', 'fifteen-letters');
  expect(KTDevice.getDeviceId()).toMatch(/^ktd-/);
  storageWorks = false;
  expect(KTDevice.getDeviceId()).toMatch(/^ktd-fallback-/);
  // With the storage blocked nothing can be remembered, so two calls give two identities.
  expect(KTDevice.getDeviceId()).not.toBe(KTDevice.getDeviceId());
});

test('a load brings the profile up to date and keeps what only this device knows', async () => {
  stored.set('kt_user_profile_v1', '{"firstName":"Ada","phone":"555","displayName":"Old"}');
  // Without a found profile the load answers null and leaves the stored record as it was.
  replies = { 'GET ': { ok: true, found: false } };
  expect(await KTDevice.loadFromBackend()).toBeNull();
  expect(stored.get('kt_user_profile_v1')).toContain('Old');

  replies = { 'GET ': { ok: true, found: true, profile: { displayName: 'Ada L', avatarUrl: '/a.png', avatarBase64: 'data:a' } } };
  await KTDevice.loadFromBackend();
  // The shared record is merged: the name and phone that the reply lacks stay, while the display
  // name is overwritten.
  expect(JSON.parse(stored.get('kt_user_profile_v1')!)).toMatchObject({ firstName: 'Ada', phone: '555', displayName: 'Ada L', avatar: '/a.png' });
  // The page's own record is built from the reply alone here, so the first name is empty although
  // the shared record has one.
  expect(JSON.parse(stored.get('kt_user_profile')!)).toMatchObject({ firstName: '', displayName: 'Ada L', avatar: '/a.png', signedUp: false });
});

test('a reply from before the sign-in signs nobody out', async () => {
  stored.set('kt_user_profile', '{"displayName":"Ada","signedUp":true}');
  const reply = { ok: true, found: true, profile: { displayName: 'Ada', signedIn: false } };
  replies = { 'GET ': reply };
  // The sign-in lands while the request is under way: the load began signed out, so the "signed
  // out" in this reply is stale and gets dropped.
  ask.mockImplementationOnce(async () => {
    stored.set('kt_user_profile', '{"displayName":"Ada","signedUp":true,"signedIn":true}');
    return Response.json(reply);
  });
  await KTDevice.loadFromBackend();
  expect(JSON.parse(stored.get('kt_user_profile')!)).toMatchObject({ signedIn: true });
  // This time the driver was signed in before the question was asked, so the same reply counts.
  await KTDevice.loadFromBackend();
  expect(JSON.parse(stored.get('kt_user_profile')!)).toMatchObject({ signedIn: false, wasSignedIn: true });
});

test('a save sends the given fields and settings, and resolves null when it failed', async () => {
  replies = { 'POST ': { ok: true, profile: { displayName: 'Ada' } } };
  expect(await KTDevice.saveToBackend({ displayName: 'Ada', deviceId: 'another' }, null, { avoidTolls: true })).toEqual({ displayName: 'Ada' });
  // The given identity replaces the device's own because the profile is spread after it, and the
  // null eye settings are left out of the body.
  expect(sentBody(0)).toEqual({ displayName: 'Ada', deviceId: 'another', navSettings: { avoidTolls: true } });
  replies = { 'POST ': { ok: false, error: 'full' } };
  expect(await KTDevice.saveToBackend({})).toBeNull();
  // An empty table makes the request itself reject, whereas the case above is a reply that says
  // no.
  replies = {};
  expect(await KTDevice.saveToBackend({})).toBeNull();
});

test('recovery proves the address with the code sent to it, and only succeeds once this device is linked', async () => {
  const backend = await startBackend();
  onTestFinished(() => backend.close());
  const origin = `http://127.0.0.1:${backend.port}`;
  // The device asks for paths without a host, which the real `fetch` needs here.
  ask.mockImplementation((address, options) => realFetch(origin + address, options));
  const email = 'ada@example.com';
  // Creates the profile under another identity, as if it came from a different phone.
  await KTDevice.saveToBackend({ deviceId: 'the-lost-phone-1', displayName: 'Ada', email });
  const newId = KTDevice.getDeviceId();

  expect(await KTDevice.recoverByEmail(email)).toBeNull();
  // The backend runs in this process, so its code is read from the silenced console: the last word
  // of the newest matching line.
  const code = () => /\S+$/.exec(vi.mocked(console.log).mock.calls.findLast(([line]) => String(line).includes('one-time code'))![0])![0];
  // Even the right code must give null while the backend refuses, and the load below shows that
  // this device was given no profile.
  backend.faults.set('/driver-profile', { refuse: 'full' }, 1);
  expect(await KTDevice.recoverByEmail(email, code())).toBeNull();
  expect(await KTDevice.loadFromBackend()).toBeNull();

  // Asks for a new code, which `code()` then finds as the latest one logged.
  await KTDevice.recoverByEmail(email);
  expect(await KTDevice.recoverByEmail(email, code())).toMatchObject({ displayName: 'Ada' });
  expect(await KTDevice.loadFromBackend()).toMatchObject({ displayName: 'Ada', deviceId: newId });
  // The code travels in a header, so it must not turn up in a requested address.
  expect(ask.mock.calls.map(([address]) => address).join()).not.toContain(code());
});
