/*
 * Asks a running backend over HTTP for what drivers do with each other: posts, connections,
 * messages, profiles and contacts. Most tests share the backend that starts before them, so what
 * one leaves there, the next finds in the feed; phones with fresh ids and lookups by caption keep
 * them apart. A phone learns another driver's public id from an answer, and connections and
 * messages are addressed to that id. Two tests that need a fresh or prepared database start a
 * backend of their own. The last one sets the clock back, so it has to stay last.
 */
import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { ownTime, threadName } from '../../test/kit/own-time.ts';
import { openDatabase } from '../database.ts';
import { type Backend, startBackend } from '../server.ts';
import { signInWithCode, startTestBackend } from '../test-backend.ts';

let backend: Backend;
beforeAll(async () => {
  backend = await startBackend();
});
afterAll(() => backend.close());

// Replies are judged by the expectations below.
// oxlint-disable-next-line typescript/no-explicit-any
type Reply = any;

interface Phone {
  deviceId: string;
  get(path: string): Promise<Reply>;
  post(path: string, body?: object): Promise<Reply>;
  send(method: string, path: string, body?: object): Promise<Reply>;
}

/**
 * Goes into a phone's id, e-mail and telephone number alike: the third phone is
 * ktd-social-00000003 with 617 555 1003, so a test can work out a number from the count.
 */
let phones = 0;

/** A phone with an id that nobody else has; a driver with a name when one is given. */
async function newPhone(displayName?: string): Promise<Phone> {
  const deviceId = `ktd-social-${String(++phones).padStart(8, '0')}`;
  const send = async (method: string, path: string, body?: object) => {
    const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
      method,
      headers: { 'Content-Type': 'application/json', 'X-Device-Id': deviceId },
      body: body && JSON.stringify(body),
    });
    // The status isn't looked at; a refusal is known by ok being false in the JSON.
    return response.json();
  };
  // Nothing is awaited between the count above and these arguments, so e-mail and number fit the
  // id even when phones are made side by side.
  if (displayName) await send('POST', '/driver-profile', { deviceId, displayName, email: `${phones}@example.com`, phone: `617 555 ${1000 + phones}` });
  return { deviceId, send, get: (path) => send('GET', path), post: (path, body = {}) => send('POST', path, body) };
}

const photo = 'data:image/jpeg;base64,/9j/4AAQ';
const postsOf = async (phone: Phone) => (await phone.get('/ride-posts-feed?limit=200')).posts;
/**
 * Gives the first match, or undefined once the post is gone.
 */
const postBy = async (phone: Phone, caption: string) => (await postsOf(phone)).find((post: Reply) => post.caption === caption);

/**
 * One asks, the other accepts, and the result is the other's public id. The other posts first,
 * since its id is read from that post. The first waiting request is accepted, so the other must
 * have no older one open.
 */
async function connect(one: Phone, other: Phone): Promise<string> {
  // Two connections with no new phone in between, as in the last test, get the same caption; the
  // newer post has to be listed first for the second id to be right.
  await other.post('/ride-posts', { caption: `met ${phones}` });
  const { posterId } = await postBy(one, `met ${phones}`);
  await one.post('/connections', { targetId: posterId });
  const [{ connectionId }] = (await other.get('/connections/incoming')).requests;
  await other.post(`/connections/${connectionId}/accept`);
  return posterId;
}

