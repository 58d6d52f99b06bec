/*
 * Plays out stories of drivers with one or more phones against a running backend, and checks what
 * each phone sees afterwards. `phone` gives an object that acts as an app's page does: it asks
 * under its current id, and goes on with another one when a sign-in answers with it. `connect` and
 * `adaAndBen` build the common starting point from such phones. The stories turn on the order of
 * steps: what was kept before a sign-in, while signed out or after a new password decides what the
 * account has in the end.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openDatabase } from '../database.ts';
import { type Answer, signInWithCode, startTestBackend } from '../test-backend.ts';

const email = 'ada@example.com';
/**
 * Replaced before each test. `phone` reads it as a default at the moment of the call, so phones
 * have to be made inside a test.
 */
let backend: Awaited<ReturnType<typeof startTestBackend>>;
beforeEach(async () => {
  backend = await startTestBackend();
});
afterEach(() => backend.close());

/** A phone whose page takes over the identity that an answer gives it. */
function phone(name: string, { ask, phone } = backend) {
  let id = `ktd-phone-of-${name}`;
  // `id` is read with each request, so what is asked after a sign-in already goes out under the
  // new identity.
  const asked = (path: string, body?: object): Promise<Answer> => phone(id).ask(path, body && { deviceId: id, ...body });
  const took = (reply: Answer) => {
    id = reply.newId ?? reply.renewedId ?? id;
    return reply;
  };
  // `answers` is spread last, so a test can override `canRenew` as well as add what a page would
  // ask its driver.
  const page = (answers: object) => (body: object) => ask('/driver-profile/signin', { ...body, canRenew: true, ...answers });
  const listed = async (path: string, list: string, field: string): Promise<string[]> => (await asked(path))[list].map((item: Answer) => item[field]);
  return {
    id: () => id,
    ask: asked,
    /** As a copy of this phone does, made now. */
    copy: () => {
      // Fixed now: when the phone itself is given a new id later, the copy stays with the old one.
      const copied = id;
      return (path: string) => phone(copied).ask(path);
    },
    signUp: (firstName: string, address = '') => asked('/driver-profile', { firstName, displayName: firstName, email: address, signedUp: true, phone: '617 555 0100' }),
    signIn: async (password: string, answers = {}) => took(await page(answers)({ email, password, deviceId: id })),
    prove: async (password: string, answers = {}) => took(await signInWithCode(page(answers), email, password, id, { isMine: true, phone: 'own' })),
    keepHome: (address: string) => asked('/saved-places/save', { place: { type: 'home', address } }),
    home: async () => (await listed(`/saved-places/list?deviceId=${id}`, 'places', 'address'))[0],
    name: async () => (await asked(`/driver-profile?deviceId=${id}`)).profile?.displayName,
    contacts: () => listed('/connections/contacts', 'contacts', 'displayName'),
    messages: () => listed('/tambo-messages-all', 'messages', 'body'),
    // The feed has to show a driver's own posts under the id of the phone that asks, even if
    // another of their phones wrote them; otherwise this counts none.
    ownPosts: async () => (await asked('/ride-posts-feed')).posts.filter(({ posterId }: Answer) => posterId === id).length,
    // Goes to the first contact. A phone without contacts sends no `receiverId` at all, and its
    // message is refused.
    write: async (body: string) => asked('/tambo-messages', { receiverId: (await listed('/connections/contacts', 'contacts', 'deviceId'))[0], body }),
  };
}

const CROSSING = { lat: 42.36, lng: -71.06 };
/** How many are shown that only who reported them sees. */
const ownSigns = async ({ ask }: ReturnType<typeof phone>) =>
  (await ask(`/road/traffic-controls?lat=${CROSSING.lat}&lng=${CROSSING.lng}&radius=1`)).controls.length;

async function connect(one: ReturnType<typeof phone>, other: ReturnType<typeof phone>) {
  await other.ask('/ride-posts', { caption: 'Fog' });
  // The post before this is there only to make the other driver's public id known. The first entry
  // is taken, so this counts on the feed to begin with the newest post.
  const [{ posterId }] = (await one.ask('/ride-posts-feed')).posts;
  await one.ask('/connections', { targetId: posterId });
  const [{ connectionId }] = (await other.ask('/connections/incoming')).requests;
  await other.ask(`/connections/${connectionId}/accept`, {});
}

