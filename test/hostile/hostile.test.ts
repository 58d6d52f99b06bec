import { AsyncLocalStorage } from 'node:async_hooks';
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import https from 'node:https';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';

/** While any of this goes on, another phone waits no longer than this for its speed limit and for a page. */
const LONGEST_WAIT_MS = 1000;
/** A busy machine delays even a process that does nothing; one that works waits its turn many times over. */
const TURNS = 30;
/** A slow machine needs longer for a single look around, which nobody can be spared; this many in a row are too much. */
const LOOKS = 6;
/** Gateway and backend together, as the README says. */
const MOST_MEMORY_MB = 2000;

const agent = new https.Agent({ rejectUnauthorized: false, maxSockets: Infinity });
const JSON_TYPE = { 'Content-Type': 'application/json' };
const API = '/api/korvel-tambo';

let stack: ChildProcess;
let bystander: ChildProcess;
let folder: string;
let port: number;
let lookMs: number;

interface Health {
  memory: number;
  ended: number;
}

const start = (name: string) => fork(new URL(name, import.meta.url), { execArgv: ['--import', 'tsx'] });
async function askProcess<Answer>(process: ChildProcess, message: string): Promise<Answer> {
  process.send(message);
  const [answer] = await once(process, 'message');
  return answer as Answer;
}

beforeAll(async () => {
  stack = start('stack.ts');
  bystander = start('bystander.ts');
  [{ port, folder }] = (await once(stack, 'message')) as [{ port: number; folder: string }];
  bystander.send(port);
  // The first one also warms up the machine.
  for (const place of [100, 104]) {
    const begun = performance.now();
    await lookAround(place);
    lookMs = performance.now() - begun;
  }
}, 60_000);
afterAll(() => {
  for (const process of [stack, bystander]) process.disconnect();
  rmSync(folder, { recursive: true, force: true });
});

/** From where somebody attacks who has more than one address. */
const ownAddress = new AsyncLocalStorage<string>();

function open(method: string, path: string, headers = {}) {
  const request = https.request({ host: '127.0.0.1', port, method, path, headers, agent, localAddress: ownAddress.getStore() });
  request.on('error', () => {});
  return request;
}

/** The answer's status, or 0 when the connection was ended. */
async function post(path: string, body: string | Buffer, headers = {}): Promise<number> {
  const request = open('POST', path, { ...JSON_TYPE, ...headers, 'Content-Length': Buffer.byteLength(body) });
  request.end(body);
  const answer = (await Promise.race([once(request, 'response'), once(request, 'close')]).catch(() => [])) as { statusCode?: number; resume?(): void }[];
  answer[0]?.resume?.();
  return answer[0]?.statusCode ?? 0;
}

const route = (lng: number, lat = 42.36, headers: object = { 'X-Device-Id': `ktd-a-phone-going-to-${lng}` }) => {
  const trip = { origin: { lat: 42.36, lng: -71.06 }, destination: { lat, lng } };
  return post(`${API}/route`, JSON.stringify(trip), headers);
};
/** Nobody has been there, so the world is laid out first: by everything that does so in turn. */
function lookAround(i: number): Promise<unknown> {
  const [lat, lng] = [30 + i / 3, i];
  const ways = [
    () => get(`${API}/search/suggest?q=zzz&lat=${lat}&lng=${lng}&radius=5000`),
    () => get(`${API}/road/traffic-controls?lat=${lat}&lng=${lng}&radius=5000`),
    () => get(`${API}/map/geocoder/search?q=zzz&viewbox=${lng - 0.1},${lat - 0.1},${lng + 0.1},${lat + 0.1}`),
    () => post('/api/korvel-eye/chat', JSON.stringify({ message: 'where is zzz', gps: { lat, lng } })),
  ];
  return ways[i % ways.length]!();
}
const times = <T>(count: number, make: (i: number) => T): T[] => Array.from({ length: count }, (_, i) => make(i));
/** Requests that stay open while everybody else goes on. */
const PAUSE_MS = 1000;