test('a post is listed with its poster, and only its poster can change or delete it', async () => {
  const [ada, ben] = [await newPhone('Ada <b>'), await newPhone('Ben')];
  const sent = { clientId: 'one', caption: 'Fog', mediaDataUrl: photo, mediaBase64: '', media: '', city: 'Elm', streetName: 'Oak Road', locationTitle: 'Elm' };
  const { postId } = await ada.post('/ride-posts', sent);
  // The same clientId gives the same post again, not a second one.
  expect(await ada.post('/ride-posts', sent)).toEqual({ ok: true, postId });
  expect((await ben.get('/ride-posts-feed?limit=1')).posts).toMatchObject([{ postId }]);
  // A driver has one opinion of a post: Ben's second like adds nothing, and his dislike replaces
  // his like. With Ada's like that makes one of each; had his stayed, there would be two likes.
  await ben.post('/feed/interactions', { targetType: 'ride_post', targetId: postId, action: 'like' });
  await ben.post('/feed/interactions', { targetType: 'ride_post', targetId: postId, action: 'like' });
  await ben.post('/feed/interactions', { targetType: 'ride_post', targetId: postId, action: 'dislike' });
  expect(await ada.post('/feed/interactions', { targetType: 'ride_post', targetId: postId, action: 'like' })).toEqual({ ok: true, counts: { like: 1, dislike: 1 } });
  await ben.post('/feed/comments', { targetType: 'ride_post', targetId: postId, body: 'Thanks', clientId: 'c' });
  await ben.post('/feed/comments', { targetType: 'ride_post', targetId: postId, body: 'Thanks', clientId: 'c' });
  expect((await ada.get(`/feed/comments?targetType=ride_post&targetId=${postId}`)).comments).toEqual([
    expect.objectContaining({ actorName: 'Ben', actorAvatar: '', body: 'Thanks' }),
  ]);

  const seen = await postBy(ben, 'Fog');
  expect(seen).toMatchObject({ displayName: 'Ada <b>', mediaType: 'image', city: 'Elm', road: 'Oak Road', likes: 1, dislikes: 1, commentCount: 1, connection: 'none' });
  // Ada finds her own post under her device id, where others see a public one.
  expect((await postsOf(ada)).filter(({ posterId }: Reply) => posterId === ada.deviceId)).toHaveLength(1);

  expect(await ben.send('PATCH', `/ride-posts/${postId}`, { caption: 'Mine' })).toMatchObject({ ok: false, error: 'not_yours' });
  expect(await ben.send('DELETE', `/ride-posts/${postId}`)).toMatchObject({ ok: false, error: 'not_yours' });
  expect(await ada.send('PATCH', `/ride-posts/${postId}`, { caption: 'Rain' })).toEqual({ ok: true });
  // Read while the post is there, since the feed won't tell the picture's address after the
  // deletion.
  const { mediaImageUrl } = await postBy(ben, 'Rain');
  const picture = () => fetch(`http://127.0.0.1:${backend.port}${mediaImageUrl}`);
  expect((await picture()).status).toBe(200);
  expect(await ada.send('DELETE', `/ride-posts/${postId}`)).toEqual({ ok: true });
  expect(await postBy(ben, 'Rain')).toBeUndefined();
  expect((await picture()).status).toBe(404);
  expect(await ben.get(`/feed/comments?targetType=ride_post&targetId=${postId}`)).toMatchObject({ ok: false });
});

test.each([
  ['media of a kind that no phone plays', { caption: 'x', media: 'data:video/x-matroska;base64,AAAA' }, 'media_not_supported'],
  ['a caption that is too long', { caption: 'x'.repeat(2001) }, 'caption_too_long'],
  ['nothing', { caption: '  ' }, 'nothing_to_post'],
])('%s is refused, not dropped', async (_, post, error) => {
  expect(await (await newPhone()).post('/ride-posts', post)).toMatchObject({ ok: false, error, detail: expect.any(String) });
});

test('the exact place of a post is only told when its driver shares it', async () => {
  const [ada, ben] = [await newPhone(), await newPhone()];
  const at = { lat: 42.123456, lng: -71.654321 };
  // Not shared, the position is rounded to two decimals: 42.123456 becomes 42.12 and -71.654321
  // becomes -71.65. A town is filled in though the phone sent none; the road stays empty.
  await ada.post('/ride-posts', { caption: 'kept', ...at });
  // With a position that isn't shared, the town and road that the phone sends are held back, and
  // only the title is told. In the first test the same names come without a position and are
  // shown.
  await ada.post('/ride-posts', { caption: 'written', ...at, city: 'Elm', streetName: 'Oak Road', locationTitle: 'By the lake' });
  await ada.post('/ride-posts', { caption: 'shared', ...at, destinationEnabled: true, destinationLat: at.lat, destinationLng: at.lng });
  expect(await postBy(ben, 'kept')).toMatchObject({ lat: 42.12, lng: -71.65, city: expect.stringMatching(/./), road: '', destinationLat: null });
  const written = await postBy(ben, 'written');
  expect(written).toMatchObject({ placeName: 'By the lake' });
  // Searches the whole post as text, so the names can't turn up in some other field either.
  expect(JSON.stringify(written)).not.toMatch(/Elm|Oak/);
  expect(await postBy(ben, 'shared')).toMatchObject({ ...at, road: expect.stringMatching(/./), locationShared: true, destinationLat: at.lat, destinationLng: at.lng });
});

