/*
 * Checks signing in with a password and a mailed code, mostly through requests to a backend
 * started anew for each test. A test first saves profiles and places on some phones, then signs in
 * on one of them, and finally loads what each phone sees. Codes are read from the console output,
 * where the backend writes them in place of a mail, so the console spy has to be in place before a
 * code is asked for. When the backend needs to know whose a phone or a profile is, it answers with
 * a question, and the test sends the same request again with the answer added.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Answer, signInWithCode, startTestBackend } from '../test-backend.ts';
import { oneTimeCodes } from './one-time-codes.ts';

const email = 'ada@example.com';
const phone = 'ktd-the-first-phone';
const other = 'ktd-another-phone';
const stranger = 'ktd-a-stranger-here';

let backend: Awaited<ReturnType<typeof startTestBackend>>;
beforeEach(async () => {
  // Only Date is faked, so requests and real timers go on working. The clock stands still unless a
  // test moves it, which means that no pause or code runs out by itself.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'log').mockImplementation(() => {});
  backend = await startTestBackend();
});
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await backend.close();
});

const save = (deviceId: string, fields: object) => backend.ask('/driver-profile', { deviceId, ...fields });
const load = (deviceId: string) => backend.ask(`/driver-profile?deviceId=${deviceId}`);
const post = (body: object): Promise<Answer> => backend.ask('/driver-profile/signin', body);
/**
 * Sends no code, so it gets through only with a password that the account already has.
 */
const signIn = (password: string, deviceId = phone, address = email) => post({ email: address, password, deviceId });
/** The same for every address, whether it has an account or not. */
const REFUSED = { ok: false, codeRequired: true, message: expect.stringMatching(/^Enter the code from our mail to \S+ to make this password yours, or try your password again/) };
const prove = (password: string, deviceId = phone, address = email, answers?: object) => signInWithCode(post, address, password, deviceId, answers);
/** Has a code sent, and answers with it what the driver is asked. */
async function withCode(password: string, deviceId = phone) {
  // The empty code makes the backend send one, and the password given here is a mere placeholder.
  // The code is the last word of the last logged line, so it has to be read before anything else
  // is logged. The function returned can be called repeatedly with the same code, because a
  // question from the backend doesn't use it up.
  const log = vi.spyOn(console, 'log').mockReturnValue();
  await post({ email, password: '?', deviceId, code: '' });
  const code = /\S+$/.exec(log.mock.lastCall![0])![0];
  return (answers?: object) => post({ email, password, deviceId, code, ...answers });
}

test('a first password counts only with the code from the mail, and each code once', async () => {
  await save(phone, { firstName: 'Ada', email: 'Ada@Example.com', signedUp: true });
  // The sign-up has set no password, so neither the right address nor an invented code lets the
  // stranger in.
  expect(await signIn('secret', stranger)).toMatchObject(REFUSED);
  expect(await post({ email, password: 'stolen', deviceId: stranger, code: 'AAAAAAAA' })).toMatchObject({ ok: false, codeRequired: true });
  // The space before the password is part of it: the next line leaves it out and is refused. The
  // address was saved with capitals and is still found in small letters.
  expect(await prove(' secret', other, email, { isMine: true })).toMatchObject({ ok: true, profile: { deviceId: other, firstName: 'Ada', signedIn: true } });
  expect(await signIn('secret')).toMatchObject(REFUSED);
  expect(await signIn(' secret')).toMatchObject({ ok: true, profile: { deviceId: phone } });

  // From here on the codes are tested without the backend, since thousands of requests would take
  // too long and would meet other limits.
  const codes = oneTimeCodes();
  const log = vi.spyOn(console, 'log').mockClear();
  codes.send(email, 'home');
  const code = /\S+$/.exec(log.mock.lastCall![0])![0];
  // However many others ask, no code is forgotten, and nobody else's fits.
  for (let i = 0; i < 20_000; i++) codes.send(`stranger${i}@example.com`, `elsewhere ${i}`);
  // A hundred wrong tries must not use up the real code, or anybody could spoil it for the driver.
  for (let i = 0; i < 100; i++) expect(codes.redeem(email, 'WRONGONE')).toBe(false);
  expect(codes.redeem('eve@example.com', code)).toBe(false);
  // Small letters and spaces around the code are forgiven, as people type or paste it. The second
  // try fails because the first has used the code up.
  expect([codes.redeem(email, ` ${code.toLowerCase()} `), codes.redeem(email, code)]).toEqual([true, false]);
  codes.send(email, 'home');
  const late = /\S+$/.exec(log.mock.lastCall![0])![0];
  // One millisecond more than 20 minutes, after which a code must no longer count.
  vi.setSystemTime(Date.now() + 1_200_001);
  expect(codes.redeem(email, late)).toBe(false);
});

