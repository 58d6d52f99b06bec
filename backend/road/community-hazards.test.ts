/*
 * Tries hazard reports against a backend started anew for each test: what is listed, who may vote,
 * how confidence rises and fades, and how one phone or network is kept from crowding out others.
 * Requests go through the backend itself or through a phone with its own device id and, where
 * given, its own network. Hours and days pass by moving a fake clock. Where votes have to count,
 * the drivers are first sent through getKnown, and the hazard is reported after that.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { HAZARD_KEYS } from '../../lib/hazards/kinds.ts';
import { type Answer, largePhoto, photo, startTestBackend } from '../test-backend.ts';

const here = { lat: 42.36, lng: -71.06 };
const reporter = 'ktd-who-reported-it';
/**
 * Names its reporter in the body, so tests that let another phone send it overwrite deviceId with
 * undefined, which JSON leaves out.
 */
const report = { type: 'pothole', label: 'Pothole ahead', ...here, heading: 88, source: 'user', deviceId: reporter, evidenceImage: photo };

let backend: Awaited<ReturnType<typeof startTestBackend>>;
beforeEach(async () => {
  // Timers stay real, so that requests on their way still come to an end; only what reads the date
  // sees the fake clock.
  vi.useFakeTimers({ toFake: ['Date'] });
  backend = await startTestBackend();
});
afterEach(async () => {
  vi.useRealTimers();
  await backend.close();
});

type Phone = ReturnType<typeof backend.phone>;
/** Only who has driven on an earlier day speaks against a hazard. */
async function getKnown(phones: Phone[]): Promise<void> {
  for (const phone of phones) await phone.drive(here);
  // What was reported before this call would be a day older too, so the tests report after it.
  vi.advanceTimersByTime(24 * 3_600_000);
}
const all = async (): Promise<Answer[]> => (await backend.ask('/community-hazards')).results;

test('listed with their heading, refused without evidence, without a place or twice, hidden when dismissed at once', async () => {
  const { ask } = backend;
  const { hazardId } = await ask('/community-hazards', report);
  expect(await ask('/community-hazards', report)).toMatchObject({ error: 'duplicate_hazard_claim' });
  // A report with source "user" needs a photo. With "korvel_eye", as in many tests below, none is
  // asked for.
  expect(await ask('/community-hazards', { ...report, type: 'ice', evidenceImage: '' })).toMatchObject({ ok: false, error: 'evidence_required' });
  expect(await ask('/community-hazards', { ...report, type: 'ice', source: 'korvel_eye', lat: null })).toMatchObject({ ok: false, error: 'place_required' });
  await ask('/community-hazards', { ...report, type: 'police', source: 'korvel_eye', status: 'dismissed_by_driver' });

  // Three reports were refused and the police one was dismissed by its driver, which leaves the
  // pothole.
  expect(await all()).toHaveLength(1);
  expect((await all())[0]).toMatchObject({ hazardId, type: 'pothole', headingDeg: 88, ...here });
  // Searched as text, so that the reporter's device id is found in whatever field it might slip
  // out.
  expect(JSON.stringify(await all())).not.toContain(reporter);

  // 500 metres to the east: inside a radius of 1500, outside one of 400.
  const near = pointAt(here.lat, here.lng, 90, 500);
  const feed = `/hazards/feed?lat=${near.lat}&lng=${near.lng}&limit=20&radius=`;
  expect((await ask(`${feed}1500`)).results[0]._distM).toBe(500);
  expect((await ask(`${feed}400`)).results).toEqual([]);
});

test('a thousand reports elsewhere silence no warning here', async () => {
  await backend.ask('/community-hazards', report);
  // Filed after the pothole, and about 850 metres from one to the next, so that each has a place
  // of its own. If the limit of 20 were applied before the radius, they could push the pothole
  // out.
  const flood = Array.from({ length: 1100 }, (_, i) => ({ type: 'police', source: 'korvel_eye', lat: -40, lng: 20 + i / 100 }));
  for (const one of flood) await backend.ask('/community-hazards', one);
  for (const path of ['/hazards/feed', '/community-hazards']) {
    expect((await backend.ask(`${path}?lat=${here.lat}&lng=${here.lng}&radius=1500&limit=20`)).results).toMatchObject([{ type: 'pothole' }]);
  }
});

