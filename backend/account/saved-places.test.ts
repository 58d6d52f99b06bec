/*
 * Runs a backend for each test and talks to it over HTTP as phones do, to check which saved places
 * a driver gets back. Two records are involved: the profile page's, reached through /saved-places,
 * and the one-page app's list, saved at /user/saved-places and read at /user/profile. Tests send a
 * change with unsentFor, its age in ms, so that the order in which changes were made can differ
 * from the order in which they arrive. Where older data matters, a database file is filled and
 * closed first, and the backend is then started on it.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openDatabase } from '../database.ts';
import { signInWithCode, startTestBackend } from '../test-backend.ts';

/**
 * One id can serve several tests because every test starts a backend of its own.
 */
const deviceId = 'ktd-abcdefgh-12345678';

test('a phone keeps a hundred places, and what it kept before there was a limit holds nobody up', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'places-'));
  // Vitest runs these hooks in reverse order, so the backend that is registered for closing
  // further down lets go of the database before its folder is deleted.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const database = join(folder, 'backend.sqlite');
  const old = openDatabase(database);
  // Written straight into the table, since saving through the backend stops at a hundred places.
  const add = old.prepare("INSERT INTO saved_places (device_id, type, label, address) VALUES ('ktd-kept-very-many', ?, '', '')");
  // One transaction makes this a single commit instead of 5000, which would be slow on a file.
  old.transaction(() => {
    for (let i = 0; i < 5000; i++) add.run(`place ${i}`);
  })();
  old.close();
  const { ask, address, close } = await startTestBackend({ database });
  onTestFinished(() => close());
  const save = (type: string, where = '1 Willow Court') => ask('/saved-places/save', { deviceId, place: { type, address: where } });
  const placesOf = async (id: string) => (await ask(`/saved-places/list?deviceId=${id}`)).places;

  for (let i = 0; i < 100; i++) expect(await save(`place ${i}`)).toEqual({ ok: true });
  // The hundred places above fill the list, so a new type is refused, even Home.
  expect(await save('home')).toEqual({ ok: false, error: 'too_many_places' });
  // Saving a type that is there already replaces it and needs no room, so this works while the
  // list is full.
  expect(await save('place 7', '2 Elm Street')).toEqual({ ok: true });
  // Makes room for one: 100 - 1 + 1 leaves the hundred that are expected below, now with Home
  // among them.
  await fetch(address(`/saved-places/place%208?deviceId=${deviceId}`), { method: 'DELETE' });
  expect(await save('home')).toEqual({ ok: true });
  const places = await placesOf(deviceId);
  expect(places).toHaveLength(100);
  // No label was sent, so the type stands in for it. The missing lat and lng count too: a null in
  // the answer would fail this comparison.
  expect(places).toContainEqual({ type: 'place 7', label: 'place 7', address: '2 Elm Street' });

  // The 5000 old rows are cut when they are read, by the LIMIT in place-records.ts.
  expect((await placesOf('ktd-kept-very-many')).length).toBeLessThanOrEqual(1000);
});

test('a place is as the driver said last, however late that arrives', async () => {
  const { ask, address, close } = await startTestBackend();
  onTestFinished(() => close());
  const save = (where: string, minutesAgo = 0) =>
    ask('/saved-places/save', { deviceId, place: { type: 'home', address: where }, unsentFor: minutesAgo * 60_000 });
  const remove = (minutesAgo: number) => fetch(address(`/saved-places/home?deviceId=${deviceId}&unsentFor=${minutesAgo * 60_000}`), { method: 'DELETE' });
  const home = async () => (await ask(`/saved-places/list?deviceId=${deviceId}`)).places[0]?.address;
  // Ages in minutes: Elm Street at 5 beats both Willow Court at 10 and the removal at 7, although
  // those arrive after it.
  await save('2 Elm Street', 5);
  await save('1 Willow Court', 10);
  await remove(7);
  expect(await home()).toBe('2 Elm Street');
  // A removal has a time as well. At 3 minutes it is later than the save at 4, so the address that
  // arrives afterwards doesn't bring Home back.
  await remove(3);
  await save('1 Willow Court', 4);
  expect(await home()).toBeUndefined();
  // Without an age given, the change counts as made now, which is later than the removal.
  await save('3 Mill Lane');
  expect(await home()).toBe('3 Mill Lane');
});