/** Ada, with a home, a contact, messages and a post on a phone that has just been signed in. */
async function adaAndBen() {
  const [ada, ben] = [phone('ada'), phone('ben')];
  await ada.signUp('Ada', email);
  await ben.signUp('Ben');
  await ada.keepHome('1 Elm Street');
  await ada.ask('/road/traffic-controls/report', { ...CROSSING, type: 'railroad_crossing' });
  await connect(ben, ada);
  await ada.write('Hi Ben');
  // Comes last on purpose: all of the above was kept by a phone outside any account, and joining
  // has to carry it over.
  await ada.prove('secret');
  return { ada, ben };
}

test('a driver who goes on with a new phone only has everything there, and friends reach it', async () => {
  const { ben } = await adaAndBen();
  const fresh = phone('ada-now');
  await fresh.signIn('secret');
  // Ben's connection was made with the public id that Ada had before she signed in, and must still
  // lead to her on a phone that he has never met.
  await ben.write('Hi Ada');
  expect([await fresh.home(), await fresh.contacts(), await fresh.messages(), await fresh.ownPosts()]).toEqual(['1 Elm Street', ['Ben'], ['Hi Ben', 'Hi Ada'], 1]);
  expect([await ownSigns(fresh), await ownSigns(ben)]).toEqual([1, 0]);
});

test('a lost phone has nothing and writes nothing once the driver has set a new password, and neither has a copy of the own one', async () => {
  const { ada: lost, ben } = await adaAndBen();
  const own = phone('ada-now');
  await own.signIn('secret');
  const copy = own.copy();
  // The new password signs out her other phones and gives this one a new identity, so the copy is
  // left with an id that no longer opens anything.
  await own.prove('new secret');
  await ben.write('The door code is 1234');
  expect([await lost.home(), await lost.messages(), (await lost.write('It is me')).ok]).toEqual([undefined, [], false]);
  expect((await copy('/tambo-messages-all')).messages).toEqual([]);
  expect([await own.home(), await own.messages()]).toEqual(['1 Elm Street', ['Hi Ben', 'The door code is 1234']]);
});

test('a phone that never heard its new identity gets another one for the same code', async () => {
  const ada = phone('ada');
  await ada.signUp('Ada', email);
  await ada.keepHome('1 Elm Street');
  const copy = ada.copy();
  const log = vi.spyOn(console, 'log').mockReturnValue();
  await ada.signIn('secret');
  // The code is the last word of the line that the backend logs in place of a mail.
  const code = /\S+$/.exec(log.mock.lastCall![0])![0];
  log.mockRestore();
  const lost = await backend.ask('/driver-profile/signin', { email, password: 'secret', deviceId: 'ktd-phone-of-ada', code, canRenew: true });
  // The answer before this one went past `ada`, as if it had been lost, so she asks again under
  // her old id with the same code. She must get an identity other than the one that nobody heard
  // of.
  expect((await ada.signIn('secret', { code })).renewedId).not.toBe(lost.renewedId);
  expect([await ada.home(), (await copy('/user/profile')).signedIn]).toEqual(['1 Elm Street', false]);
  // One that has chosen it finds it by itself.
  const nextId = 'ktd-identity-chosen-by-the-page';
  // The second round stands for a repeat after a lost answer: the same `nextId` must still lead to
  // a signed-in profile.
  for (const _try of [1, 2]) await backend.ask('/driver-profile/signin', { email, password: 'secret', deviceId: 'ktd-phone-of-ada', code, canRenew: true, nextId });
  expect((await backend.ask(`/driver-profile?deviceId=${nextId}`)).profile).toMatchObject({ firstName: 'Ada', signedIn: true });
  // A page that can't take it over keeps the one that it has.
  expect(await ada.signIn('secret', { code, canRenew: false })).not.toHaveProperty('renewedId');
});