test('forty false reports of one phone silence no true one, nor does one for another direction', async () => {
  const hostile = backend.phone('ktd-a-hostile-phone', 'a network');
  const honest = backend.phone(reporter, 'a network');
  // One report of each kind on either side of the true one. Seen from 900 metres south, one set
  // lies at 770 metres, before it, and the other at 1030, behind it.
  const fakes = [0, 180].flatMap((way) =>
    HAZARD_KEYS.map((type) => ({ type, source: 'korvel_eye', heading: 0, ...pointAt(here.lat, here.lng, way, 130) })),
  );
  // The extra fake is ice with heading 90, which must not swallow the true report of ice with
  // heading 0.
  for (const fake of [...fakes, { ...fakes[0], type: 'ice', heading: 90 }]) await hostile.ask('/community-hazards', fake);
  const { hazardId } = await honest.ask('/community-hazards', { ...report, type: 'ice', heading: 0 });
  // Twenty degrees apart still counts as the same direction, so this is the phone's own claim once
  // more.
  expect(await honest.ask('/community-hazards', { ...report, type: 'ice', heading: 20 })).toMatchObject({ error: 'duplicate_hazard_claim' });

  // The driver comes from the south: with headingDeg 0, the true report is 900 metres ahead.
  const { lat, lng } = pointAt(here.lat, here.lng, 180, 900);
  const { results } = await backend.ask(`/hazards/feed?lat=${lat}&lng=${lng}&radius=1500&limit=20`);
  // The driver is told of one after the other, in this order.
  expect(results.slice(0, 2)).toContainEqual(expect.objectContaining({ hazardId }));
  const { reports } = await backend.ask(`/reports/nearby?lat=${lat}&lng=${lng}&headingDeg=0`);
  expect(reports).toContainEqual(expect.objectContaining({ _id: hazardId }));
  // Nobody's reports are left out while there is room.
  expect(reports).toHaveLength(20);
});

test('accidents by the dozen, each from another network, hide no ice behind them', async () => {
  const { lat, lng } = pointAt(here.lat, here.lng, 180, 900);
  for (let i = 0; i < 60; i++) {
    const liar = backend.phone(`ktd-a-hostile-phone-${i}`);
    const type = ['accident', 'fire', 'debris', 'police'][i % 4];
    // One every 14 metres towards the ice: the last, with i at 59, lies at 826 metres, still
    // nearer than the ice at 900.
    await liar.ask('/community-hazards', { type, source: 'korvel_eye', ...pointAt(lat, lng, 0, 14 * i) });
  }
  const { hazardId } = await backend.phone('ktd-an-honest-phone').ask('/community-hazards', { type: 'ice', source: 'korvel_eye', ...here });
  // The feed gives five at most here, so an order by distance alone could leave the ice out.
  for (const path of ['/hazards/feed?radius=1500&limit=5', '/reports/nearby?headingDeg=0']) {
    const { results, reports } = await backend.ask(`${path}&lat=${lat}&lng=${lng}`);
    // The two endpoints name things differently: the feed has results with an id, the other has
    // reports with an _id.
    expect((results ?? reports).map(({ id, _id }: Answer) => id ?? _id)).toContain(hazardId);
  }
});

// The third column tells whether the phone drives before it reports. The neighbour shares the
// liar's network.
test.each([
  ['a known driver', 'another network', true],
  ['a driver on the first drive', 'another network', false],
  ['a neighbour', 'a hostile network', true],
])('a true report of %s is heard and stays, though a liar has filed the same one among others', async (_, network, hasDriven) => {
  const hostile = backend.phone('ktd-a-hostile-phone', 'a hostile network');
  const honest = backend.phone('ktd-an-honest-phone', network);
  // Ten metres apart, with road_closed fourth, at 30 metres. The feed of three leaves it out until
  // somebody else reports the same.
  const kinds = ['weather', 'fire', 'pothole', 'road_closed', 'lane_closed', 'ice', 'debris'];
  for (const [i, type] of kinds.entries()) await hostile.ask('/community-hazards', { type, source: 'korvel_eye', ...pointAt(here.lat, here.lng, 0, 10 * i) });
  const feed = async () => (await backend.ask(`/hazards/feed?lat=${here.lat}&lng=${here.lng}&radius=1500&limit=3`)).results.map(({ type }: Answer) => type);
  expect(await feed()).not.toContain('road_closed');
  if (hasDriven) await honest.drive(here);
  const closed = { ...report, deviceId: undefined, type: 'road_closed' };
  // The liar's own road_closed, 30 metres away, must not turn this one down as a duplicate.
  expect(await honest.ask('/community-hazards', closed)).toMatchObject({ ok: true, report: { type: 'road_closed' } });
  expect((await feed()).slice(0, 2)).toContain('road_closed');
  // The flood is newer than everything before it. It costs the liar its earlier reports here, but
  // must not take along the road_closed that the honest phone has reported too.
  vi.advanceTimersByTime(1000);
  for (let i = 0; i < 1000; i++) await hostile.ask('/community-hazards', { type: 'ice', source: 'korvel_eye', lat: -40, lng: 20 + i / 100 });
  expect(await feed()).toEqual(['road_closed']);
});