test('phones learn how long ago each of their shared places was changed, by no clock of theirs', async () => {
  const backend = await startTestBackend();
  onTestFinished(() => backend.close());
  const { ask } = backend.phone(deviceId);
  const work = (address: string) => ({ id: 'work', type: 'work', address });
  await ask('/user/saved-places', { places: [work('1 Elm Street'), { id: 'gym', type: 'custom' }], unsentFor: { work: 60_000, gym: 5000 } });
  // Work is sent again unchanged and without an age, so it must keep its 60 seconds. The gym is
  // left out, which removes it, and its time becomes that of the removal, one second ago.
  await ask('/user/saved-places', { places: [work('1 Elm Street')], unsentFor: { gym: 1000 } });
  const { placesChangedAgo } = await ask('/user/profile');
  // Rounded to seconds, so that the few ms the requests take don't matter. The removed gym is
  // still reported, which is how other phones can learn of it.
  expect(Object.entries(placesChangedAgo).map(([key, ms]) => [key, Math.round(Number(ms) / 1000)])).toEqual([['work', 60], ['gym', 1]]);
});

test('what is kept of removed places stays small, however long their names are', async () => {
  const backend = await startTestBackend();
  onTestFinished(() => backend.close());
  const { ask } = backend.phone(deviceId);
  // Each list replaces the one before, so nine places with ids of 40,000 characters end up
  // removed. Keeping all ten ids would take 400,000 characters; the limit below has room for fewer
  // than five.
  for (let i = 0; i < 10; i++) await ask('/user/saved-places', { places: [{ id: String(i).repeat(40_000), type: 'custom' }] });
  expect(JSON.stringify(await ask('/user/profile')).length).toBeLessThan(200_000);
});

test('the lists of two phones become one when both are in an account', async () => {
  const backend = await startTestBackend();
  onTestFinished(() => backend.close());
  const phone = (id: string) => {
    const { ask } = backend.phone(id);
    return {
      save: (...ids: string[]) => ask('/user/saved-places', { places: ids.map((id) => ({ id })) }),
      places: async () => (await ask('/user/profile')).savedPlaces.map((place: { id: string }) => place.id),
      driverId: async () => (await ask('/user/profile')).driverId,
      signIn: () => signInWithCode((body) => backend.ask('/driver-profile/signin', body), 'ada@example.com', 'secret', id, { phone: 'own' }),
    };
  };
  const [first, second] = [phone('ktd-the-first-phone'), phone('ktd-another-phone')];
  // Signing up with the address first gives the phone a profile that the later sign-in can turn
  // into the account's.
  await backend.ask('/driver-profile', { deviceId: 'ktd-the-first-phone', firstName: 'Ada', email: 'ada@example.com', signedUp: true });
  await first.save('cabin');
  expect(await first.signIn()).toMatchObject({ ok: true });
  expect(await first.places()).toEqual(['cabin']);
  await second.save('gym');
  // Taken before the sign-in, to compare with the id that the phone gets by joining the account.
  const before = await second.driverId();
  expect(await second.signIn()).toMatchObject({ ok: true });
  // Both phones now read the account's one list, with the places of the phone that joined in
  // front.
  expect([await first.places(), await second.places()]).toEqual([['gym', 'cabin'], ['gym', 'cabin']]);
  // By this the phone knows that the account hasn't removed its own.
  expect(await second.driverId()).not.toBe(before);
  // Made from a list that has changed since, it would take the gym away.
  const late = { places: [{ id: 'cabin' }, { id: 'lake' }], known: [{ id: 'cabin' }] };
  // The request says which list it was made from, only the cabin, while the account has the gym
  // too. It is refused as a whole, so the lake isn't added either.
  expect(await backend.phone('ktd-the-first-phone').ask('/user/saved-places', late)).toMatchObject({ ok: false, error: 'places_changed' });
  expect(await first.places()).toEqual(['gym', 'cabin']);
});