test('what was changed last counts, however late it is sent and also when the phone was signed out meanwhile', async () => {
  const { ada } = await adaAndBen();
  const other = phone('ada-too');
  await other.signIn('secret');
  await other.ask('/user/profile/update', { name: 'Newer' });
  // Sent after the other phone's change but made an hour before it, so it must not replace the
  // newer name.
  await ada.ask('/user/profile/update', { name: 'Older', unsentFor: 3_600_000 });
  expect(await other.name()).toBe('Newer');

  await other.prove('new secret');
  // This phone was signed out by the new password, so both changes stay on it and the account
  // shows its old values until the next sign-in.
  await ada.ask('/user/profile/update', { name: 'Newest' });
  await ada.keepHome('2 Oak Road');
  expect([await other.name(), await other.home()]).toEqual(['Newer', '1 Elm Street']);
  // `lastEmail` names the account that the phone was in before. Its home was changed later than
  // the account's, so joining deletes the account's row and moves this one there.
  await ada.signIn('new secret', { lastEmail: email });
  expect([await other.name(), await other.home()]).toEqual(['Newest', '2 Oak Road']);
});

test('what a driver wants of routes is as they said last, on all phones and in both apps', async () => {
  const { ada } = await adaAndBen();
  const [other, fresh] = [phone('ada-too'), phone('ada-now')];
  /** With a phone's defaults, and how long ago what was changed. */
  const set = ({ ask }: typeof ada, changed: object, minutesAgo = 0) =>
    ask('/profile/settings', {
      navSettings: { allowTolls: false, avoidHighways: false, preferScenic: false, ...changed },
      unsentFor: { navSettings: Object.fromEntries(Object.keys(changed).map((name) => [name, minutesAgo * 60_000])) },
    });
  // Asks both apps, the second by a path that climbs out of the first one's. They state tolls in
  // opposite ways: `allowTolls: false` here is `avoid_tolls: true` there.
  const wishes = async ({ ask, id }: typeof ada) => [
    (await ask(`/profile/settings?deviceId=${id()}`)).navSettings,
    (await ask('/../korvel-eye/behavior/preferences')).preferences,
  ];
  await set(ada, { allowTolls: true, avoidHighways: true }, 60);
  // Said without an account, before and after.
  await set(other, { allowTolls: false }, 30);
  // Each wish is compared by its own age. For tolls this phone's 30 minutes beat Ada's 60, so they
  // are not allowed; for highways her 60 beat these 90, so they are avoided.
  await set(other, { avoidHighways: false }, 90);
  await other.signIn('secret');
  await fresh.signIn('secret');
  for (const each of [ada, other, fresh]) {
    expect(await wishes(each)).toMatchObject([{ allowTolls: false, avoidHighways: true }, { avoid_tolls: true, avoid_highways: true }]);
  }
  // One waited for a connection while the driver thought better of it elsewhere; another setting says nothing of routes.
  await set(fresh, { avoidHighways: false, avoidFerries: true });
  // Arrives last but is a minute old, so the `false` that was just said on the fresh phone stands.
  await set(other, { avoidHighways: true }, 1);
  // The three route values go along here too, but without an age, and so count as defaults that
  // change no wish.
  await set(ada, { laneGuidance: false });
  for (const each of [ada, other, fresh]) {
    expect(await wishes(each)).toMatchObject([{ allowTolls: false, avoidHighways: false }, { avoid_tolls: true, avoid_highways: false, avoid_ferries: true }]);
  }
  await ada.prove('new secret');
  // The new password has signed this phone out. Unlike places and messages, its route wishes stay
  // with it.
  expect(await wishes(fresh)).toMatchObject([{ allowTolls: false, avoidFerries: true }, { avoid_tolls: true }]);
});

test("a driver's next phone begins with the one-page app's settings, and each then keeps its own", async () => {
  const { ada } = await adaAndBen();
  const fresh = phone('ada-now');
  const update = '/../korvel-eye/behavior/update';
  const preferences = async ({ ask }: typeof ada) => (await ask('/../korvel-eye/behavior/preferences')).preferences;
  await fresh.signIn('secret');
  // The fresh phone was signed in before these were set and still shows them, since it has no
  // value of its own for either yet.
  await ada.ask(update, { poi_labels: false, units: 'KMH', unsentFor: { poi_labels: 0, units: 0 } });
  // Waited for a connection while the driver thought better of it elsewhere.
  await ada.ask(update, { units: 'MPH', unsentFor: { units: 60_000 } });
  expect(await preferences(fresh)).toEqual({ poi_labels: false, units: 'KMH' });
  // Counts for one setting on one phone: Ada's labels stay off, and the fresh phone still has
  // `KMH` from the account.
  await fresh.ask(update, { poi_labels: true, unsentFor: { poi_labels: 0 } });
  expect([await preferences(ada), await preferences(fresh)]).toMatchObject([{ poi_labels: false }, { poi_labels: true, units: 'KMH' }]);
});