/** A phone gives itself any name, and claims any network; a proxy before the gateway tells its address. */
const phone = (deviceId: string, address: string) => ({
  'X-Device-Id': deviceId,
  'X-Phone-Network': deviceId,
  'X-Forwarded-For': `${deviceId}, ${address}`,
});
const [HOSTILE, HONEST, ANOTHER] = ['192.0.2.1', '192.0.2.2', '192.0.2.3'];
const GREEDY = phone('ktd-a-greedy-phone-of-many', HOSTILE);

/** One phone asks for the same again and again, as often at once as it may, and leaves before it has everything. */
async function askAllTheTime(path: string): Promise<void> {
  const requests = times(190, () => open('GET', `${API}/${path}`, GREEDY).end());
  await wait(3 * PAUSE_MS);
  for (const request of requests) request.destroy();
}

const ATTACKS: Array<[name: string, attack: () => Promise<unknown>]> = [
  ['95 MB of nothing', () => post(`${API}/route`, Buffer.alloc(95_000_000, '{},'))],
  ['60 MB of nothing where videos go', async () => expect(await post(`${API}/captures`, `[${'{},'.repeat(20_000_000)}0]`)).toBe(413)],
  ['twenty scenes of nothing', () => Promise.all(times(20, () => post('/api/kt-eye-context-direct', `[${'{},'.repeat(2_500_000)}0]`)))],
  ['190 questions of a megabyte', () => Promise.all(times(190, () => post('/api/korvel-eye/chat', Buffer.alloc(1_000_000, 'a'))))],
  ['searches near a pole', () => Promise.all(times(5, () => get(`${API}/search/suggest?q=zzz&lat=89.9&lng=10&radius=160000`)))],
  ['twenty looks around at twenty places', () => Promise.all(times(20, lookAround))],
  [
    'four lists of signs from all over the world',
    () => {
      const list = (i: number) => times(500, (j) => ({ type: 'stop', lat: 30 + i, lng: j / 3 }));
      return Promise.all(times(4, (i) => post(`${API}/road/traffic-controls/seed`, JSON.stringify({ lat: 42.36, lng: -71.06, controls: list(i) }), GREEDY)));
    },
  ],
  ['a search in the whole world', () => get(`${API}/map/geocoder/search?q=zzz&viewbox=-180,-80,180,80`)],
  [
    'a hundred posts by somebody with a huge photo',
    async () => {
      const deviceId = 'ktd-a-phone-with-a-huge-photo';
      const profile = { deviceId, firstName: 'Huge', avatarBase64: `data:image/jpeg;base64,${'A'.repeat(1_900_000)}` };
      expect(await post(`${API}/driver-profile`, JSON.stringify(profile))).toBe(200);
      await Promise.all(times(100, (i) => post(`${API}/ride-posts`, JSON.stringify({ deviceId, caption: `Post ${i}` }))));
      await Promise.all(times(20, () => get(`${API}/ride-posts-feed`)));
    },
  ],
  ['400 questions in one', () => get(`${API}/map/overpass?data=${encodeURIComponent(times(400, (i) => `node[highway=stop](around:5000,${i / 9},20);`).join(''))}`)],
  ['a question of blanks', () => get(`${API}/map/overpass?data=${encodeURIComponent(`node[a=${' '.repeat(1900)}""x](around:10,42.36,-71.06)`)}`)],
  ['fifty phones that ask for a route', async () => expect(new Set(await Promise.all(times(50, (i) => route(-71.2 - i / 1000))))).toEqual(new Set([200]))],
  ['routes across a continent', () => Promise.race([route(-118, 34), route(-120, 40), wait(2 * PAUSE_MS)])],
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
      const evidenceVideo = `data:video/webm;base64,${'A'.repeat(40_000_000)}`;
      await post(`${API}/community-hazards`, JSON.stringify({ type: 'ice', lat: 42, lng: -71, deviceId: 'ktd-a-hostile-phone', evidenceVideo }));
      const { results } = JSON.parse(await get(`${API}/community-hazards`)) as { results: Array<{ videoUrl: string }> };
      const watching = times(25, () => open('GET', results[0]!.videoUrl).end());
      await Promise.all(watching.map((request) => once(request, 'response')));
      await wait(PAUSE_MS);
      for (const request of watching) request.destroy();
    },
  ],
  [
    'two phones that have written to each other for hours',
    async () => {
      const records = new Database(join(folder, 'backend.sqlite'));
      const writer = 'ktd-a-phone-that-writes-a-lot';
      records.exec(`
        INSERT INTO drivers (id, holder) VALUES ('writer', '${writer}'), ('reader', 'ktd-a-phone-that-reads-a-lot');
        INSERT INTO connections (id, asker, asked, status, created_at) VALUES ('known', 'writer', 'reader', 'accepted', 0);
        WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 57560)
        INSERT INTO direct_messages (id, sender, receiver, body, client_id, created_at)
        SELECT i, iif(i % 2, 'writer', 'reader'), iif(i % 2, 'reader', 'writer'), printf('%.1500c', 'a'), i, i FROM numbers`);
      const begun = performance.now();
      for (const path of ['tambo-messages-all', 'messages/unread', `tambo-messages-thread/${writer}__reader`, 'tambo-messages-all']) {
        expect(JSON.parse(await get(`${API}/${path}`, phone(writer, HOSTILE)))).toMatchObject({ messages: expect.arrayContaining([expect.anything()]) });
      }
      expect(performance.now() - begun).toBeLessThan(Math.max(LONGEST_WAIT_MS, LOOKS * lookMs));
      // Others need the room.
      records.exec("DELETE FROM direct_messages WHERE sender IN ('writer', 'reader')").close();
    },
  ],
  [
    'a long address book, a fat profile and long reports, asked for all the time',
    async () => {
      const contacts = times(9000, (i) => ({ name: 'A friend of many names'.repeat(5), phoneHash: String(i).padStart(64, '0') }));
      const profile = { deviceId: GREEDY['X-Device-Id'], avatarBase64: 'A'.repeat(900_000), avatar: 'A'.repeat(900_000) };
      const texts = Object.fromEntries(['label', 'detail', 'description', 'note', 'transcript', 'severity'].map((name) => [name, 'a'.repeat(2000)]));
      expect(await post(`${API}/contacts/sync`, JSON.stringify({ contacts }), GREEDY)).toBe(200);
      expect(await post(`${API}/driver-profile`, JSON.stringify(profile), GREEDY)).toBe(200);
      await Promise.all(times(200, (i) => post(`${API}/community-hazards`, JSON.stringify({ ...texts, source: 'korvel_eye', type: `${i}`, lat: 50, lng: i / 9 }), GREEDY)));
      for (const path of ['contacts', `driver-profile?deviceId=${GREEDY['X-Device-Id']}`, 'tokens/balance', 'hazards/feed']) await askAllTheTime(path);
    },
  ],
];

