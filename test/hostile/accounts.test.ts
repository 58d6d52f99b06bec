import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type Answer, signInWithCode, startTestBackend } from '../../backend/test-backend.ts';
import { ownTime, threadName } from '../kit/own-time.ts';

/** What somebody tries who knows no more of a driver than an e-mail address. */

const email = 'ada@example.com';
const folder = () => {
  const path = mkdtempSync(join(tmpdir(), 'accounts-'));
  onTestFinished(() => rmSync(path, { recursive: true }));
  return path;
};
const start = async (database = ':memory:') => {
  const backend = await startTestBackend({ database });
  const signIn = (body: object, headers = {}): Promise<Answer> => backend.ask('/driver-profile/signin', { deviceId: 'ktd-a-hostile-phone', ...body }, headers);
  return { ...backend, signIn, prove: (password: string, deviceId: string) => signInWithCode(signIn, email, password, deviceId, { phone: 'own' }) };
};

test('an account holds no more photos than one phone may keep, however many phones join it', async () => {
  const database = join(folder(), 'backend.sqlite');
  const { ask, prove, signIn, close } = await start(database);
  const photo = 'A'.repeat(1_450_000);
  for (let phone = 0; phone < 3; phone++) {
    const deviceId = `ktd-one-of-many-phones-${phone}`;
    for (let i = 0; i < 10; i++) expect(await ask('/garage', { deviceId, vehicle: { id: `${phone} ${i}`, photo } })).toEqual({ ok: true });
    if (phone) await signIn({ email, password: 'secret', phone: 'own', deviceId });
    else await prove('secret', deviceId);
  }
  const { vehicles } = await ask('/garage?deviceId=ktd-one-of-many-phones-0');
  expect(vehicles.map(({ id }: Answer) => id)).toEqual(Array.from({ length: 10 }, (_, i) => `2 ${i}`));
  expect(vehicles.every((vehicle: Answer) => vehicle.photo === photo)).toBe(true);
  await close();
  expect(new Database(database).prepare('SELECT TOTAL(LENGTH(fields)) FROM vehicles').pluck().get()).toBeLessThan(16_000_000);
});

test('the pause after wrong passwords outlasts a restart', async () => {
  const database = join(folder(), 'backend.sqlite');
  const before = await start(database);
  await before.prove('secret', 'ktd-the-phone-of-ada');
  for (let i = 0; i < 5; i++) await before.signIn({ email, password: `guess ${i}` });
  await before.close();
  const after = await start(database);
  expect(await after.signIn({ email, password: 'secret' })).toMatchObject({ ok: false, message: expect.stringContaining('Too many attempts') });
  await after.close();
});

test('nobody uses up the codes of an account or of a driver, from their own network or from their browser', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { ask, signIn, phone, prove, close } = await start();
  await prove('secret', 'ktd-the-phone-of-ada');
  await phone('ktd-the-phone-of-cem', '').drive({ lat: 42.36, lng: -71.06 });
  const log = vi.spyOn(console, 'log').mockReturnValue();
  for (let i = 0; i < 200; i++) await ask(`/driver-profile/by-email?email=invented${i}@example.com`);
  log.mockClear();
  await signIn({ email, password: 'forgotten' });
  await signIn({ email: 'cem@example.com', password: 'new', deviceId: 'ktd-the-phone-of-cem' });
  await signIn({ email: 'one.more@example.com', password: 'new' });
  expect(log.mock.calls.map(([line]) => /for (\S+),/.exec(line)![1])).toEqual(['ad…a@example.com', 'ce…m@example.com']);
  const fromElsewhere = { 'Sec-Fetch-Site': 'cross-site' };
  expect(await ask('/driver-profile/by-email?email=ben@example.com', undefined, fromElsewhere)).toMatchObject({ error: 'other_site' });
  expect(await signIn({ email: 'ben@example.com', password: 'a' }, fromElsewhere)).toMatchObject({ error: 'other_site' });
  await close();
});

test('sign-in tells nobody who has an account, by its words, its fields or its delay', async () => {
  const { signIn, prove, close } = await start();
  await prove('secret', 'ktd-the-phone-of-ada');
  const ask = async (address: string, more = {}) => {
    const begun = performance.now();
    const answer = await signIn({ email: address, password: 'a guess', ...more });
    return { ms: performance.now() - begun, answer: JSON.stringify(answer).replaceAll(address, 'somebody') };
  };
  // Whoever has no account waits as long as somebody else has, and here that is always the last one.
  const random = vi.spyOn(Math, 'random').mockReturnValue(0);
  onTestFinished(() => void random.mockRestore());
  const waits = { known: 0, unknown: 0 };
  for (const more of [{}, { code: '' }, { code: 'WRONGONE' }, {}, {}, {}]) {
    const [known, unknown] = [await ask(email, more), await ask('ben@example.com', more)];
    expect(known.answer).toBe(unknown.answer);
    waits.known += known.ms;
    waits.unknown += unknown.ms;
  }
  expect(waits.unknown / waits.known).toBeGreaterThan(0.5);
  await close();
});

test('whoever tries a hundred invented addresses at once keeps no neighbour from signing in', async () => {
  const { signIn, prove, close } = await start();
  await prove('secret', 'ktd-the-phone-of-ada');
  const clock = ownTime([threadName()]);
  const signInMs = async (deviceId: string) => {
    const begun = clock();
    expect(await signIn({ email, password: 'secret', deviceId })).toMatchObject({ ok: true });
    return clock() - begun;
  };
  const alone = await signInMs('ktd-another-phone-of-ada');
  const invented = Array.from({ length: 100 }, (_, i) => signIn({ email: `invented${i}@example.com`, password: 'x', deviceId: `ktd-an-invented-name-${i}` }));
  const waited = await signInMs('ktd-the-next-phone-of-ada');
  await Promise.all(invented);
  expect(waited).toBeLessThan(Math.max(3000, 30 * alone));
  await close();
});