test("a phone's defaults are nobody's wish: they go with no sign-in to the other phones", async () => {
  const [old, fresh] = [phone('ada'), phone('ada-now')];
  await old.signUp('Ada', email);
  // As earlier versions sent them, all at once.
  await old.ask('/profile/settings', { navSettings: { allowTolls: false, avoidHighways: true, preferScenic: false } });
  await old.prove('secret');
  await fresh.signIn('secret');
  // Only the value that differs from a phone's defaults counts as a wish. The comparison is exact,
  // so an `avoid_tolls` worked out from the default `allowTolls: false` would fail it.
  for (const { ask } of [old, fresh]) expect((await ask('/../korvel-eye/behavior/preferences')).preferences).toEqual({ avoid_highways: true });
});

test('what the finder of a lost phone has kept there joins the account only if its driver says so', async () => {
  const { ada } = await adaAndBen();
  const other = phone('ada-too');
  await other.prove('new secret');
  await ada.signUp('Ada', 'another.ada@example.com');
  await ada.keepHome("the finder's home");
  const lastEmail = email;
  // The phone now holds a profile with another address, so the sign-in stops and asks whose it is,
  // although the phone was once in this account.
  expect(await ada.signIn('new secret', { lastEmail })).toMatchObject({ ok: false, isOthers: { here: 'Ada', canBeTheirs: true } });
  // With this answer the phone goes on under a new id, and what the finder kept under the old one
  // does not come along.
  expect(await ada.signIn('new secret', { lastEmail, phone: 'taken' })).toMatchObject({ ok: true, newId: expect.any(String) });
  expect([await ada.home(), await other.home()]).toEqual(['1 Elm Street', '1 Elm Street']);
});

test('two phones that were two drivers become one without losing a contact, a photo or the latest home', async () => {
  const { ada, ben } = await adaAndBen();
  const second = phone('ada-too');
  await second.signUp('Ada', email);
  const avatarBase64 = 'data:image/jpeg;base64,AAAA';
  await second.ask('/driver-profile/avatar', { avatarBase64 });
  const zoe = phone('zoe');
  await zoe.signUp('Zoe');
  await connect(zoe, second);
  // Ada has asked Zoe from her other phone, too, and waits for an answer.
  await zoe.ask('/ride-posts', { caption: 'Rain' });
  // Zoe's post is the newest, hence the first. Once the phones are one, Ada has this open request
  // to Zoe and the accepted one from her, and must still list her once.
  await ada.ask('/connections', { targetId: (await ada.ask('/ride-posts-feed')).posts[0].posterId });
  await second.keepHome('2 Oak Road');
  // Tried out with nobody else.
  await connect(ada, second);
  // Goes to Ada's first phone. When both become one driver, she would be sender and receiver of
  // it, so joining drops the message, and their connection with it.
  await second.write('Is this on?');
  await second.signIn('secret');
  // Sorted, as the order of contacts is not what this is about. An entry for Ada herself would
  // show that the connection between her two phones was left.
  expect((await ada.contacts()).toSorted()).toEqual(['Ben', 'Zoe']);
  expect(await ada.messages()).toEqual(['Hi Ben']);
  expect(await ada.home()).toBe('2 Oak Road');
  expect(await ada.ask('/user/profile')).toMatchObject({ name: 'Ada', avatar: expect.stringContaining('/avatar') });
  // Ben knew only the phone without a photo, and now sees the one that came from the other.
  expect((await ben.ask('/connections/contacts')).contacts).toMatchObject([{ avatar: expect.stringContaining('/avatar') }]);
});