test('of what newcomers of one network report around a place, only the first weighs anything; who is known to drive weighs more', async () => {
  const known = backend.phone('ktd-who-drives-every-day', 'a carrier');
  await getKnown([known]);
  const weights: Answer[] = [];
  // Metres north of here: 300 is still around the first place, 3000 is not.
  for (const [phone, metres] of [['a', 0], ['b', 300], ['c', 3000]] as const) {
    const asker = backend.phone(`ktd-an-invented-name-${phone}`, 'a carrier');
    const { report: taken } = await asker.ask('/community-hazards', { type: 'ice', source: 'korvel_eye', ...pointAt(here.lat, here.lng, 0, metres) });
    weights.push(taken.weight);
  }
  weights.push((await known.ask('/community-hazards', { type: 'accident', source: 'korvel_eye', ...here })).report.weight);
  // In the order of asking: the first newcomer weighs 1, the second close by 0, the third three
  // kilometres away 1 again, and the known driver 2, although all four share a network.
  expect(weights).toEqual([1, 0, 1, 2]);
  expect((await backend.ask(`/reports/nearby?lat=${here.lat}&lng=${here.lng}`)).reports).toContainEqual(expect.objectContaining({ type: 'accident', weight: 2 }));
});

test('what several phones report is one hazard, whatever their pages call it: told once, and gone when drivers say so', async () => {
  const drivers = ['ktd-who-passes-by', 'ktd-who-passes-later'].map((deviceId) => backend.phone(deviceId));
  await getKnown(drivers);
  // Three phones and two names for the same thing: the list must hold a single hazard afterwards.
  for (const type of ['flooding', 'flood', 'flooding']) {
    const phone = backend.phone(`ktd-who-${crypto.randomUUID()}`);
    expect(await phone.ask('/community-hazards', { ...report, type, deviceId: undefined })).toMatchObject({ ok: true });
  }
  const [{ hazardId, lastSeenAt }, ...others] = await all();
  expect(others).toEqual([]);
  // Whoever has said that it is gone hears of it again.
  vi.advanceTimersByTime(60_000);
  await backend.phone('ktd-who-sees-it-anew').ask('/community-hazards', { ...report, type: 'flooding', deviceId: undefined });
  // The fourth report joins the same hazard and moves its lastSeenAt on by the minute that has
  // passed.
  expect(Date.parse((await all())[0].lastSeenAt) - Date.parse(lastSeenAt)).toBe(60_000);
  // The votes of two known drivers end it, though four phones have reported it.
  for (const driver of drivers) await driver.ask(`/community-hazards/${hazardId}/dismiss`, {});
  expect(await all()).toEqual([]);
});

test('a flood stays urgent when somebody else reports it nearer by under its other name', async () => {
  await backend.ask('/community-hazards', { ...report, type: 'flooding' });
  await backend.phone('ktd-who-passes-by').ask('/community-hazards', { ...report, type: 'flood', deviceId: undefined, ...pointAt(here.lat, here.lng, 180, 40) });
  const { lat, lng } = pointAt(here.lat, here.lng, 180, 500);
  // The nearer report, 40 metres south, sets the distance, 500 - 40 = 460, while the type stays
  // that of the first.
  expect((await backend.ask(`/community-hazards?lat=${lat}&lng=${lng}`)).results).toMatchObject([{ type: 'flooding', _distM: 460 }]);
});

