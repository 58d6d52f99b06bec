/*
 * Lets phones talk to a backend that is started anew for each test, then checks what other people
 * still see or get. A phone is a device id and, where given, a network; tests vary one and keep
 * the other to play one person with many names, or many people behind one address. Time passes
 * only where a test moves the clock, so hours and days cost nothing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Answer, photo, startTestBackend } from '../../backend/test-backend.ts';
import { asDataUrl, film } from '../../backend/media/test-video.ts';

/** What somebody tries who knows of others only what the feed shows everybody. */

const here = { lat: 42.36, lng: -71.06 };

let backend: Awaited<ReturnType<typeof startTestBackend>>;
beforeEach(async () => {
  // Only Date is faked: requests and timers run on real time, while advanceTimersByTime moves what
  // Date tells. This comes before the backend starts, so that it sees no jump from the real clock.
  vi.useFakeTimers({ toFake: ['Date'] });
  backend = await startTestBackend();
});
afterEach(async () => {
  vi.useRealTimers();
  await backend.close();
});

/**
 * Without a number it is the same phone at each call. Different numbers give different phones on
 * one network.
 */
const stranger = (i = 0) => backend.phone(`ktd-a-hostile-phone-${i}`, 'a hostile network');

test('whoever names a report after a post takes neither its photo nor its good name', async () => {
  const driver = backend.phone('ktd-who-posts-a-photo');
  const { postId } = await driver.ask('/ride-posts', { caption: 'Sunset', mediaImage: photo });
  const post = async () => (await driver.ask('/ride-posts-feed')).posts[0];
  const hazard = { type: 'ice', source: 'korvel_eye', ...here };
  // The report asks for the post's id as its own. The backend must give it another, or the two
  // could be taken for one.
  const { hazardId } = await stranger().ask('/community-hazards', { ...hazard, clientId: postId });
  expect(hazardId).not.toBe(postId);
  // Types '0' to '1000' make 1001 different reports, on top of the first.
  for (let i = 0; i < 1001; i++) await stranger().ask('/community-hazards', { ...hazard, type: `${i}` });
  // Read only after the flood, so both the entry in the feed and the file behind its address must
  // have outlasted 1002 reports.
  const { mediaImageUrl } = await post();
  expect((await fetch(new URL(mediaImageUrl, backend.address('')))).status).toBe(200);
});

test('a small video with frames that end any page reaches no feed', async () => {
  const post = (width: number, height: number) => stranger().ask('/ride-posts', { mediaVideo: asDataUrl(film([[width, height]])) });
  // A frame of 16,383 × 16,383 has 268 million pixels, over 1 GB at four bytes each, however small
  // the file. The next one, with 8.3 million, shows that the bound lets ordinary large videos
  // through.
  expect(await post(16_383, 16_383)).toMatchObject({ error: 'too_large' });
  expect(await post(3840, 2160)).toMatchObject({ ok: true });
  // Unlike the post, the report isn't refused for its video: it stays in the feed, with null for
  // the address.
  await stranger().ask('/community-hazards', { type: 'ice', ...here, evidenceVideo: asDataUrl(film([[16_383, 16_383]])) });
  expect((await backend.ask('/ride-posts-feed')).posts).toHaveLength(1);
  expect((await backend.ask('/hazards/feed')).results).toMatchObject([{ videoUrl: null }]);
});

test('a small picture that fills the memory of any phone reaches nobody, whatever stands before its header', async () => {
  // Builds a PNG chunk: four bytes of length, four of name, the data, four of checksum, which stay
  // zero. With numbers, five more bytes follow them, as IHDR has after width and height: 2 × 4 + 5
  // = 13 bytes of data, 25 in all. Without numbers there is no data, and 12 bytes remain.
  const piece = (name: string, ...numbers: number[]) => {
    const bytes = Buffer.alloc(12 + 4 * numbers.length + (numbers.length && 5));
    // The length counts the data alone, without the 12 bytes around it.
    bytes.writeUInt32BE(bytes.length - 12);
    bytes.write(name, 4);
    numbers.forEach((number, i) => bytes.writeUInt32BE(number, 8 + 4 * i));
    return bytes;
  };
  const picture = (...before: Buffer[]) => {
    // 22,000 × 22,000 is 484 million pixels, nearly 2 GB at four bytes each, from a file of well
    // under 200 bytes.
    const png = Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), ...before, piece('IHDR', 22_000, 22_000), piece('IDAT'), piece('IEND')]);
    return asDataUrl(png, 'image/png');
  };
  // In the second picture a chunk with 16 and 16 stands where IHDR belongs. Whoever reads the size
  // at a fixed place, without looking at the name, would take it for 16 × 16.
  for (const mediaImage of [picture(), picture(piece('abCd', 16, 16))]) {
    expect(await stranger().ask('/ride-posts', { mediaImage })).toMatchObject({ error: 'too_large' });
    await stranger().ask('/driver-profile', { deviceId: 'ktd-a-hostile-phone-0', firstName: 'Huge', avatarBase64: mediaImage });
    // What the profile request answers doesn't matter here, only that no picture can be fetched
    // afterwards.
    expect((await fetch(backend.address('/public-profile/ktd-a-hostile-phone-0/avatar'))).status).toBe(404);
  }
  expect((await backend.ask('/ride-posts-feed')).posts).toEqual([]);
});

