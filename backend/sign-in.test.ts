/*
 * These tests drive sign-in over HTTP against a backend that is started anew for each test. Codes
 * are never returned in a reply, so the helpers fish them out of the silenced console log. Only
 * the clock's date is faked, which lets a test jump over a pause while requests and timers run as
 * usual. Within a test the steps build on each other: who has proven an address, and how many
 * tries are used, carries over from call to call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Backend, startBackend } from './server.ts';

const email = 'ada@example.com';
const phone = 'ktd-the-first-phone';
const other = 'ktd-another-phone';

let backend: Backend;
let log: ReturnType<typeof vi.spyOn>;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  log = vi.spyOn(console, 'log').mockImplementation(() => {});
  backend = await startBackend();
});
afterEach(async () => {
  vi.useRealTimers();
  log.mockRestore();
  await backend.close();
});

async function post(path: string, body: unknown) {
  const headers = { 'Content-Type': 'application/json' };
  const address = `http://127.0.0.1:${backend.port}/api/korvel-tambo/driver-profile${path}`;
  return (await fetch(address, { method: 'POST', headers, body: JSON.stringify(body) })).json();
}
const save = (deviceId: string, fields: object) => post('', { deviceId, ...fields });
const signIn = (password: string, deviceId = phone, address = email) => post('/signin', { email: address, password, deviceId });
/**
 * Reads only the latest log call, so ask for it after a code was sent and before anything else is
 * logged. Without six digits there, the match is null and the test fails here.
 */
const sentCode = () => /\d{6}/.exec(String(log.mock.calls.at(-1)))![0];
/**
 * Still six digits, so that the endpoint takes it for a code and not for a password.
 */
const wrongCode = () => (sentCode() === '000000' ? '111111' : '000000');

/**
 * Walks through all three goes: the first call has a code sent, the second redeems it, the third
 * makes the password the account's. It needs a saved profile with the address and no password yet.
 */
async function setPassword(password: string, deviceId = phone) {
  await signIn(password, deviceId);
  await signIn(sentCode(), deviceId);
  return signIn(password, deviceId);
}

test('a first password counts only on the phone that proved the address, and is never the code', async () => {
  await save(phone, { firstName: 'Ada', email: 'Ada@Example.com', signedUp: true });
  expect(await signIn('secret', other)).toMatchObject({ ok: false, message: expect.stringContaining(`6-digit code to ${email}`) });
  expect(await signIn(wrongCode(), other)).toMatchObject({ ok: false, message: expect.stringContaining('not right') });
  const code = sentCode();
  // The proof outlasts the first press, so the second gets the same answer instead of turning the
  // code into the password.
  for (let press = 0; press < 2; press++) expect(await signIn(code, other)).toMatchObject({ ok: false, message: expect.stringContaining('confirmed') });
  expect(await signIn('stolen', 'ktd-somebody-else')).toMatchObject({ ok: false });
  // The space counts: the password is kept as typed, which is why 'secret' without it is wrong on
  // the next line.
  expect(await signIn(' secret', other)).toMatchObject({ ok: true, profile: { deviceId: other, firstName: 'Ada', signedUp: true } });
  expect(await signIn('secret')).toMatchObject({ ok: false, message: 'Wrong password. Try again.' });
  expect(await signIn(' secret')).toMatchObject({ ok: true, profile: { deviceId: phone } });
});

test('an address without an account is told so only to who reads its mail', async () => {
  const asked = await signIn('secret');
  await save(other, { email });
  expect(await signIn('secret', other)).toEqual(asked);
  expect(await signIn('secret', phone, 'nobody@example.com')).toMatchObject({ error: asked.error });
  expect(await signIn(sentCode(), phone, 'nobody@example.com')).toMatchObject({ ok: false, message: expect.stringContaining('no account') });
});

test('wrong passwords and codes lead to a pause, even when they come all at once', async () => {
  await signIn('secret');
  for (let i = 0; i < 5; i++) await signIn(wrongCode());
  expect(await signIn(sentCode())).toMatchObject({ message: expect.stringContaining('Wait 10 minutes') });
  // One millisecond more than the ten minutes of the pause.
  vi.setSystemTime(Date.now() + 600_001);

  await save(phone, { email });
  await setPassword('secret');
  // Tries are counted before the password is checked, so of eight at once five are found wrong and
  // three are turned away unchecked.
  const tries = await Promise.all(Array.from({ length: 8 }, (_, i) => signIn(`guess ${i}`, other)));
  expect(tries.filter(({ message }) => message === 'Wrong password. Try again.')).toHaveLength(5);
  expect(await signIn('secret', other)).toMatchObject({ message: expect.stringContaining('Wait 10 minutes') });
  vi.setSystemTime(Date.now() + 600_001);
  expect(await signIn('secret', other)).toMatchObject({ ok: true });
});

test('phones signed in to an account share its profile; others with its address, or a new driver, stay apart', async () => {
  const stranger = 'ktd-a-stranger-here';
  await save(stranger, { firstName: 'Ada', email });
  await setPassword('secret');
  await signIn('secret', other);
  await save(phone, { bio: 'Slowly', email });
  expect(await save(other, {})).toMatchObject({ profile: { bio: 'Slowly' } });
  expect((await save(stranger, { firstName: 'Eve' })).profile).not.toHaveProperty('bio');

  await save(other, { firstName: 'Bob', email: 'bob@example.com' });
  // This phone never sent a first name: 'Ada' comes from the account, and Bob's new address took
  // the other phone out of it.
  expect(await save(phone, {})).toMatchObject({ profile: { firstName: 'Ada' } });
});