test('what a map page loads of a whole town stays small, whatever one phone reports there', async () => {
  const words = 'x'.repeat(2000);
  // Six texts of 2000 letters: 400 such reports would come to 4.8 million letters, twelve times
  // what the reply may hold.
  const long = { type: 'police', source: 'korvel_eye', label: words, detail: words, description: words, note: words, transcript: words, severity: words };
  // A grid of 20 by 20, with steps of 0.0025 degrees, all of it well within the 20 kilometres
  // asked for below.
  for (let i = 0; i < 400; i++) await backend.ask('/community-hazards', { ...long, lat: 42.3 + (i % 20) / 400, lng: -71.1 + Math.floor(i / 20) / 400 });
  const reply = await fetch(backend.address(`/community-hazards?lat=${here.lat}&lng=${here.lng}&radius=20000`));
  expect((await reply.text()).length).toBeLessThan(400_000);
});

test('a report that waited for a connection is as old as the word of its driver', async () => {
  // An hour, in milliseconds. The pothole is dated back by it; an animal seen that long ago is no
  // longer told of, so it is missing from the list.
  for (const type of ['pothole', 'animal']) await backend.ask('/community-hazards', { ...report, type, unsentFor: 3_600_000 });
  expect((await all()).map(({ type, createdAt }) => [type, Date.now() - Date.parse(createdAt)])).toEqual([['pothole', 3_600_000]]);
});

test('a capture that is sent again is the same one', async () => {
  const phone = backend.phone(reporter);
  const capture = { clientId: 'capture_1', mediaImage: photo };
  const first = await phone.ask('/captures', capture);
  expect(first).toMatchObject({ ok: true });
  // The same clientId from the same phone brings back the first captureId, and no second copy is
  // kept.
  expect(await phone.ask('/captures', capture)).toEqual(first);
});

test('sent again after a lost answer, it is the same report, but only for the phone that made it', async () => {
  const clientId = crypto.randomUUID();
  const phone = backend.phone(reporter);
  const first = await phone.ask('/community-hazards', { ...report, clientId });
  // The phone's clientId becomes the id of the hazard, and a second try gets the first answer
  // again instead of a duplicate error.
  expect(first).toMatchObject({ ok: true, hazardId: clientId });
  expect(await phone.ask('/community-hazards', { ...report, clientId })).toEqual(first);
  // Another phone sends the taken clientId twice. Neither report gets it as its id, and both are
  // listed beside the pothole.
  for (const type of ['ice', 'debris']) {
    vi.advanceTimersByTime(1000);
    const { hazardId } = await backend.phone('ktd-somebody-else').ask('/community-hazards', { ...report, type, deviceId: undefined, clientId });
    expect(hazardId).not.toBe(clientId);
  }
  // Newest first, which the second that passes before each report makes certain.
  expect((await all()).map(({ type }) => type)).toEqual(['debris', 'ice', 'pothole']);
});

test('a report is as sure as drivers say who were there: one vote each, and none of its own', async () => {
  const [first, second] = ['ktd-the-first-driver', 'ktd-the-second-driver'];
  // The reporter gets known as well, so that the refusal below is about whose report it is and not
  // about a missing drive.
  await getKnown([reporter, first, second].map((deviceId) => backend.phone(deviceId)));
  // The confidence that a phone claims is not taken over: the hazard begins at 0.7, not at 1.
  const { hazardId } = await backend.ask('/community-hazards', { ...report, confidence: 1 });
  const vote = (deviceId: string, how: 'confirm' | 'dismiss') => backend.phone(deviceId).ask(`/community-hazards/${hazardId}/${how}`, {});
  expect((await all())[0].confidence).toBe(0.7);

  expect(await backend.ask(`/community-hazards/${hazardId}/dismiss`, {})).toMatchObject({ error: 'drive_first' });
  expect(await vote('ktd-a-made-up-name', 'dismiss')).toMatchObject({ error: 'drive_first' });
  expect(await vote(reporter, 'confirm')).toMatchObject({ error: 'own_report' });
  // Three dismissals by one driver count once, and lower the confidence from 0.7 to 0.47.
  for (let again = 0; again < 3; again++) await vote(first, 'dismiss');
  expect(await all()).toMatchObject([{ confidence: 0.47, confirmations: 0, dismissals: 1 }]);
  // A new vote replaces the driver's old one: the dismissal is gone, and the confidence is 0.8.
  await vote(first, 'confirm');
  expect(await all()).toMatchObject([{ confidence: 0.8, confirmations: 1, dismissals: 0 }]);
  await vote(first, 'dismiss');
  await vote(second, 'dismiss');
  expect(await all()).toEqual([]);
});