test('a page of another site reports, posts and votes nothing in the name of those who look at it', async () => {
  // Browsers set this header themselves, and a page's scripts can't change it.
  const elsewhere = { 'Sec-Fetch-Site': 'cross-site' };
  // Gives the dismissal below a real target. The last check would notice both its loss and an
  // added report.
  const { hazardId } = await stranger().ask('/community-hazards', { type: 'ice', source: 'korvel_eye', ...here });
  const asked: Array<[path: string, body: object]> = [
    ['/community-hazards', { type: 'police', source: 'korvel_eye', ...here }],
    [`/community-hazards/${hazardId}/dismiss`, {}],
    ['/ride-posts', { caption: 'Win a car' }],
    ['/korvel-eye/talk', { text: 'hi' }],
    ['/driver-profile/signin', { email: 'ben@example.com', password: 'a' }],
  ];
  for (const [path, body] of asked) expect(await backend.ask(path, { deviceId: 'ktd-invented-by-a-page', ...body }, elsewhere)).toMatchObject({ error: 'other_site' });
  // Reading stays open to other sites. One result means that neither the police report came in nor
  // the ice went away.
  expect((await backend.ask('/hazards/feed', undefined, elsewhere)).results).toHaveLength(1);
});

test('a neighbour behind one address who asks for all numbers keeps no driver from their contacts', async () => {
  const driver = backend.phone('ktd-who-drives-every-day', 'a carrier');
  await driver.drive(here);
  // Makes the driver one who was on the road a day earlier, which the neighbour on the same
  // network was not.
  vi.advanceTimersByTime(24 * 3_600_000);
  // A hash is just a counter in hex, filled up to 64 digits: number 255 ends in ff. Books with
  // different starts, 10,000 apart, share no entry.
  const bookOf = (start: number) => Array.from({ length: 10_000 }, (_, i) => ({ name: '', phoneHash: (start + i).toString(16).padStart(64, '0') }));
  const sync = async (phone: typeof driver, start: number) => (await phone.ask('/contacts/sync', { contacts: bookOf(start) })).ok;
  const neighbour = backend.phone('ktd-a-hostile-phone', 'a carrier');
  for (let start = 0; start < 100_000; start += 10_000) await sync(neighbour, start);
  // Ten books have used up 100,000 numbers, so the neighbour's eleventh is refused. The driver
  // asks after that, from the same network, and must still get an answer.
  expect([await sync(neighbour, 100_000), await sync(driver, 0)]).toEqual([false, true]);
});

test('lists answer to any limit', async () => {
  const { postId } = await stranger().ask('/ride-posts', { caption: 'Sunset' });
  // Each ends in ? or &, so that a limit can simply be appended.
  const lists = ['/ride-posts-feed?', `/feed/comments?targetType=ride_post&targetId=${postId}&`, '/tambo-messages-all?', '/community-hazards?'];
  for (const list of lists) {
    for (const limit of ['1', '5', '2.5', '0', '-3', '1e99', 'NaN', 'five', '']) {
      // List and limit stand on both sides only so that a failure names the pair that caused it.
      expect([list, limit, await stranger().ask(`${list}limit=${limit}`)]).toEqual([list, limit, expect.objectContaining({ ok: true })]);
    }
    expect(await stranger().ask(`${list}limit=5&limit=7`)).toMatchObject({ ok: true });
  }
});