test('an address keeps its position until it is edited, also when an earlier app sends it without, and when phones join', async () => {
  const backend = await startTestBackend();
  onTestFinished(() => backend.close());
  const phone = (id: string) => ({
    save: (address: string, position = {}) => backend.ask('/saved-places/save', { deviceId: id, place: { type: 'home', address, ...position } }),
    home: async () => (await backend.ask(`/saved-places/list?deviceId=${id}`)).places[0],
    signIn: () => signInWithCode((body) => backend.ask('/driver-profile/signin', body), 'ada@example.com', 'secret', id, { phone: 'own' }),
  });
  const [first, second] = [phone('ktd-the-first-phone'), phone('ktd-another-phone')];
  const ELM = { lat: 42.36, lng: -71.06 };
  await first.save('1 Elm Street', ELM);
  // The same address without a position must not wipe the one that is known.
  await first.save('1 Elm Street');
  expect(await first.home()).toEqual({ type: 'home', label: 'home', address: '1 Elm Street', ...ELM });
  // Another address makes the old position wrong, so it has to go rather than stay with the new
  // text.
  await first.save('2 Elm Street');
  expect(await first.home()).toEqual({ type: 'home', label: 'home', address: '2 Elm Street' });

  await first.save('1 Elm Street', ELM);
  await backend.ask('/driver-profile', { deviceId: 'ktd-the-first-phone', firstName: 'Ada', email: 'ada@example.com', signedUp: true });
  await first.signIn();
  // Saved later, by an earlier app.
  await second.save('1 Elm Street');
  await second.signIn();
  // The second phone's Home is the later word but has no position. As the address is the same, the
  // account's position must survive the joining.
  expect([await first.home(), await second.home()]).toMatchObject([ELM, ELM]);
});

/** As in "list Elm @5": set to Elm five minutes ago in the one-page app's list. "profile - @5" is a removal on the profile page. */
const steps = (text: string) => text.split(', ').map((step) => /^(\w+) (\S+) @(\d+)$/.exec(step)!.slice(1) as [string, string, string]);

test.each([
  ['profile Elm @9, list Oak @5', 'Oak'],
  ['list Oak @5, profile Elm @9', 'Oak'],
  ['list Oak @9, profile Elm @5', 'Elm'],
  ['profile Elm @9, list Oak @7, profile Elm @5', 'Elm'],
  ['profile Elm @9, list Oak @7, profile - @5', undefined],
  ['list Oak @9, profile - @5, profile Elm @7', undefined],
  ['profile Elm @9, list - @5', undefined],
  ['list Oak @9, profile - @7, list Elm @5', 'Elm'],
])('%s: the one Home is %s, whichever record is asked', async (said, home) => {
  const backend = await startTestBackend();
  onTestFinished(() => backend.close());
  const { ask } = backend.phone(deviceId);
  for (const [record, address, minutes] of steps(said)) {
    const unsentFor = Number(minutes) * 60_000;
    // The one-page app has no request for removing: it sends its list without the place, and
    // unsentFor still names home to date the removal.
    const places = address === '-' ? [] : [{ id: 'home', type: 'home', address }];
    if (record === 'list') await ask('/user/saved-places', { places, unsentFor: { home: unsentFor } });
    else if (!places.length) await fetch(backend.address(`/saved-places/home?deviceId=${deviceId}&unsentFor=${unsentFor}`), { method: 'DELETE' });
    else await ask('/saved-places/save', { deviceId, place: { type: 'home', address }, unsentFor });
  }
  // Asks through both ways of reading, as a change made in one record must show in the other.
  const lists = [(await ask(`/saved-places/list?deviceId=${deviceId}`)).places, (await ask('/user/profile')).savedPlaces];
  expect(lists.map(([place]) => place?.address)).toEqual([home, home]);
});

