import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { expect } from 'vitest';
import { largePhoto } from '../../backend/test-backend.ts';
import { asDataUrl, film } from '../../backend/media/test-video.ts';
import { API, askAllTheTime, clock, folder, get, GREEDY, HOSTILE, JSON_TYPE, longestWait, lookAround, open, PAUSE_MS, phone, post, route, times } from './attacker.ts';

type Attack = [name: string, attack: () => Promise<unknown>];

/** Too much sent, or too slowly, or never read. */
export const UPLOADS: Attack[] = [
  ['95 MB of nothing', () => post(`${API}/route`, Buffer.alloc(95_000_000, '{},'))],
  ['60 MB of nothing where videos go', async () => expect(await post(`${API}/captures`, `[${'{},'.repeat(20_000_000)}0]`)).toBe(413)],
  ['twenty scenes of nothing', () => Promise.all(times(20, () => post('/api/kt-eye-context-direct', `[${'{},'.repeat(2_500_000)}0]`)))],
  ['190 questions of a megabyte', () => Promise.all(times(190, () => post('/api/korvel-eye/chat', Buffer.alloc(1_000_000, 'a'))))],
  [
    'forty half-sent videos',
    async () => {
      const uploads = times(40, () => open('POST', `${API}/captures`, JSON_TYPE));
      const half = Buffer.alloc(20_000_000, ' ');
      for (const upload of uploads) upload.write(half);
      await wait(PAUSE_MS);
      for (const upload of uploads) upload.destroy();
    },
  ],
  [
    'six hundred half-sent requests',
    async () => {
      const requests: ReturnType<typeof open>[] = [];
      while (requests.length < 600) {
        const some = times(10, () => open('POST', `${API}/route`, { ...JSON_TYPE, 'Content-Length': 900_000 }));
        requests.push(...some);
        // Each is a handshake, which costs both sides the same: a slow machine gets its time for it.
        await Promise.all(some.map((request) => new Promise((resolve) => request.write('{', resolve))));
      }
      await wait(PAUSE_MS);
      for (const request of requests) request.destroy();
    },
  ],
  [
    'a video that nobody who asked for it reads',
    async () => {
      const evidenceVideo = asDataUrl(film([[640, 480]], Buffer.alloc(30_000_000)));
      await post(`${API}/community-hazards`, JSON.stringify({ type: 'ice', lat: 42, lng: -71, deviceId: 'ktd-a-hostile-phone', evidenceVideo }));
      const { results } = JSON.parse(await get(`${API}/community-hazards`)) as { results: Array<{ videoUrl: string }> };
      const watching = times(25, () => open('GET', results[0]!.videoUrl).end());
      await Promise.all(watching.map((request) => once(request, 'response')));
      await wait(PAUSE_MS);
      for (const request of watching) request.destroy();
    },
  ],
];

/** Little asked that costs the servers much. */
export const QUESTIONS: Attack[] = [
  ['searches near a pole', () => Promise.all(times(5, () => get(`${API}/search/suggest?q=zzz&lat=89.9&lng=10&radius=160000`)))],
  ['twenty looks around at twenty places', () => Promise.all(times(20, lookAround))],
  ['190 pieces of the map, each of another town', () => Promise.all(times(190, (i) => get(`${API}/map/tiles/15/${9000 + 9 * i}/12120.pbf`)))],
  ['a search in the whole world', () => get(`${API}/map/geocoder/search?q=zzz&viewbox=-180,-80,180,80`)],
  ['400 questions in one', () => get(`${API}/map/overpass?data=${encodeURIComponent(times(400, (i) => `node[highway=stop](around:5000,${i / 9},20);`).join(''))}`)],
  ['a question of blanks', () => get(`${API}/map/overpass?data=${encodeURIComponent(`node[a=${' '.repeat(1900)}""x](around:10,42.36,-71.06)`)}`)],
  [
    'long questions that say one word again and again',
    () => {
      const message = (i: number) => `${['get', 'find', 'near'][i % 3]} `.repeat(600).slice(0, 2000);
      return Promise.all(times(6, (i) => post('/api/korvel-eye/chat', JSON.stringify({ message: message(i), gps: { lat: 42.36, lng: -71.06 } }))));
    },
  ],
  ['fifty phones that ask for a route', async () => expect(new Set(await Promise.all(times(50, (i) => route(-71.2 - i / 1000))))).toEqual(new Set([200]))],
  ['routes across a continent', () => Promise.race([route(-118, 34), route(-120, 40), wait(2 * PAUSE_MS)])],
];