test('connected drivers write to each other, and nobody else reads, accepts or writes', async () => {
  const [ada, ben, eve] = [await newPhone('Ada'), await newPhone('Ben'), await newPhone('Eve')];
  await ben.post('/ride-posts', { caption: 'hello' });
  const benId = (await postBy(ada, 'hello')).posterId;
  const hello = { receiverId: benId, body: 'Hi', clientId: 'm' };
  // The same message with the same clientId goes through once they are connected, so a refusal
  // must not be kept as its answer.
  expect(await ada.post('/tambo-messages', hello)).toMatchObject({ ok: false, error: 'not_connected' });

  expect(await ada.post('/connections', { targetId: benId })).toEqual({ ok: true, connection: 'asked' });
  const [asked] = (await ben.get('/connections/incoming')).requests;
  expect(asked).toMatchObject({ requesterName: 'Ada', status: 'pending' });
  // Ada asked and Eve has no part in it, so neither can accept. Ben still can afterwards: their
  // tries leave the request open.
  for (const other of [ada, eve]) expect(await other.post(`/connections/${asked.connectionId}/accept`)).toMatchObject({ ok: false });
  expect(await ben.post(`/connections/${asked.connectionId}/accept`)).toEqual({ ok: true });
  expect((await ada.get('/connections/contacts')).contacts).toEqual([{ deviceId: benId, displayName: 'Ben', avatar: '' }]);

  const { messageId } = await ada.post('/tambo-messages', hello);
  expect(await ada.post('/tambo-messages', hello)).toMatchObject({ ok: true, messageId });
  const adaId = asked.requesterId;
  // Compared in full, so one field more, such as a device id, would fail here.
  expect((await ben.get('/messages/unread')).messages).toEqual([{ _id: messageId, senderId: adaId, senderName: 'Ada', text: 'Hi' }]);
  // Another endpoint, with other names for receiver and words; its message lands in the same
  // thread below.
  expect(await ben.post('/messages/send', { recipientId: adaId, text: 'Hello', voiceReply: true })).toMatchObject({ ok: true });

  // A thread's key is both ids in sorted order. Ben puts his own device id beside Ada's public id,
  // as these are the ones he knows.
  const thread = [ben.deviceId, adaId].sort().join('__');
  expect((await ben.get(`/tambo-messages-thread/${thread}`)).messages).toMatchObject([
    { senderId: adaId, senderLabel: 'Ada', receiverId: ben.deviceId, body: 'Hi', read: true },
    { senderId: ben.deviceId, receiverId: adaId, body: 'Hello', read: false },
  ]);
  expect((await ben.get('/messages/unread')).messages).toEqual([]);
  // Eve tries the key that Ben used, then the two public ids in either order.
  for (const key of [thread, [adaId, benId].join('__'), [benId, adaId].join('__')]) {
    expect(await eve.get(`/tambo-messages-thread/${key}`)).toMatchObject({ ok: false });
  }
  expect((await eve.get('/tambo-messages-all')).messages).toEqual([]);
  // The phone that asks is the sender; Ada's id in the body doesn't change that.
  expect(await eve.post('/tambo-messages', { ...hello, senderId: ada.deviceId })).toMatchObject({ ok: false });
});

test('messages that were heard are read, and no others', async () => {
  const [ada, ben] = [await newPhone('Ada'), await newPhone('Ben')];
  await connect(ben, ada);
  const [{ deviceId: receiverId }] = (await ada.get('/connections/contacts')).contacts;
  for (const body of ['One', 'Two']) await ada.post('/tambo-messages', { receiverId, body });
  const [one] = (await ben.get('/messages/unread')).messages;
  // Ada wrote the message, so she can't mark it as read for Ben: both stay unread.
  await ada.post('/messages/read', { messageIds: [one._id] });
  expect((await ben.get('/messages/unread')).messages).toHaveLength(2);
  // An unknown id and null are passed over, and the known one still counts. A bare string instead
  // of a list is refused, as below.
  expect(await ben.post('/messages/read', { messageIds: [one._id, 'unknown', null] })).toEqual({ ok: true });
  expect((await ben.get('/messages/unread')).messages).toMatchObject([{ text: 'Two' }]);
  expect(await ben.post('/messages/read', { messageIds: one._id })).toMatchObject({ ok: false });
});

test("no answer holds another driver's device id, e-mail or number", async () => {
  const [ada, ben] = [await newPhone('Ada'), await newPhone('Ben')];
  const adaId = await connect(ben, ada);
  await ada.post('/tambo-messages', { receiverId: (await ada.get('/connections/contacts')).contacts[0].deviceId, body: 'Hi' });
  const thread = [ben.deviceId, adaId].sort().join('__');
  const answers = await Promise.all(
    ['/ride-posts-feed', '/connections/incoming', '/connections/outgoing', '/connections/contacts', '/tambo-messages-all', `/tambo-messages-thread/${thread}`, '/messages/unread', `/public-profile?deviceId=${adaId}`].map(ben.get),
  );
  const text = JSON.stringify(answers);
  // Without this, answers that hold nothing of Ada's would pass the next check for no reason.
  expect(text).toContain(adaId);
  // Ben's own device id may be in his answers, so it is taken out first; a device id, address or
  // number that is left belongs to somebody else.
  expect(text.replaceAll(ben.deviceId, '')).not.toMatch(/ktd-|example\.com|617 555/);
  // And the public id opens nothing.
  expect(await ben.get(`/driver-profile?deviceId=${adaId}`)).toEqual({ ok: true, found: false });
  expect(await ben.get(`/public-profile?deviceId=${ada.deviceId}`)).toMatchObject({ ok: false });
});