async function get(path: string, headers = {}): Promise<string> {
  const [reply] = (await once(open('GET', path, headers).end(), 'response')) as [AsyncIterable<Buffer>];
  const chunks: Buffer[] = [];
  for await (const chunk of reply) chunks.push(chunk);
  return Buffer.concat(chunks).toString();
}

// The machine may be busy with something else just then. A server that lets one phone stop others does so each time.
test.each(ATTACKS)('%s: others go on, and memory has its bound', { retry: 2 }, async (_name, attack) => {
  await askProcess(bystander, 'tell');
  await attack();
  const { longest, delay } = await askProcess<{ longest: number; delay: number }>(bystander, 'tell');
  const { memory, ended } = await askProcess<Health>(stack, 'tell');
  console.log(`a look takes ${Math.round(lookMs)} ms; longest wait ${Math.round(longest)} ms, ${Math.round(delay)} ms from the machine's load; memory ${Math.round(memory)} MB`);
  expect(longest).toBeLessThan(Math.max(LONGEST_WAIT_MS, LOOKS * lookMs) + TURNS * delay);
  expect(memory).toBeLessThan(MOST_MEMORY_MB);
  expect(ended).toBe(0);
});

test('all of it at once, from many addresses: memory still has its bound, and the backend goes on', async () => {
  await Promise.allSettled(ATTACKS.map(([, attack], i) => ownAddress.run(`127.0.0.${i + 2}`, attack)));
  const { memory, ended } = await askProcess<Health>(stack, 'tell');
  console.log(`memory ${Math.round(memory)} MB`);
  expect(memory).toBeLessThan(MOST_MEMORY_MB);
  expect(ended).toBe(0);
  // A busy machine needs its time for the handshakes.
}, 180_000);