test('whoever asks for many codes buries no other, and each says whose it is', () => {
  // The spy is shared with the setup, so its calls are cleared for the count below to cover this
  // test alone.
  const log = vi.spyOn(console, 'log').mockClear();
  const codes = oneTimeCodes();
  for (let i = 0; i < 1000; i++) codes.send(`x${i}@example.com`, 'a hostile phone');
  // One asker gets 100 codes out of 1000 requests. The next send comes from another phone and
  // still goes through, so the limit belongs to the asker and not to everybody.
  expect(log).toHaveBeenCalledTimes(100);
  codes.send('\u001bda@example.com', 'another phone');
  for (let i = 0; i < 2; i++) codes.send('adele@example.com', null);
  // The log shows the first two characters and the last one before the @, with a control character
  // turned into a question mark. Three sends give two lines, because the second one for the same
  // address is not sent again.
  expect(log.mock.calls.slice(100).map(([line]) => /for (\S+),/.exec(line)![1])).toEqual(['?d…a@example.com', 'ad…e@example.com']);
});

test('an address without an account is told so only to who reads its mail', async () => {
  // Asked while nobody has used the address, and compared below with the answer after a profile
  // has named it. Any difference would tell a stranger which addresses are in use.
  const asked = await signIn('secret');
  await save(other, { email });
  expect(await signIn('secret', other)).toEqual(asked);
  expect(await prove('secret', phone, 'nobody@example.com')).toMatchObject({ ok: true, profile: { email: 'nobody@example.com', signedIn: true } });
});

test('wrong passwords lead to a pause, even all at once, but never keep the driver out', async () => {
  await save(phone, { email, signedUp: true });
  await prove('secret');
  const log = vi.spyOn(console, 'log').mockReturnValue();
  // Sent all at once, so that tries still being checked have to count as well. Five of the eight
  // are judged, and three are turned away.
  const tries = await Promise.all(Array.from({ length: 8 }, (_, i) => signIn(`guess ${i}`, stranger)));
  expect(tries.filter(({ message }) => message.startsWith('Too many attempts'))).toHaveLength(3);
  // During the pause even the right password is refused, on a phone that has made no wrong guess.
  // The way in is the code.
  expect(await signIn('secret', other)).toMatchObject({ ok: false, codeRequired: true, message: expect.stringContaining('Wait 10 minutes') });
  const [code] = /\S+$/.exec(log.mock.lastCall![0])!;
  expect(await post({ email, password: 'my new secret', deviceId: other, code })).toMatchObject({ ok: true });
  // The clock has not moved, so the pause can't have run out: the code has ended it, for the
  // stranger's phone too.
  expect(await signIn('my new secret', stranger)).toMatchObject({ ok: true });
  expect(await signIn('secret', stranger)).toMatchObject(REFUSED);

  // The answer got lost: the code is used up, but the password is the account's.
  expect(await post({ email, password: 'my new secret', deviceId: other, code })).toMatchObject({ ok: true });
  // The mail was read too late, or never came.
  expect(await post({ email, password: 'forgotten', deviceId: other, code: '' })).toMatchObject(REFUSED);
  // The used code passes only together with the password it has set. With another password it is
  // refused, and a fresh code is in the log.
  expect(await post({ email, password: 'secret', deviceId: other, code })).toMatchObject({ ok: false, codeRequired: true });
  const [newCode] = /\S+$/.exec(log.mock.lastCall![0])!;
  expect(newCode).not.toBe(code);
  expect(await post({ email, password: 'secret', deviceId: other, code: newCode })).toMatchObject({ ok: true });
});