// These lists have no times noted, so the creation date is compared with the row's changed_at.
// January 2 beats January 1 and loses to January 3. A null date can't be parsed and counts as 0,
// and in the tie of 0 with 0 the profile page's Home stays.
test.each([
  ['2026-01-02T00:00:00.000Z', Date.parse('2026-01-01'), 'Oak'],
  ['2026-01-02T00:00:00.000Z', Date.parse('2026-01-03'), 'Elm'],
  [null, 0, 'Elm'],
])('of two Homes that earlier versions kept, listed at %s and in the profile at %s, %s stays', async (createdAt, changedAt, home) => {
  const folder = mkdtempSync(join(tmpdir(), 'homes-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const database = join(folder, 'backend.sqlite');
  const old = openDatabase(database);
  old.prepare("INSERT INTO saved_places (device_id, type, label, address, changed_at) VALUES (?, 'home', 'Home', 'Elm', ?)").run(deviceId, changedAt);
  const places = [{ id: 'home', type: 'home', address: 'Oak', createdAt }];
  // Only the list is stored, without a block of times, because a noted time would be used before
  // createdAt.
  old.prepare("INSERT INTO driver_settings VALUES (?, 'one-page-places', ?)").run(deviceId, JSON.stringify({ places }));
  old.close();
  const backend = await startTestBackend({ database });
  onTestFinished(() => backend.close());
  expect((await backend.ask(`/saved-places/list?deviceId=${deviceId}`)).places).toMatchObject([{ address: home }]);
  expect((await backend.phone(deviceId).ask('/user/profile')).savedPlaces).toMatchObject([{ address: home }]);
});

test('of two phones that become one driver, the Home that was said last stays, and one removed later stays removed', async () => {
  const backend = await startTestBackend();
  onTestFinished(() => backend.close());
  const phone = (id: string) => {
    const { ask } = backend.phone(id);
    return {
      /** In the one-page app; an empty address removes it. */
      keep: (address: string, minutesAgo: number) =>
        ask('/user/saved-places', { places: address ? [{ id: 'home', type: 'home', address }] : [], unsentFor: { home: minutesAgo * 60_000 } }),
      signIn: () => signInWithCode((body) => backend.ask('/driver-profile/signin', body), 'ada@example.com', 'secret', id, { phone: 'own' }),
      home: async () => (await ask(`/saved-places/list?deviceId=${id}`)).places[0]?.address,
    };
  };
  const [first, second, third] = [phone('ktd-the-first-phone'), phone('ktd-another-phone'), phone('ktd-the-third-phone')];
  await backend.ask('/driver-profile', { deviceId: 'ktd-the-first-phone', firstName: 'Ada', email: 'ada@example.com', signedUp: true });
  await backend.ask('/saved-places/save', { deviceId: 'ktd-the-first-phone', place: { type: 'home', address: 'Elm' }, unsentFor: 9 * 60_000 });
  await first.signIn();
  await second.keep('Oak', 7);
  await second.signIn();
  // Oak at 7 minutes is later than Elm at 9, so the joining phone changes the Home of the account.
  expect([await first.home(), await second.home()]).toEqual(['Oak', 'Oak']);
  // The first phone is in the account by now, so this removes the Home that both phones share.
  // Fir, said 5 minutes ago, is older than this removal at 3 and must not return with the third
  // phone.
  await first.keep('', 3);
  await third.keep('Fir', 5);
  await third.signIn();
  expect([await first.home(), await third.home()]).toEqual([undefined, undefined]);
});

// By time alone both removals would win: 2000 is later than Elm's 1000, and Oak has no date and
// counts as 0. They were meant for one record only, so the Home in the other has to stay.
test.each([
  ['the one-page app', { 'one-page-places': { places: [] }, 'one-page-place-times': { home: 2000 } }, 'Elm'],
  ['the profile page', { 'one-page-places': { places: [{ id: 'home', type: 'home', address: 'Oak' }] }, 'removed-places': { home: 2000 } }, 'Oak'],
])('a Home that was removed in %s before there was one for all is left in the other', async (where, blocks, home) => {
  const folder = mkdtempSync(join(tmpdir(), 'homes-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const database = join(folder, 'backend.sqlite');
  const old = openDatabase(database);
  // SQLite keeps this number in the file for the application's use. It has to be set before the
  // backend opens the file, so that the data is taken as that of an earlier version.
  old.pragma('user_version = 1');
  // Only in this case does the profile page still have a Home; in the other it was removed there,
  // so no row may exist.
  if (where === 'the one-page app') {
    old.prepare("INSERT INTO saved_places (device_id, type, label, address, changed_at) VALUES (?, 'home', 'Home', 'Elm', 1000)").run(deviceId);
  }
  for (const [block, fields] of Object.entries(blocks)) {
    old.prepare('INSERT INTO driver_settings VALUES (?, ?, ?)').run(deviceId, block, JSON.stringify(fields));
  }
  old.close();
  const backend = await startTestBackend({ database });
  onTestFinished(() => backend.close());
  expect((await backend.ask(`/saved-places/list?deviceId=${deviceId}`)).places).toMatchObject([{ address: home }]);
});