/** Records that make everybody's lists long. */
export const RECORDS: Attack[] = [
  [
    'four lists of signs from all over the world',
    () => {
      const list = (i: number) => times(500, (j) => ({ type: 'stop', lat: 30 + i, lng: j / 3 }));
      return Promise.all(times(4, (i) => post(`${API}/road/traffic-controls/seed`, JSON.stringify({ lat: 42.36, lng: -71.06, controls: list(i) }), GREEDY)));
    },
  ],
  [
    'a hundred posts by somebody with a huge photo',
    async () => {
      const deviceId = 'ktd-a-phone-with-a-huge-photo';
      const profile = { deviceId, firstName: 'Huge', avatarBase64: largePhoto(1_900_000) };
      expect(await post(`${API}/driver-profile`, JSON.stringify(profile))).toBe(200);
      await Promise.all(times(100, (i) => post(`${API}/ride-posts`, JSON.stringify({ deviceId, caption: `Post ${i}` }))));
      await Promise.all(times(20, () => get(`${API}/ride-posts-feed`)));
    },
  ],
  [
    'a garage full of photos, and a hundred vehicles more',
    async () => {
      const deviceId = 'ktd-a-phone-with-a-fat-garage';
      const save = (vehicles: object[]) => post(`${API}/garage`, JSON.stringify({ deviceId, vehicles }), phone(deviceId, HOSTILE));
      for (const i of times(10, String)) expect(await save([{ id: i, photo: 'A'.repeat(900_000) }])).toBe(200);
      await save(times(100, (i) => ({ id: `another ${i}` })));
    },
  ],
  [
    'an account of 54 phones with ten large photos each',
    async () => {
      const records = new Database(join(folder, 'backend.sqlite'));
      const owner = 'ktd-a-phone-of-fifty-four';
      records.exec(`
        WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 540)
        INSERT INTO vehicles (device_id, vehicle_id, fields, added_at) SELECT '${owner}', i, printf('{"id":"%d","photo":"%.*c"}', i, 1450000, 'a'), i FROM numbers`);
      expect(JSON.parse(await get(`${API}/garage?deviceId=${owner}`))).toMatchObject({ ok: true });
      records.exec(`DELETE FROM vehicles WHERE device_id = '${owner}'`).close();
    },
  ],
  [
    'thousands of reports from hundreds of networks',
    async () => {
      const records = new Database(join(folder, 'backend.sqlite'));
      records.exec(`
        WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 16000)
        INSERT INTO hazards (id, type, lat, lng, fields, network, dismissed, reported_at, confirmed_at, gone_at)
        SELECT 'home ' || i, iif(i % 2, 'ice', 'accident'), 42 + i % 211 * 0.003, -71 + i % 307 * 0.003, '{}', 'home ' || i % 256, 0, ${Date.now()}, ${Date.now()}, ${Date.now() + 3_600_000} FROM numbers`);
      for (const radius of [2000, 100_000]) await get(`${API}/community-hazards?lat=42.3&lng=-70.7&radius=${radius}`);
      await post('/api/korvel-eye/chat', JSON.stringify({ message: 'anything ahead?', gps: { lat: 42.3, lng: -70.7 } }));
      records.exec("DELETE FROM hazards WHERE id LIKE 'home %'").close();
    },
  ],
  [
    'tries to sign in to two hundred thousand invented accounts',
    async () => {
      const records = new Database(join(folder, 'backend.sqlite'));
      records.exec(`
        WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 200000)
        INSERT INTO sign_in_tries (email, tries, until) SELECT printf('%.*c%d@example.com', 230, 'a', i), 1, ${Date.now() + 600_000} FROM numbers`);
      const signIn = (i: number) => post(`${API}/driver-profile/signin`, JSON.stringify({ email: `${i}@example.com`, password: 'a', deviceId: 'ktd-a-phone-that-tries-many' }));
      const begun = clock();
      await Promise.all(times(60, signIn));
      expect(clock() - begun).toBeLessThan(longestWait());
      records.exec('DELETE FROM sign_in_tries').close();
    },
  ],
  [
    'two phones that have written to each other for hours',
    async () => {
      const records = new Database(join(folder, 'backend.sqlite'));
      const writer = 'ktd-a-phone-that-writes-a-lot';
      records.exec(`
        INSERT OR IGNORE INTO drivers (id, holder) VALUES ('writer', '${writer}'), ('reader', 'ktd-a-phone-that-reads-a-lot');
        INSERT OR IGNORE INTO connections (id, asker, asked, status, created_at) VALUES ('known', 'writer', 'reader', 'accepted', 0);
        WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 57560)
        INSERT INTO direct_messages (id, sender, receiver, body, client_id, created_at)
        SELECT i, iif(i % 2, 'writer', 'reader'), iif(i % 2, 'reader', 'writer'), printf('%.1500c', 'a'), i, i FROM numbers`);
      const begun = clock();
      for (const path of ['tambo-messages-all', 'messages/unread', `tambo-messages-thread/${writer}__reader`, 'tambo-messages-all']) {
        expect(JSON.parse(await get(`${API}/${path}`, phone(writer, HOSTILE)))).toMatchObject({ messages: expect.arrayContaining([expect.anything()]) });
      }
      expect(clock() - begun).toBeLessThan(longestWait());
      // Others need the room.
      records.exec("DELETE FROM direct_messages WHERE sender IN ('writer', 'reader')").close();
    },
  ],
  [
    'a long address book, a fat profile, a full garage and long reports, asked for all the time',
    async () => {
      const contacts = times(9000, (i) => ({ name: 'A friend of many names'.repeat(5), phoneHash: String(i).padStart(64, '0') }));
      const profile = { deviceId: GREEDY['X-Device-Id'], avatarBase64: 'A'.repeat(900_000), avatar: 'A'.repeat(900_000) };
      const texts = Object.fromEntries(['label', 'detail', 'description', 'note', 'transcript', 'severity'].map((name) => [name, 'a'.repeat(2000)]));
      expect(await post(`${API}/contacts/sync`, JSON.stringify({ contacts }), GREEDY)).toBe(200);
      expect(await post(`${API}/driver-profile`, JSON.stringify(profile), GREEDY)).toBe(200);
      for (const id of times(10, String)) expect(await post(`${API}/garage`, JSON.stringify({ deviceId: profile.deviceId, vehicle: { id, photo: 'A'.repeat(1_450_000) } }), GREEDY)).toBe(200);
      await Promise.all(times(200, (i) => post(`${API}/community-hazards`, JSON.stringify({ ...texts, source: 'korvel_eye', type: `${i}`, lat: 50, lng: i / 9 }), GREEDY)));
      for (const path of ['contacts', `driver-profile?deviceId=${profile.deviceId}`, `garage?deviceId=${profile.deviceId}`, 'tokens/balance', 'hazards/feed']) await askAllTheTime(path);
    },
  ],
];