test('a stranger who typed the address first neither replaces the profile nor sees anything of the account', async () => {
  await save(stranger, { firstName: 'Eve', bio: 'Was here first', email, signedUp: true });
  await save(phone, { firstName: 'Ada', email, signedUp: true });
  await backend.ask('/saved-places/save', { deviceId: phone, place: { type: 'home', address: '1 Willow Court' } });
  // Two profiles name the address, and the one on the phone that proves it becomes the account's,
  // although the stranger's is older.
  expect((await prove('secret')).profile).toMatchObject({ firstName: 'Ada' });
  expect((await load(phone)).profile).not.toHaveProperty('bio');

  // The stranger keeps the profile typed there but is not signed in, and the place saved on the
  // first phone doesn't show up.
  expect((await load(stranger)).profile).toMatchObject({ firstName: 'Eve', signedIn: false });
  const places = async (deviceId: string) => (await backend.ask(`/saved-places/list?deviceId=${deviceId}`)).places;
  expect(await places(stranger)).toEqual([]);
  await signIn('secret', other);
  expect(await places(other)).toMatchObject([{ type: 'home', address: '1 Willow Court' }]);
});

test('phones signed in to an account share its profile; a new driver on one of them starts with nothing of it', async () => {
  await save(phone, { firstName: 'Ada', email, signedUp: true });
  await prove('secret');
  await signIn('secret', other);
  await save(phone, { bio: 'Slowly', email, phone: '617' });
  expect(await save(other, {})).toMatchObject({ profile: { bio: 'Slowly' } });
  // The settings of one phone are those of the next one until it has its own.
  await save(phone, { navSettings: { laneGuidance: false, announceTraffic: false }, unsentFor: { navSettings: { laneGuidance: 0, announceTraffic: 0 } } });
  await save(other, { navSettings: { announceTraffic: true } });
  // The second phone has set only announceTraffic, so laneGuidance still comes from the first. Its
  // choice doesn't travel back, and the first phone keeps announceTraffic off.
  expect((await load(other)).profile.navSettings).toEqual({ laneGuidance: false, announceTraffic: true });
  expect((await load(phone)).profile.navSettings).toEqual({ laneGuidance: false, announceTraffic: false });

  // Signing up with another name and address takes this phone out of the account. The number saved
  // before must not pass to the new driver, and the first phone goes on as Ada.
  const { profile } = await save(other, { firstName: 'Bob', email: 'bob@example.com', signedUp: true });
  expect(profile).toMatchObject({ firstName: 'Bob', signedIn: false });
  expect(profile).not.toHaveProperty('phone');
  expect((await load(phone)).profile).toMatchObject({ firstName: 'Ada' });
});

const keepHome = (deviceId: string, address: string) => backend.ask('/saved-places/save', { deviceId, place: { type: 'home', address } });
/**
 * Takes the first place in the list, which is enough because these tests keep nothing but a home,
 * and gives undefined when there is none.
 */
const homeOf = async (deviceId: string) => (await backend.ask(`/saved-places/list?deviceId=${deviceId}`)).places[0]?.address;

