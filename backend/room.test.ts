/*
 * Fills small record files until requests are refused, and checks who can still store, what makes
 * way and what stays readable. Phones are told apart by name and by network, because room is
 * shared out among networks while names are free. Tests of known drivers let them drive first and
 * then move the clock on by a day. The first tests share one backend; the others start their own
 * with a file size that suits the case.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { NETWORK_HEADER } from '../gateway/networks.ts';
import { openDatabase } from './database.ts';
import { type Answer, largePhoto, startTestBackend } from './test-backend.ts';

/** What one request may store, and a file with room for some dozens. */
const TEXT = 'A'.repeat(400_000);
const PHOTO = largePhoto(400_000);
const LARGEST_FILE = 40_000_000;

let backend: Awaited<ReturnType<typeof startTestBackend>>;
beforeAll(async () => {
  backend = await startTestBackend({ largestFile: LARGEST_FILE });
});
afterAll(() => backend.close());

const REFUSED = { ok: false, error: 'storage_full' };
/** Everything that holds photos or long texts, and the answer where there is no room. A warning goes without its photo. */
const KEPT: Array<[path: string, body: (deviceId: string) => object, answer?: object]> = [
  ['/captures', () => ({ mediaImage: PHOTO })],
  ['/ride-posts', () => ({ media: PHOTO })],
  ['/community-hazards', (type) => ({ type, lat: 42, lng: -71, evidenceImage: PHOTO }), { ok: true, report: { imageUrl: null } }],
  ['/driver-profile', (deviceId) => ({ deviceId, avatarBase64: PHOTO })],
  ['/garage', (deviceId) => ({ deviceId, vehicle: { id: 'car', photo: TEXT } })],
  ['/contacts/sync', () => ({ contacts: Array.from({ length: 2000 }, () => ({ name: 'A'.repeat(200), phoneHash: randomUUID().replaceAll('-', '').repeat(2) })) })],
];

// By the sums in `sharedRoom`, with the file as 100 parts of 400,000 bytes, 5 stay free for small
// things and 66.7 for media, which leaves 28.3. A network's 15th garage photo is refused, as 15
// taken exceed the 13.3 still free, while the first one of another network fits.
test.each(KEPT)('%s: one phone under fifty names leaves room for others', async (path, body, answer = REFUSED) => {
  const store = (deviceId: string, network: string) => backend.phone(deviceId, network).ask(path, body(deviceId));
  const answers = [];
  for (let i = 0; i < 50; i++) answers.push(await store(`ktd-invented-for-${path}-${i}`, 'a hostile phone'));
  // Only the last of the fifty answers counts: where exactly the refusals begin differs with what
  // is stored.
  expect(answers.at(-1)).toMatchObject(answer);
  expect(await store(`ktd-somebody-else-${path}`, 'somebody else')).toMatchObject({ ok: true });
});

test('words that come later take room like those of a new post', async () => {
  const small = await startTestBackend({ largestFile: 5_000_000 });
  onTestFinished(() => small.close());
  const hostile = small.phone('ktd-who-writes-more-and-more', 'a hostile phone');
  // The PATCH goes out by plain `fetch`, so it has to name the phone and its network itself;
  // otherwise the longer words would not be charged to the network that wrote the posts.
  const headers = { 'Content-Type': 'application/json', 'X-Device-Id': 'ktd-who-writes-more-and-more', [NETWORK_HEADER]: 'a hostile phone' };
  // Each new caption takes 6,000 bytes, as the sign has three in UTF-8. All 700 would come to 4.2
  // million of the 5 million bytes, but a network may take no more than it leaves, so it has to
  // stop at about half.
  for (let i = 0; i < 700; i++) {
    // A refused post has no id, and then there is nothing to lengthen.
    const { postId } = await hostile.ask('/ride-posts', { caption: 'x' });
    if (postId) await fetch(small.address(`/ride-posts/${postId}`), { method: 'PATCH', headers, body: JSON.stringify({ caption: '霧'.repeat(2000) }) });
  }
  expect(await small.phone('ktd-somebody-else').ask('/ride-posts', { caption: 'Fog' })).toMatchObject({ ok: true });
});

test('whoever has filled all room from many networks makes some again for drivers, who lose nothing', async () => {
  // Only `Date` is faked: the day can be moved on while timers, and with them the real requests,
  // keep running.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const filled = await startTestBackend({ largestFile: LARGEST_FILE / 3 });
  onTestFinished(() => filled.close());
  const driver = filled.phone('ktd-who-drives-every-day', 'a carrier');
  // This driver shares network 0 with invented phones, so the test also shows that a driver does
  // not suffer for what others behind the same address have taken.
  const neighbour = filled.phone('ktd-who-shares-an-address', 'a hostile network 0');
  for (const phone of [driver, neighbour]) await phone.drive({ lat: 42, lng: -71 });
  vi.advanceTimersByTime(24 * 3_600_000);
  const post = (phone: typeof driver) => phone.ask('/ride-posts', { media: PHOTO });
  expect(await post(driver)).toMatchObject({ ok: true });
  for (let network = 0; network < 10; network++) {
    for (const [path, body] of KEPT.filter(([path]) => ['/ride-posts', '/driver-profile'].includes(path))) {
      // Each network goes on under new names until its first refusal, at most 30 times for each
      // path.
      for (let i = 0, isKept = true; i < 30 && isKept; i++) {
        const deviceId = `ktd-invented-for-${path}-${network}-${i}`;
        isKept = (await filled.phone(deviceId, `a hostile network ${network}`).ask(path, body(deviceId))).ok;
      }
    }
  }
  // The last phone has never driven here, and still finds room after the drivers have posted.
  for (const phone of [driver, driver, driver, neighbour, filled.phone('ktd-on-a-first-drive')]) expect(await post(phone)).toMatchObject({ ok: true });
  const { posts } = await driver.ask('/ride-posts-feed');
  const own = posts.filter(({ posterId }: Answer) => posterId === 'ktd-who-drives-every-day');
  // The post from before the filling and the three after it: none of this driver's posts was given
  // up.
  expect(own).toHaveLength(4);
  // Every photo that the feed still links to must load, so a post whose photo was removed may not
  // keep its address.
  const statuses = await Promise.all(posts.map(async ({ mediaImageUrl }: Answer) => (await fetch(new URL(mediaImageUrl, filled.address('')))).status));
  expect(new Set(statuses)).toEqual(new Set([200]));
});