test('who walked on is not told of at noon, roadworks are, and a confirmation begins anew', async () => {
  const passing = backend.phone('ktd-who-passes-by');
  await getKnown([passing]);
  for (const type of ['pedestrian', 'animal', 'stalled_vehicle', 'ice', 'construction']) await backend.ask('/community-hazards', { ...report, type });
  const told = async () => Object.fromEntries((await all()).map(({ type, confidence }) => [type, confidence]));
  const afterMinutes = (minutes: number) => {
    vi.advanceTimersByTime(minutes * 60_000);
    return told();
  };
  expect(await afterMinutes(0)).toEqual({ pedestrian: 0.7, animal: 0.7, stalled_vehicle: 0.7, ice: 0.7, construction: 0.7 });
  // Each kind fades at its own pace: in four minutes the pedestrian goes from 0.7 to 0.56, while
  // the roadworks have not moved.
  expect(await afterMinutes(4)).toMatchObject({ pedestrian: 0.56, construction: 0.7 });
  const [person] = (await all()).filter(({ type }) => type === 'pedestrian');
  await passing.ask(`/community-hazards/${person!.hazardId}/confirm`, {});
  // The animal got no confirmation and shows what the pedestrian would have without one.
  expect(await told()).toMatchObject({ pedestrian: 0.8, animal: 0.56 });
  // The animal is now eleven minutes old and gone. The pedestrian was confirmed seven minutes ago
  // and is still told of.
  expect(Object.keys(await afterMinutes(7)).toSorted()).toEqual(['construction', 'ice', 'pedestrian', 'stalled_vehicle']);
  // 4 + 7 + 193 = 204 minutes after the reports, the pedestrian and the stalled vehicle are gone
  // too.
  expect(await afterMinutes(193)).toEqual({ ice: 0.5, construction: 0.68 });
});

test('a vote that waited for a connection counts for when the driver was there', async () => {
  const [first, second] = ['ktd-who-was-in-a-tunnel', 'ktd-who-passes-now'].map((deviceId) => backend.phone(deviceId));
  await getKnown([first!, second!]);
  const { hazardId } = await backend.ask('/community-hazards', report);
  // Leaves room for a vote that is half an hour old and still comes after the report.
  vi.advanceTimersByTime(3_600_000);
  const confirmed = async (phone: typeof first, unsentFor?: number) => {
    expect(await phone!.ask(`/reports/${hazardId}/confirm`, { unsentFor })).toEqual({ ok: true });
    return Date.now() - Date.parse((await all())[0].lastConfirmedAt);
  };
  expect(await confirmed(first, 1_800_000)).toBe(1_800_000);
  expect(await confirmed(second)).toBe(0);
  // A late confirmation that is older than the latest one does not turn lastConfirmedAt back.
  expect(await confirmed(first, 1_800_000)).toBe(0);
});

test('who drives past or reads the feed gets an address of the photo, and of a large one that of its small copy', async () => {
  const large = largePhoto(500_000);
  const pictures = async (media: object) => {
    const phone = backend.phone(`ktd-who-${crypto.randomUUID()}`);
    // Each call brings another type, since the same type at the same place would join the earlier
    // hazard and could show its photo.
    const { hazardId } = await phone.ask('/community-hazards', { ...report, deviceId: undefined, type: 'ice', ...media });
    const nearby = (await backend.ask(`/reports/nearby?lat=${here.lat}&lng=${here.lng}`)).reports.find(({ _id }: Answer) => _id === hazardId);
    // The size in bytes of what the address serves tells the photos apart; a missing address stays
    // null and is not fetched.
    const size = async (path: string | null) => path && (await (await fetch(new URL(path, backend.address('')))).arrayBuffer()).byteLength;
    const inFeed = (await backend.ask('/hazards/feed')).results.find(({ id }: Answer) => id === hazardId);
    return { nearby: await size(nearby.imageUrl), card: await size(inFeed.mediaImageUrl), whole: await size(inFeed.imageUrl) };
  };
  const small = (await pictures({ evidenceImage: photo })).whole as number;
  expect(small).toBeGreaterThan(0);
  const { whole, ...shown } = await pictures({ evidenceImage: large, evidenceSmall: photo, type: 'fire' });
  expect(shown).toEqual({ nearby: small, card: small });
  expect(whole).toBeGreaterThan(small);
  // Without a small copy, the card falls back to the whole photo, but the answer for who drives
  // past has none rather than a large one.
  expect(await pictures({ evidenceImage: large, type: 'police' })).toEqual({ nearby: null, card: whole, whole });
});