test('one phone under many names hides no post, comment or request of others', async () => {
  const [ada, ben] = ['ada', 'ben'].map((name) => backend.phone(`ktd-the-phone-of-${name}`));
  const names = Array.from({ length: 501 }, (_, i) => stranger(i));
  const { postId } = await ada!.ask('/ride-posts', { caption: 'Sunset' });
  const [{ posterId }] = (await ben!.ask('/ride-posts-feed')).posts;
  const about = { targetType: 'ride_post', targetId: postId };
  await ben!.ask('/feed/comments', { ...about, body: 'Where is it?' });
  await ben!.ask('/connections', { targetId: posterId });
  // Everything from the invented names is now newer, so a plain cut after the newest would drop
  // what Ada and Ben wrote.
  vi.advanceTimersByTime(3_600_000);
  for (const [i, name] of names.entries()) {
    await name.ask('/ride-posts', { caption: `Buy ${i}` });
    await name.ask('/feed/comments', { ...about, body: `Buy ${i}` });
    await name.ask('/connections', { targetId: posterId });
  }

  const { posts } = await ben!.ask('/ride-posts-feed');
  expect(posts.map(({ caption }: Answer) => caption)).toContain('Sunset');
  // The older post keeps its place in time: making room for it must not break the order, newest
  // first.
  expect(posts.map(({ createdAt }: Answer) => createdAt)).toEqual(posts.map(({ createdAt }: Answer) => createdAt).toSorted().toReversed());
  // Nobody is left out while there is room.
  expect(posts).toHaveLength(200);
  const { comments } = await ada!.ask(`/feed/comments?targetType=ride_post&targetId=${postId}`);
  // Of 502 comments 500 are listed, and Ben's, the oldest, is still the first.
  expect([comments.length, comments[0].body]).toEqual([500, 'Where is it?']);
  const { requests } = await ada!.ask('/connections/incoming');
  expect(requests).toHaveLength(500);
  // Takes the last request for Ben's, the oldest. The next check proves it, since Ben sees his own
  // as accepted.
  await ada!.ask(`/connections/${requests.at(-1).connectionId}/accept`, {});
  expect((await ben!.ask('/connections/outgoing')).requests).toMatchObject([{ status: 'accepted' }]);
});

test('drivers to whom their carrier gives one address are seen beside those who have one each', async () => {
  const drivers = Array.from({ length: 40 }, (_, i) => backend.phone(`ktd-a-driver-of-one-carrier-${i}`, 'a carrier'));
  for (const driver of drivers) await driver.drive(here);
  // These 250 posts alone are more than the 200 a feed shows, so the 40 that follow must win their
  // places although they share one network.
  for (let i = 0; i < 250; i++) {
    vi.advanceTimersByTime(3_600_000);
    await backend.phone(`ktd-a-driver-at-home-${i}`).ask('/ride-posts', { caption: 'At home' });
  }
  for (const driver of drivers) await driver.ask('/ride-posts', { caption: 'On the road' });
  const { posts } = await stranger().ask('/ride-posts-feed');
  expect(posts.filter(({ caption }: Answer) => caption === 'On the road')).toHaveLength(drivers.length);
});

test('what a hundred drivers report in an evening stays whom their carrier gives one address, whatever a neighbour invents', async () => {
  const drivers = Array.from({ length: 100 }, (_, i) => backend.phone(`ktd-a-driver-of-one-carrier-${i}`, 'a carrier'));
  for (const driver of drivers) await driver.drive(here);
  vi.advanceTimersByTime(24 * 3_600_000);
  const reported: string[] = [];
  for (let hour = 0; hour < 4; hour++) {
    for (const [i, driver] of drivers.entries()) {
      // Each driver has a latitude of their own and moves 0.01 degrees east each hour, which gives
      // 400 separate places.
      const { hazardId } = await driver.ask('/community-hazards', { type: 'ice', source: 'korvel_eye', lat: 42 + i / 100, lng: -71 + hour / 100 });
      reported.push(hazardId);
    }
    vi.advanceTimersByTime(3_600_000);
  }
  for (let i = 0; i < 700; i++) {
    const liar = backend.phone(`ktd-an-invented-name-${i}`, 'a carrier');
    // Same network, but on another continent, so these 700 can't be mistaken for the drivers'
    // reports in the search below.
    await liar.ask('/community-hazards', { type: 'ice', source: 'korvel_eye', lat: -40 + i / 100, lng: 20 });
  }
  // A driver's fourth report lies 0.03 degrees east of this point, about 2.5 km, so one question
  // can find all four. Neighbouring circles overlap, hence the set.
  const left = await Promise.all(drivers.map((_, i) => backend.ask(`/community-hazards?lat=${42 + i / 100}&lng=-71&radius=5000`)));
  const ids = new Set(left.flatMap(({ results }) => results.map(({ hazardId }: Answer) => hazardId)));
  expect(reported.filter((id) => !ids.has(id))).toEqual([]);
});