test('once drivers have filled all room, their new posts take that of the oldest ones, and what somebody keeps stays', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  // The database is a real file here, so that the test can open it beside the backend and start a
  // second backend on it.
  const folder = mkdtempSync(join(tmpdir(), 'full-'));
  onTestFinished(() => {
    vi.useRealTimers();
    warned.mockRestore();
    rmSync(folder, { recursive: true });
  });
  const database = join(folder, 'backend.sqlite');
  const filled = await startTestBackend({ database, largestFile: LARGEST_FILE / 3 });
  onTestFinished(() => filled.close());
  const drivers = Array.from({ length: 8 }, (_, i) => filled.phone(`ktd-who-drives-every-day-${i}`));
  for (const phone of drivers) await phone.drive({ lat: 42, lng: -71 });
  vi.advanceTimersByTime(24 * 3_600_000);
  // Older than all the posts, this capture would be the first to go if age alone decided.
  expect(await drivers[0]!.ask('/captures', { mediaImage: PHOTO })).toMatchObject({ ok: true });
  let posts = 0;
  // Five rounds of eight drivers make 40 posts. Two thirds of the 13.3 million bytes hold only
  // some 22 photos of about 400,000 bytes, so older ones have to make way.
  for (const phone of [...drivers, ...drivers, ...drivers, ...drivers, ...drivers]) {
    expect(await phone.ask('/ride-posts', { caption: String(posts++), media: PHOTO })).toMatchObject({ ok: true });
    // A second between posts gives them a clear order of age.
    vi.advanceTimersByTime(1000);
  }
  // Taking the place of older posts is for drivers known from an earlier day; a phone without such
  // a drive is refused.
  expect(await filled.phone('ktd-on-a-first-drive').ask('/ride-posts', { caption: 'x', media: PHOTO })).toMatchObject(REFUSED);

  // The captions are the running numbers from above, which leaves out any other post in the feed.
  const feed = (await drivers[0]!.ask('/ride-posts-feed')).posts.filter(({ caption }: Answer) => /^\d+$/.test(caption));
  const withPhoto = feed.map(({ mediaType }: Answer) => mediaType === 'image');
  // Posts lose their photo, never their words, so all of them are still listed.
  expect(feed).toHaveLength(posts);
  // From the newest on.
  expect(withPhoto.lastIndexOf(true)).toBe(withPhoto.indexOf(false) - 1);
  expect(withPhoto.indexOf(false)).toBeGreaterThan(posts / 2);
  const countMedia = (isPosted: 0 | 1) => {
    const records = openDatabase(database);
    const count = records.prepare('SELECT COUNT(*) FROM media_files WHERE is_posted = ?').pluck().get(isPosted);
    records.close();
    return count as number;
  };
  // The only file that is not posted is the capture, and it has outlived younger photos.
  expect(countMedia(0)).toBe(1);
  expect(warned.mock.calls.filter(([line]) => String(line).includes('three quarters'))).toHaveLength(1);

  // With less room from now on, there are fewer after each new one.
  const before = countMedia(1);
  // SQLite does not set the limit below the pages a file already has, so this backend starts with
  // a file that is over its share.
  const lowered = await startTestBackend({ database, largestFile: 4096 });
  onTestFinished(() => lowered.close());
  expect(await lowered.phone('ktd-who-drives-every-day-0').ask('/ride-posts', { caption: 'again', media: PHOTO })).toMatchObject({ ok: true });
  // One photo came and the count fell by one, so two older ones went for it.
  expect(countMedia(1)).toBe(before - 1);
});

test('a full file takes away neither the speed limit nor a look around, and says what it can not keep', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'full-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const database = join(folder, 'backend.sqlite');
  const before = await startTestBackend({ database, company: true });
  await before.ask('/driver-profile', { deviceId: 'ktd-somebody-known', firstName: 'Ada' });
  // Closed before the next backend opens the same file with the lower limit.
  await before.close();

  // Never smaller than what is in it.
  const full = await startTestBackend({ database, largestFile: 4096, company: true });
  onTestFinished(() => full.close());
  // Each name is new and the two positions differ slightly, so the backend gets new things to
  // remember that it has no room for, and must answer all the same.
  for (let i = 0; i < 100; i++) {
    const { ask } = full.phone(`ktd-on-a-first-drive-${i}`);
    expect(await ask('/ride-posts-feed')).toMatchObject({ ok: true });
    expect(await ask('/road/speed-limit?lat=42.36&lng=-71.06&speed=30')).toMatchObject({ ok: true });
    expect(await ask('/road/speed-limit?lat=42.360001&lng=-71.06&speed=30')).toMatchObject({ ok: true });
  }
  const known = full.phone('ktd-somebody-known');
  expect(await known.ask('/driver-profile?deviceId=ktd-somebody-known')).toMatchObject({ profile: { firstName: 'Ada' } });
  // What was stored can still be read, but a large addition is refused by name instead of being
  // dropped silently.
  expect(await known.ask('/driver-profile', { deviceId: 'ktd-somebody-known', avatarBase64: TEXT })).toMatchObject({ error: 'storage_full' });
});