test('phones of one account are one driver, with what each did before', async () => {
  const [first, second, friend] = [await newPhone('Ada'), await newPhone(), await newPhone('Ben')];
  const { email } = (await first.get(`/driver-profile?deviceId=${first.deviceId}`)).profile;
  await second.post('/ride-posts', { caption: 'before' });
  // Ada's public id while her two phones still count as two drivers.
  const oldId = await connect(friend, first);
  // One after the other, since signInWithCode takes the code from the last fitting line on
  // console.log, and two at once would mix theirs up.
  for (const { post, deviceId } of [first, second]) {
    await signInWithCode((body) => post('/driver-profile/signin', body), email, 'secret word', deviceId, { phone: 'own' });
  }
  // The second phone posted this without a name, yet each phone now sees it under its own device
  // id and Ada's name.
  for (const phone of [second, first]) expect(await postBy(phone, 'before')).toMatchObject({ posterId: phone.deviceId, displayName: 'Ada' });
  // The friend's phone still has the id from before.
  expect(await friend.post('/tambo-messages', { receiverId: oldId, body: 'Hi' })).toMatchObject({ ok: true });
  // Asking for unread messages doesn't make them read, or the second phone would get none.
  for (const phone of [first, second]) expect((await phone.get('/messages/unread')).messages).toMatchObject([{ text: 'Hi' }]);
});

/**
 * Hashes the ten digits without country code or spaces; a driver's number has to be brought to the
 * same form to match.
 */
const contactWith = (phone: string) => ({ name: phone, phoneHash: createHash('sha256').update(phone).digest('hex') });

test('contacts are matched by the hash of their number', async () => {
  const [ada, ben] = [await newPhone('Ada'), await newPhone()];
  // Ada's number: Ben's phone was counted last, so hers is one less. After 20 phones it is
  // 6175551019.
  const number = `617555${1000 + phones - 1}`;
  const contacts = [number, '6175550000'].map(contactWith);
  expect(await ben.post('/contacts/sync', { deviceId: ben.deviceId, contacts })).toEqual({ ok: true, synced: 2, matchedUsers: 1 });
  // The number ending in 0000 comes first, though it was sent second. It is nobody's until Ada
  // takes it below; then the flags change places without another sync.
  expect((await ben.get(`/contacts?deviceId=${ben.deviceId}`)).contacts).toMatchObject([{ isDriver: false }, { isDriver: true }]);
  expect((await ada.get('/contacts')).contacts).toEqual([]);
  await ada.post('/driver-profile', { deviceId: ada.deviceId, phone: '+1 (617) 555-0000' });
  expect((await ben.get('/contacts')).contacts).toMatchObject([{ isDriver: true }, { isDriver: false }]);
  // Who finds only themselves has found nobody.
  expect(await ada.post('/contacts/sync', { contacts })).toMatchObject({ synced: 2, matchedUsers: 0 });

  // Over a million bytes of JSON. The hash is the same throughout, and each entry still counts as
  // synced.
  const addressBook = Array.from({ length: 10_000 }, (_, index) => ({ name: `Łukasz Wiśniewski ${index}`, phoneHash: contacts[0]!.phoneHash }));
  expect(await ben.post('/contacts/sync', { contacts: addressBook })).toMatchObject({ ok: true, synced: 10_000 });
});