const photo = `data:image/jpeg;base64,${'A'.repeat(1_000_000)}`;
const report = (type: string) => JSON.stringify({ type, lat: -40, lng: 20, evidenceImage: photo });
const hazards = async () => (JSON.parse(await get(`${API}/hazards/feed?lat=-40&lng=20`)) as { results: Array<{ id: string; type: string }> }).results;

// Measured beside whatever else the machine does, so one slow moment isn't the last word.
test('one phone under 190 names jumps no queue', { retry: 2 }, async () => {
  const look = (lat: number, lng: number, headers: object) => get(`${API}/road/traffic-controls?lat=${lat}&lng=${lng}&radius=5000`, headers);
  const crowd = times(190, (i) => {
    const invented = phone(`ktd-an-invented-name-${i}`, HOSTILE);
    return i % 2 ? route(-71.5 - i / 10_000, 42.36, invented) : look(20, i / 3, invented);
  });
  const driver = phone('ktd-an-honest-driver', HONEST);
  const waits: number[] = [];
  for (const lng of [10, 20, 30]) {
    const asked = performance.now();
    await Promise.all([route(-71.06 - lng / 1000, 42.36, driver), look(10, lng, driver)]);
    waits.push(performance.now() - asked);
  }
  agent.destroy();
  await Promise.allSettled(crowd);
  console.log(`the honest driver waited ${waits.map(Math.round).join(', ')} ms`);
  // The first one may still wait for the crowd's handshakes.
  expect(Math.min(...waits)).toBeLessThan(Math.max(LONGEST_WAIT_MS, LOOKS * lookMs));
});

test('one phone under ever new names fills up no room but its own', async () => {
  for (const [path, field, size] of [['captures', 'mediaImage', 7_900_000], ['driver-profile', 'avatarBase64', 1_900_000]] as const) {
    const large = `data:image/jpeg;base64,${'A'.repeat(size)}`;
    let status = 200;
    for (let i = 0; i < 100 && status === 200; i++) {
      const deviceId = `ktd-an-invented-name-${i}`;
      status = await post(`${API}/${path}`, JSON.stringify({ deviceId, [field]: large }), phone(deviceId, HOSTILE));
    }
    expect(status).toBe(507);
  }
  expect(await post(`${API}/community-hazards`, report('flood'), phone('ktd-an-honest-driver', HONEST))).toBe(200);
  expect(await hazards()).toMatchObject([{ type: 'flood' }]);
});

test('two invented drivers dismiss nothing; two real ones do', async () => {
  await post(`${API}/community-hazards`, report('ice'), phone('ktd-who-reported-it', HONEST));
  const { id } = (await hazards()).find(({ type }) => type === 'ice')!;
  const drivers = [[1, HOSTILE], [2, HOSTILE], [3, HONEST], [4, ANOTHER]].map(([i, address]) => phone(`ktd-somebody-who-drives-${i}`, String(address)));
  const beAt = (lat: number) => Promise.all(drivers.map((driver) => get(`${API}/road/speed-limit?lat=${lat}&lng=20&speed=60`, driver)));
  await beAt(-40);
  // 450 m, faster than any car would be a jump.
  await wait(7000);
  await beAt(-40.00405);
  // Nobody's word counts on the first day.
  new Database(join(folder, 'backend.sqlite')).exec('UPDATE drives SET ended_at = ended_at - 24 * 3600000').close();
  const dismiss = (some: typeof drivers) => Promise.all(some.map((driver) => post(`${API}/community-hazards/${id}/dismiss`, '{}', driver)));
  const isThere = async () => (await hazards()).some((hazard) => hazard.id === id);
  await dismiss(drivers.slice(0, 2));
  expect(await isThere()).toBe(true);
  await dismiss(drivers.slice(2));
  expect(await isThere()).toBe(false);
});