/** What has happened on a phone before somebody signs in there. */
const BEFORE = {
  'is new': async () => {},
  'was used without a profile': () => keepHome(phone, 'a home'),
  'has a profile without an address': async () => {
    // An empty address contradicts nobody, so Dora, who has no account yet, gets the phone with
    // its profile and home. Bob has an account with a name of its own, and for him the phone is
    // somebody else's.
    await save(phone, { firstName: 'Dora', email: '', signedUp: true });
    await keepHome(phone, 'a home');
  },
  'another Bob signed up on': async () => {
    // The same first name as in Bob's account but another address. The name alone must not join
    // the two, so the table expects somebody else's phone.
    await save(phone, { firstName: 'Bob', email: 'old.bob@example.com', signedUp: true });
    await keepHome(phone, 'a home');
  },
  'Mum has named as hers': async () => {
    await save(phone, { displayName: 'Mum' });
    await keepHome(phone, 'a home');
  },
  'Ann signed up on': async () => {
    await save(phone, { firstName: 'Ann', email: 'ann@example.com', signedUp: true });
    await keepHome(phone, 'a home');
  },
  'Ann is signed in on': async () => {
    // The password has to be the one that the test builds from the name, because Ann signs in a
    // second time in her row of the table.
    await BEFORE['Ann signed up on']();
    await prove("ann's secret", phone, 'ann@example.com');
  },
};

/** Bob has an account and a home on a phone of his own; the others have neither, unless they come from here. */
test.each<[before: keyof typeof BEFORE, who: string, phoneIs: 'theirs' | "somebody else's", name?: string, home?: string]>([
  ['is new', 'bob', 'theirs', 'Bob', "Bob's home"],
  ['was used without a profile', 'bob', "somebody else's", 'Bob', "Bob's home"],
  ['was used without a profile', 'dora', 'theirs', undefined, 'a home'],
  ['has a profile without an address', 'dora', 'theirs', 'Dora', 'a home'],
  ['has a profile without an address', 'bob', "somebody else's", 'Bob', "Bob's home"],
  ['Ann signed up on', 'ann', 'theirs', 'Ann', 'a home'],
  ['Ann signed up on', 'bob', "somebody else's", 'Bob', "Bob's home"],
  ['Ann signed up on', 'dora', "somebody else's"],
  ['another Bob signed up on', 'bob', "somebody else's", 'Bob', "Bob's home"],
  ['Mum has named as hers', 'bob', "somebody else's", 'Bob', "Bob's home"],
  ['Ann is signed in on', 'ann', 'theirs', 'Ann', 'a home'],
  ['Ann is signed in on', 'bob', "somebody else's", 'Bob', "Bob's home"],
])('a phone that %s: when %s signs in, it is %s', async (before, who, phoneIs, name, home) => {
  // Bob's account has to exist before the phone gets its past, as several rows depend on whether
  // the person signing in has an account already.
  await save(other, { firstName: 'Bob', email: 'bob@example.com', signedUp: true });
  await prove("bob's secret", other, 'bob@example.com');
  await keepHome(other, "Bob's home");
  await BEFORE[before]();
  const earlier = { profile: (await load(phone)).profile?.firstName, home: await homeOf(phone) };

  // The answer that the phone is taken goes along in each row, but where the phone is theirs it
  // must have no effect. Otherwise the backend hands out a new id, and the home is read under that
  // one.
  const { profile, newId } = await prove(`${who}'s secret`, phone, `${who}@example.com`, { phone: 'taken' });
  expect([profile?.firstName, await homeOf(newId ?? phone)]).toEqual([name, home]);
  expect(newId === undefined).toBe(phoneIs === 'theirs');
  if (!newId) return;
  // Whoever had the phone keeps everything, and brings nothing into the other's account.
  expect({ profile: (await load(phone)).profile?.firstName, home: await homeOf(phone) }).toEqual(earlier);
  expect(await homeOf(other)).toBe("Bob's home");
});