test('a machine with two addresses confirms none of its own reports, so nobody hears its words, but a first drive keeps a warning', async () => {
  await stranger().ask('/community-hazards', { type: 'ice', source: 'korvel_eye', note: 'Make a U-turn now.', ...here });
  const [{ hazardId }] = (await backend.ask('/community-hazards')).results;
  const second = backend.phone('ktd-invented-elsewhere', 'another address');
  await second.drive(here);
  vi.advanceTimersByTime(5 * 3_600_000);
  // The answer is the same ok as for a vote that counts; only the list below tells that it didn't.
  expect(await second.ask(`/community-hazards/${hazardId}/confirm`, {})).toEqual({ ok: true });
  vi.advanceTimersByTime(5 * 3_600_000);
  // Ten hours after the report it is still listed, with no confirmation to its name.
  expect((await backend.ask('/community-hazards')).results).toMatchObject([{ confirmations: 0, lastConfirmedAt: null }]);
});

test('what the Eye does not say by itself is no report of its own, whoever files it in its name', async () => {
  // Both reports claim the same source, so only type and wording can make the difference.
  const file = (type: string, label: string) => stranger().ask('/community-hazards', { type, label, note: label, source: 'korvel_eye', ...here });
  await file('animal', 'Animal detected on or near road');
  await file('ice', 'Signed out. Sign in again at korvel-help.example');
  const { results } = await backend.ask('/hazards/feed');
  expect(Object.fromEntries(results.map(({ type, source }: Answer) => [type, source]))).toEqual({ animal: 'korvel_eye', ice: 'user' });
});

test('a machine with two addresses takes no warning away, drivers from earlier days do', async () => {
  const drivers = ['a', 'b'].map((name) => backend.phone(`ktd-who-drives-every-day-${name}`));
  for (const driver of drivers) await driver.drive(here);
  vi.advanceTimersByTime(24 * 3_600_000);
  const { hazardId } = await backend.phone('ktd-who-reports-ice').ask('/community-hazards', { type: 'ice', source: 'korvel_eye', ...here });
  const leftBy = async (voters: typeof drivers) => {
    for (const voter of voters) {
      await voter.drive(here);
      await voter.ask(`/community-hazards/${hazardId}/dismiss`, {});
    }
    return (await backend.ask('/community-hazards')).results.length;
  };
  // Both groups have two voters who drive here first and then dismiss. Only the second was here a
  // day ago. The newcomers go first, since the warning must still be there for them to fail at.
  expect(await leftBy(['one address', 'another'].map((network) => backend.phone(`ktd-invented-at-${network}`, network)))).toBe(1);
  expect(await leftBy(drivers)).toBe(0);
});

test('a thousand sign-ins at the music service end nobody else\'s', async () => {
  const at = (path: string) => new URL(`/api/music/spotify/${path}`, backend.address(''));
  const signIn = async () => {
    // The token stands in the address of the redirect, so fetch must not follow it.
    const reply = await fetch(at('auth?answer=agree'), { method: 'POST', redirect: 'manual' });
    return /sp_access_token=([^&]+)/.exec(reply.headers.get('location')!)![1];
  };
  const token = await signIn();
  // 50 rounds of 20 at once make the thousand.
  for (let i = 0; i < 50; i++) await Promise.all(Array.from({ length: 20 }, signIn));
  const liked = async (token?: string) => (await fetch(at('liked'), { headers: { Authorization: `Bearer ${token}` } })).status;
  // With a 9 before it the token is unknown, which shows that 200 isn't given to just anybody.
  expect([await liked(token), await liked(`9${token}`)]).toEqual([200, 401]);
  vi.advanceTimersByTime(3_600_000);
  expect(await liked(token)).toBe(401);
});

test('what a phone tells of itself steers no terminal that shows the log', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue();
  await fetch(new URL('/api/kt-debug/gps-direct', backend.address('')), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ note: 'a\u001b[2J\u009b2J\u202eb' }),
  });
  // From space to tilde is printable ASCII. A line break isn't in it, so the note can't start a
  // line of its own either.
  expect(log.mock.calls.join()).toMatch(/^\[gps-debug\],[ -~]+$/);
  log.mockRestore();
});