test('who proves an address that somebody else has mistyped learns their name and no more', async () => {
  const ada = phone('ada');
  await phone('somebody').signUp('Adam', email);
  // `signUp` has sent a phone number as well, so its absence from this exact list of keys is what
  // counts.
  expect(Object.keys((await ada.prove('secret')).profile).toSorted()).toEqual(['deviceId', 'displayName', 'email', 'firstName', 'signedIn', 'signedUp', 'signedUpAt']);
});

test('records of an earlier version open with everything in its account, and a copy for that version stays', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'earlier-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const database = join(folder, 'backend.sqlite');
  // Makes a file with the tables in place. The rows below and the version set back to 0 then have
  // the next start join its phones, which needs this connection closed first.
  const earlier = openDatabase(database);
  // As it left them: each phone with its own, one of them signed out by a new password.
  earlier.exec(`
    INSERT INTO driver_accounts VALUES ('${email}', 'hash', 'account');
    INSERT INTO signed_in_devices VALUES ('ktd-phone-of-ada', '${email}'), ('ktd-phone-of-ada-now', '${email}'), ('left-1', '${email}');
    INSERT INTO driver_profiles (device_id, email, fields, created_at) VALUES
      ('account', '${email}', '{"displayName":"Ada","phone":""}', 0), ('ktd-phone-of-ada', '${email}', '{"displayName":"Adele","phone":"617 555 0100"}', 0);
    INSERT INTO drivers (id, holder) VALUES ('ada', 'ktd-phone-of-ada'), ('ada-now', 'account'), ('ben', 'ktd-phone-of-ben');
    INSERT INTO connections (id, asker, asked, status, created_at) VALUES ('c', 'ada', 'ben', 'accepted', 0);
    INSERT INTO direct_messages (id, sender, receiver, body, client_id, created_at) VALUES ('m', 'ben', 'ada', 'Hi Ada', 'm', 0);
    INSERT INTO saved_places (device_id, type, label, address) VALUES
      ('ktd-phone-of-ada', 'home', '', '1 Elm Street'), ('left-1', 'home', '', '2 Oak Road'), ('ktd-phone-of-ada', 'work', '', '3 Mill Lane');
    INSERT INTO driver_settings VALUES
      ('ktd-phone-of-ada', 'one-page-places', '{"places":[{"id":"cabin"},{"id":"removed since"}]}'), ('account', 'one-page-places', '{"places":[{"id":"cabin"}]}');
    PRAGMA user_version = 0;
  `);
  earlier.close();

  const log = vi.spyOn(console, 'log').mockReturnValue();
  const opened = await startTestBackend({ database });
  // Such callbacks run in reverse order, so the backend lets go of its file before the folder is
  // removed.
  onTestFinished(() => opened.close());
  // The path ends the line about the copy, which has to be the last one logged during the start.
  const [path] = /\S+$/.exec(log.mock.lastCall![0])!;
  log.mockRestore();
  expect([path, existsSync(path)]).toEqual([`${database}.earlier`, true]);
  // Both phones must show the same. Of the two homes, the one from the row added later stays,
  // though it was left by a phone already signed out. Ben has no profile, so his name reads
  // `Driver`.
  for (const name of ['ada-now', 'ada']) {
    const ada = phone(name, opened);
    expect([await ada.name(), await ada.home(), await ada.contacts(), await ada.messages()]).toEqual(['Ada', '2 Oak Road', ['Driver'], ['Hi Ada']]);
  }
  // The account's number was empty, and joining must not fill it from what the phone still had.
  expect((await opened.ask('/driver-profile?deviceId=ktd-phone-of-ada')).profile.phone).toBe('');
  // An array must match in length too, so this also proves that the place removed since has not
  // come back: the phone's list is deleted before the join, because the account has its own copy.
  expect((await opened.ask('/user/profile?deviceId=ktd-phone-of-ada')).savedPlaces).toMatchObject([
    { type: 'home', address: '2 Oak Road' },
    { type: 'work', address: '3 Mill Lane' },
    { id: 'cabin' },
  ]);
  expect(await opened.ask('/saved-places/list?deviceId=left-1-as-a-phone')).toMatchObject({ places: [] });
});