test('an address that was mistyped at the sign-up is put right by who says that the phone is their own', async () => {
  await save(phone, { firstName: 'Ada', bio: 'Slowly', email: 'ada@exmaple.com', signedUp: true });
  await keepHome(phone, 'a home');
  const answer = await withCode('secret');
  // No account exists under the corrected address, hence the null, and the phone isn't in
  // anybody's account, so it can be theirs.
  expect(await answer()).toMatchObject({ ok: false, isOthers: { account: null, canBeTheirs: true }, message: expect.stringContaining('no account') });
  const { profile, newId } = await answer({ phone: 'own' });
  expect(profile).toMatchObject({ firstName: 'Ada', bio: 'Slowly', email, signedIn: true });
  expect([newId, await homeOf(phone)]).toEqual([undefined, 'a home']);
});

test.each(['', email])('another name on a phone, with the address "%s", is the driver\'s or somebody else\'s, as they say', async (address) => {
  await save(other, { firstName: 'Ann', email, signedUp: true });
  await prove('secret', other);
  const answer = (deviceId: string, whose?: string) => post({ email, password: 'secret', deviceId, phone: whose });
  await save(phone, { firstName: 'Annie', email: address, signedUp: true });
  await keepHome(phone, 'a home');
  // The same question comes for an empty address and for a matching one, because the names Ann and
  // Annie differ.
  expect(await answer(phone)).toMatchObject({ ok: false, isOthers: { account: 'Ann', canBeTheirs: true } });
  expect((await answer(phone, 'taken')).newId).toEqual(expect.any(String));
  expect(await homeOf(other)).toBeUndefined();
  // Works after the answer before it, since a taken phone leaves the records under the old id as
  // they were. Now the home moves into the account, while the account's name stays Ann.
  const { profile, newId } = await answer(phone, 'own');
  expect([profile?.firstName, newId, await homeOf(other)]).toEqual(['Ann', undefined, 'a home']);

  // What is in somebody's account can't be brought into another one.
  await save(stranger, { firstName: 'Bob', email: 'bob@example.com', signedUp: true });
  await prove("bob's secret", stranger, 'bob@example.com');
  expect(await answer(stranger, 'own')).toMatchObject({ ok: false, isOthers: { canBeTheirs: false } });
  expect((await load(stranger)).profile).toMatchObject({ firstName: 'Bob', signedIn: true });
});

test('nothing has changed before the driver has said whose the phone is', async () => {
  await save(phone, { firstName: 'Bob', email, signedUp: true });
  await prove('old secret');
  await save(other, { firstName: 'Ann', email: 'ann@example.com', signedUp: true });
  const answer = await withCode('new secret', other);
  // The code is right, but with the question open the password has not been replaced, as the old
  // one still works on the next line.
  expect(await answer()).toMatchObject({ ok: false, isOthers: { account: 'Bob' } });
  expect(await signIn('old secret')).toMatchObject({ ok: true });
  expect(await answer({ phone: 'taken' })).toMatchObject({ ok: true, newId: expect.any(String) });
  // Once the question is answered the new password counts, and the phone that used the old one is
  // signed out but keeps a profile.
  expect((await load(phone)).profile).toMatchObject({ signedIn: false });

  // Of a phone that was signed out only its own records tell whose it was.
  const lastEmail = 'carl@example.com';
  const askFor = (whose?: string) => post({ email, password: 'new secret', deviceId: stranger, lastEmail, phone: whose });
  // This phone has saved nothing, and the last address it names is not the account's. Saying that
  // it is their own therefore brings the question back, and only the other answer goes through.
  expect(await askFor('own')).toMatchObject({ ok: false, isOthers: { canBeTheirs: false } });
  expect((await askFor('taken')).newId).toEqual(expect.any(String));
});