test('nobody finds out which of all numbers belong to drivers, and the own contacts can be synced again and again', async () => {
  const { phone, close } = await startTestBackend();
  onTestFinished(() => close());
  // Consecutive numbers as 64 hex digits, so books that start 10,000 apart share no hash.
  const bookOf = (start: number) => Array.from({ length: 10_000 }, (_, index) => ({ name: '', phoneHash: (start + index).toString(16).padStart(64, '0') }));
  const sync = async (name: string, network: string, start: number) => (await phone(`ktd-${name}-1234567890`, network).ask('/contacts/sync', { contacts: bookOf(start) })).ok;
  // The same book four times counts once. With the nine below, the network has asked for 100,000
  // different hashes.
  for (let i = 0; i < 4; i++) expect(await sync('curious', 'home', 0)).toBe(true);
  for (let start = 10_000; start < 100_000; start += 10_000) expect(await sync('curious', 'home', start)).toBe(true);
  // More new hashes are refused for the whole network, whichever phone asks. Those it had before
  // still go through, and another network has an allowance of its own.
  expect([await sync('curious', 'home', 100_000), await sync('another', 'home', 100_000)]).toEqual([false, false]);
  expect([await sync('curious', 'home', 90_000), await sync('another', 'elsewhere', 0)]).toEqual([true, true]);
});

test('profiles from before their numbers were hashed are matched too, and however many there are, nobody waits for them', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'phones-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const database = join(folder, 'backend.sqlite');
  const old = openDatabase(database);
  old.exec('DROP TABLE IF EXISTS driver_phones');
  const add = old.prepare('INSERT INTO driver_profiles (device_id, fields, created_at) VALUES (?, ?, 0)');
  // One transaction, since SQLite would otherwise commit each of the 100,000 rows on its own.
  old.transaction(() => {
    for (let i = 0; i < 100_000; i++) add.run(`ktd-invented-${i}`, JSON.stringify({ phone: `+1 555 ${String(i).padStart(7, '0')}` }));
  })();
  old.close();

  // Even a full file gets what it lacks.
  openDatabase(database, 4096).close();
  const { phone, close } = await startTestBackend({ database });
  onTestFinished(() => close());
  const ben = phone('ktd-with-two-friends');
  const clock = ownTime([threadName()]);
  const waits: number[] = [];
  for (let i = 0; i < 3; i++) {
    const asked = clock();
    // Profile 12345 has the number +1 555 0012345, which fits the first contact; the second is
    // nobody's in this database.
    expect(await ben.ask('/contacts/sync', { contacts: ['5550012345', '6175550000'].map(contactWith) })).toMatchObject({ matchedUsers: 1 });
    waits.push(clock() - asked);
  }
  // The shortest of three, so one slow try on a busy machine doesn't fail the test.
  expect(Math.min(...waits)).toBeLessThan(50);
});

// Last: what others would write after it is dated like this.
test("what is written after the server's clock was set back comes after what is there", async () => {
  // Only Date is faked, as requests need real timers. It stands still until it is set again.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const [ada, ben, eve] = [await newPhone('Ada'), await newPhone('Ben'), await newPhone('Eve')];
  const [benId, eveId] = [await connect(ada, ben), await connect(ada, eve)];
  const report = { type: 'ice', lat: 42, lng: -71, evidenceImage: photo };
  const write = async (receiverId: string, words: string) => {
    await ada.post('/tambo-messages', { receiverId, body: words });
    const { postId } = await ada.post('/ride-posts', { caption: words });
    // Both comments go to the first post, so that one list holds them in order.
    await ada.post('/feed/comments', { targetType: 'ride_post', targetId: firstPost ??= postId, body: words });
    await ada.post('/community-hazards', { ...report, lat: 42 + words.length });
    await ada.post('/driver-profile', { deviceId: ada.deviceId, displayName: words });
  };
  // Read only when write is called, so it may stand below it, but not below the first call.
  let firstPost: string | undefined;
  await write(benId, 'before');
  vi.setSystemTime(Date.now() - 3_600_000);
  // Goes to Eve, not Ben, so the order has to hold across threads too.
  await write(eveId, 'afterwards');

  // Sorts by createdAt alone, so the dates themselves must be in order, whatever order the answer
  // has.
  const inOrder = (entries: Reply[]) => entries.toSorted((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt));
  const { messages } = await ada.get('/tambo-messages-all');
  expect(inOrder(messages).map(({ body }) => body)).toEqual(['before', 'afterwards']);
  const { comments } = await ada.get(`/feed/comments?targetType=ride_post&targetId=${firstPost}`);
  expect(inOrder(comments).map(({ body }) => body)).toEqual(['before', 'afterwards']);
  const { results } = await ada.get('/community-hazards');
  // The feed holds posts of earlier tests too, and these four must come after them. The words have
  // 6 and 10 letters, so the hazards lie at latitudes 48 and 52.
  const feed = inOrder([...(await postsOf(ada)), ...results]).slice(-4);
  expect(feed.map(({ caption, lat }) => caption ?? lat)).toEqual(['before', 48, 'afterwards', 52]);
  expect((await ada.get(`/driver-profile?deviceId=${ada.deviceId}`)).profile.displayName).toBe('afterwards');
});