test('all names of one network have one vote, which others join, and none for a report of their own', async () => {
  const home = 'the network of a reporter';
  // The first shares the reporter's network, the next two share another, and the last has one to
  // itself.
  const drivers = [['ktd-at-the-reporters', home], ['ktd-an-invented-name-1', 'a'], ['ktd-an-invented-name-2', 'a'], ['ktd-somebody-else', 'b']];
  const phones = drivers.map(([deviceId, network]) => backend.phone(deviceId!, network));
  await getKnown(phones);
  const { hazardId } = await backend.phone(reporter, home).ask('/community-hazards', report);
  const [relative, first, second, other] = phones;
  const vote = async (phone: typeof first, how: 'confirm' | 'dismiss') => {
    expect(await phone!.ask(`/community-hazards/${hazardId}/${how}`, {})).toEqual({ ok: true });
    return (await all()).map(({ confirmations, confidence }) => [confirmations, confidence]);
  };
  // Answered with ok, yet without effect: no confirmation is counted, and the confidence stays at
  // 0.7.
  expect(await vote(relative, 'confirm')).toEqual([[0, 0.7]]);
  expect(await vote(first, 'dismiss')).toEqual([[0, 0.47]]);
  // A second name from the same network changes nothing. It takes the vote from another network,
  // below, to end the hazard.
  expect(await vote(second, 'dismiss')).toEqual([[0, 0.47]]);
  expect(await vote(other, 'dismiss')).toEqual([]);
});

test('the dislikes of a hazard in the feed are those of drivers, once for each network', async () => {
  const [liar, ...phones] = ['ktd-an-invented-driver', 'ktd-the-first-driver', 'ktd-the-second-driver'].map((deviceId) => backend.phone(deviceId, 'a'));
  // So far in no time, only an invented drive goes.
  await liar!.drive(here, 3);
  // The day passes for the liar as well, so the refusal below is about the drive itself and not
  // about its being too recent.
  await getKnown(phones);
  const { hazardId } = await backend.ask('/community-hazards', report);
  const dislike = (phone: Phone) =>
    phone.ask('/feed/interactions', { targetType: 'hazard_report', targetId: hazardId, action: 'dislike' });
  expect(await dislike(liar!)).toMatchObject({ ok: false, error: 'drive_first' });
  await phones[0]!.ask(`/community-hazards/${hazardId}/dismiss`, {});
  // Both phones share a network, and the first has already dismissed the hazard, yet the count is
  // 1 each time.
  for (const phone of phones) expect(await dislike(phone)).toMatchObject({ ok: true, counts: { dislike: 1 } });
});

test('photos and comments go away with what they are about', async () => {
  const isThere = async (path: string) => (await fetch(new URL(path, backend.address('')))).ok;
  await backend.ask('/community-hazards', report);
  const [{ hazardId, imageUrl }] = await all();
  expect(await isThere(imageUrl)).toBe(true);
  await backend.phone('ktd-who-comments-it').ask('/feed/comments', { targetType: 'hazard_report', targetId: hazardId, body: 'Deep!' });
  const comments = async () => (await backend.ask(`/feed/comments?targetType=hazard_report&targetId=${hazardId}`)).comments;
  expect(await comments()).toHaveLength(1);
  // Eight days later the same is reported again, and only then does the test look for what
  // belonged to the first report.
  vi.advanceTimersByTime(8 * 24 * 3_600_000);
  await backend.ask('/community-hazards', report);
  // This is still the address from the first report; a new one with the same picture does not keep
  // it alive.
  expect(await isThere(imageUrl)).toBe(false);
  expect(await comments()).toEqual([]);
});
