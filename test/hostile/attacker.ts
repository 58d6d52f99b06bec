/** What a hostile phone has at hand: servers of its own to attack, and another phone that tells how long it waits. */
import { AsyncLocalStorage } from 'node:async_hooks';
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import https from 'node:https';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect } from 'vitest';
import { ownTime, threadName } from '../kit/own-time.ts';

/** While any of this goes on, another phone waits no longer than this for its speed limit and for a page. */
const LONGEST_WAIT_MS = 1000;
/** A slow machine needs longer for a single look around, which nobody can be spared; this many in a row are too much. */
const LOOKS = 6;
/** Gateway and backend together, as the README says. */
const MOST_MEMORY_MB = 2000;

export const agent = new https.Agent({ rejectUnauthorized: false, maxSockets: Infinity });
export const JSON_TYPE = { 'Content-Type': 'application/json' };
export const API = '/api/korvel-tambo';

let stack: ChildProcess;
let bystander: ChildProcess;
export let folder: string;
let port: number;
let lookMs: number;
/** In ms, without what other programs take from the servers and from the test. */
export let clock: () => number;

interface Health {
  memory: number;
  ended: number;
}

/** With memory as `npm start` has it, whatever suits the tests. */
const env = { ...process.env, GLIBC_TUNABLES: undefined };
const start = (name: string, settings = {}) => fork(new URL(name, import.meta.url), { execArgv: ['--import', 'tsx'], env: { ...env, ...settings } });
async function askProcess<Answer>(process: ChildProcess, message: string): Promise<Answer> {
  process.send(message);
  const [answer] = await once(process, 'message');
  return answer as Answer;
}

/** Starts what is attacked, for all tests of a file. */
export function startServers(settings?: () => Promise<NodeJS.ProcessEnv>): void {
  beforeAll(async () => {
    stack = start('stack.ts', await settings?.());
    bystander = start('bystander.ts');
    const [ready] = (await once(stack, 'message')) as [{ port: number; folder: string; threads: string[] }];
    ({ port, folder } = ready);
    clock = ownTime([threadName(), ...ready.threads]);
    bystander.send(ready);
    // The first one also warms up the machine.
    for (const place of [100, 104]) {
      const begun = clock();
      await lookAround(place);
      lookMs = clock() - begun;
    }
  });
  afterAll(async () => {
    for (const process of [bystander, stack]) {
      process.disconnect();
      await once(process, 'exit');
    }
    rmSync(folder, { recursive: true, force: true });
  });
}

/** From where somebody attacks who has more than one address. */
export const ownAddress = new AsyncLocalStorage<string>();

export function open(method: string, path: string, headers = {}) {
  const request = https.request({ host: '127.0.0.1', port, method, path, headers, agent, localAddress: ownAddress.getStore() });
  request.on('error', () => {});
  return request;
}

/** The answer's status, or 0 when the connection was ended. */
export async function post(path: string, body: string | Buffer, headers = {}): Promise<number> {
  const request = open('POST', path, { ...JSON_TYPE, ...headers, 'Content-Length': Buffer.byteLength(body) });
  request.end(body);
  const answer = (await Promise.race([once(request, 'response'), once(request, 'close')]).catch(() => [])) as { statusCode?: number; resume?(): void }[];
  answer[0]?.resume?.();
  return answer[0]?.statusCode ?? 0;
}

export const route = (lng: number, lat = 42.36, headers: object = { 'X-Device-Id': `ktd-a-phone-going-to-${lng}` }) => {
  const trip = { origin: { lat: 42.36, lng: -71.06 }, destination: { lat, lng } };
  return post(`${API}/route`, JSON.stringify(trip), headers);
};
/** Nobody has been there, so the world is laid out first: by everything that does so in turn. */
export function lookAround(i: number): Promise<unknown> {
  const [lat, lng] = [30 + i / 3, i];
  const ways = [
    () => get(`${API}/search/suggest?q=zzz&lat=${lat}&lng=${lng}&radius=5000`),
    () => get(`${API}/road/traffic-controls?lat=${lat}&lng=${lng}&radius=5000`),
    () => get(`${API}/map/geocoder/search?q=zzz&viewbox=${lng - 0.1},${lat - 0.1},${lng + 0.1},${lat + 0.1}`),
    () => post('/api/korvel-eye/chat', JSON.stringify({ message: 'where is zzz', gps: { lat, lng } })),
  ];
  return ways[i % ways.length]!();
}
export const times = <T>(count: number, make: (i: number) => T): T[] => Array.from({ length: count }, (_, i) => make(i));
/** Requests that stay open while everybody else goes on. */
export const PAUSE_MS = 1000;

/** A phone gives itself any name, and claims any network; a proxy before the gateway tells its address. */
export const phone = (deviceId: string, address: string) => ({
  'X-Device-Id': deviceId,
  'X-Phone-Network': deviceId,
  'X-Forwarded-For': `${deviceId}, ${address}`,
});
export const [HOSTILE, HONEST, ANOTHER] = ['192.0.2.1', '192.0.2.2', '192.0.2.3'];
export const GREEDY = phone('ktd-a-greedy-phone-of-many', HOSTILE);

/** One phone asks for the same again and again, as often at once as it may, and leaves before it has everything. */
export async function askAllTheTime(path: string): Promise<void> {
  const requests = times(190, () => open('GET', `${API}/${path}`, GREEDY).end());
  await wait(3 * PAUSE_MS);
  for (const request of requests) request.destroy();
}

export async function get(path: string, headers = {}): Promise<string> {
  const [reply] = (await once(open('GET', path, headers).end(), 'response')) as [AsyncIterable<Buffer>];
  const chunks: Buffer[] = [];
  for await (const chunk of reply) chunks.push(chunk);
  return Buffer.concat(chunks).toString();
}

/** How long a phone may wait on this machine: as many looks around as nobody would notice on a fast one. */
export const longestWait = () => Math.max(LONGEST_WAIT_MS, LOOKS * lookMs);

export async function expectHealth(): Promise<void> {
  const { memory, ended } = await askProcess<Health>(stack, 'tell');
  console.log(`memory ${Math.round(memory)} MB`);
  expect(memory).toBeLessThan(MOST_MEMORY_MB);
  expect(ended).toBe(0);
}

/** Something else may come between once. A server that lets one phone stop others does so each time. */
const MEASURES = 5;

/** For all of them, on a machine that has little time for any. */
export const MEASURES_TAKE_MS = 600_000;

export async function expectOthersToGoOn(attack: () => Promise<unknown>): Promise<void> {
  for (let left = MEASURES - 1; ; left--) {
    await askProcess(bystander, 'tell');
    await attack();
    const longest = await askProcess<number>(bystander, 'tell');
    console.log(`a look takes ${Math.round(lookMs)} ms; longest wait ${Math.round(longest)} ms`);
    if (longest > longestWait() && left > 0) continue;
    expect(longest).toBeLessThan(longestWait());
    return expectHealth();
  }
}