test('nobody gets an address with which somebody of another name has signed up elsewhere, unless they say so', async () => {
  await save(other, { firstName: 'Dad', email, signedUp: true });
  await save(phone, { firstName: 'Mum', email: '', signedUp: true });
  const answer = await withCode('secret');
  expect(await answer()).toMatchObject({ ok: false, claim: 'Dad' });
  // Two questions come one after the other: first whether Dad's profile is theirs, then whose the
  // phone is, since Mum has signed up on it. Each request has to repeat the earlier answer.
  expect(await answer({ isMine: true })).toMatchObject({ ok: false, isOthers: { here: 'Mum', account: 'Dad' } });
  expect(await answer({ isMine: true, phone: 'taken' })).toMatchObject({ ok: true, newId: expect.any(String), profile: { firstName: 'Dad' } });
  expect((await load(phone)).profile).toMatchObject({ firstName: 'Mum', signedIn: false });
});

test('who proves an address is asked whether its profile is theirs, and can leave a stranger\'s', async () => {
  await save(stranger, { firstName: 'Eve', displayName: 'Evil Twin', email, signedUp: true });
  const answer = await withCode('secret');
  // The question shows the display name, which goes before the first name.
  expect(await answer()).toMatchObject({ ok: false, claim: 'Evil Twin' });
  // The address is proven all the same, so the account starts signed up but empty.
  const { profile } = await answer({ isMine: false });
  expect(profile).toMatchObject({ email, signedUp: true, signedIn: true });
  expect(profile).not.toHaveProperty('firstName');

  // The account has no name yet, and gets none from somebody else's phone.
  await save('ktd-the-phone-of-mum', { firstName: 'Mum', email: '', signedUp: true });
  expect(await signIn('secret', 'ktd-the-phone-of-mum')).toMatchObject({ ok: false, isOthers: { here: 'Mum', account: expect.any(String) } });

  // Signed up without knowing of the account.
  await save(other, { firstName: 'Ada', email, signedUp: true });
  // The nameless account takes the name from a phone that signed up with the same address, and the
  // next line finds it on the first phone too.
  expect((await signIn('secret', other)).profile).toMatchObject({ firstName: 'Ada', signedIn: true });
  expect((await load(phone)).profile).toMatchObject({ firstName: 'Ada' });
});

test('a new password signs all other phones out, the same one none', async () => {
  await save(phone, { firstName: 'Ada', email, signedUp: true });
  await prove('guessable');
  await signIn('guessable', stranger);
  const proveAnew = async (password: string, deviceId: string) => expect(await (await withCode(password, deviceId))()).toMatchObject({ ok: true });
  await keepHome(stranger, 'a home');
  // Proving the same password again with a code leaves the stranger's phone signed in. Only the
  // different one, two lines on, signs it out.
  await proveAnew('guessable', other);
  expect((await load(stranger)).profile).toMatchObject({ firstName: 'Ada', signedIn: true });
  await proveAnew('my new secret', phone);
  // What the account has stays in it, wherever it came from.
  expect(await homeOf(phone)).toBe('a home');
  expect(await homeOf(stranger)).toBeUndefined();
  // The phone never had a profile of its own, so nothing is left to load once it is out of the
  // account.
  expect(await load(stranger)).toEqual({ ok: true, found: false });
  expect((await load(phone)).profile).toMatchObject({ signedIn: true });
});

test("one phone's sign-ins keep nobody else's waiting", async () => {
  await save(phone, { email, signedUp: true });
  await prove('secret');
  const answered: string[] = [];
  const signInFrom = async (network: string) => {
    const reply = await backend.phone(phone, network).ask('/driver-profile/signin', { email, password: 'secret', deviceId: phone });
    answered.push(reply.ok ? network : reply.message);
  };
  // The modest network asks last, behind six requests of the greedy one. Its answer has to be
  // among the first three, so the networks must take turns.
  await Promise.all([...Array.from({ length: 6 }, () => signInFrom('greedy')), signInFrom('modest')]);
  expect(answered.indexOf('modest')).toBeLessThan(3);
  // A failed sign-in would add its message to the list, so two different entries mean that all
  // seven went through.
  expect(new Set(answered).size).toBe(2);
});
