/*
 * Runs fetchInTime against a real local server first, then with fakes of fetch that answer when
 * the test says so or not at all. The fakes note which addresses reach them. From this the tests
 * read who was given a connection and who still waits in line.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { fetchInTime, type InTime } from './fetch-in-time.ts';
import type { Turn } from './request-line.ts';

afterEach(() => void vi.unstubAllGlobals());

test('what comes slowly is fetched whole, what breaks off without a word fails, and an empty answer is one', async () => {
  const server = createServer(({ url }, answer) => {
    if (url === '/empty') return void answer.writeHead(204).end();
    let pieces = 0;
    const writing = setInterval(() => {
      answer.write('.');
      pieces += 1;
      // Twelve pieces 250 ms apart take 3 s, longer than the 2 s of silence allowed, yet no gap
      // comes near that. For /dead the writing stops after the twelfth without an end, so the
      // silence limit has to settle it.
      if (url === '/slow' && pieces === 12) answer.end();
      if (pieces === 12) clearInterval(writing);
    }, 250);
  }).listen(0);
  onTestFinished(() => void server.close().closeAllConnections());
  const get = async (path: string) => (await fetchInTime(`http://localhost:${(server.address() as AddressInfo).port}${path}`, { silenceMs: 2000 })).text();
  expect(await get('/slow')).toBe('.'.repeat(12));
  expect(await get('/empty')).toBe('');
  await expect(get('/dead')).rejects.toThrow('no answer in time');
});

test('what can wait holds four connections to a server together, and urgent requests pass it by', async () => {
  const under: Record<string, Array<(answer: Response) => void>> = {};
  vi.stubGlobal('fetch', (address: string, { signal }: RequestInit) => {
    return new Promise<Response>((resolve, reject) => {
      (under[address] ??= []).push(resolve);
      signal!.addEventListener('abort', () => reject(signal!.reason));
    });
  });
  const ask = (address: string, turn: Turn, more?: InTime) => fetchInTime(address, { turn, ...more }).catch(({ name }: Error) => name);
  // 10 ms let the line move on, but stay well below the 50 ms after which the signs are given up.
  const settled = () => new Promise((resolve) => void setTimeout(resolve, 10));

  const told = ask('/sign', 'telling', { timeoutMs: 50 });
  const toldLater = ask('/sign', 'telling', { timeoutMs: 50 });
  for (let i = 0; i < 5; i += 1) void ask('/tile', 'map');
  void ask('/limit', 'usual');
  void ask('https://elsewhere.example/', 'usual');
  void ask('/sos', 'urgent');
  void ask('/left', 'usual', { keepalive: true });
  await settled();
  // One sign and three tiles make the four. The second sign waits although tiles asked for after
  // it went out, and /limit has no entry because fetch wasn't called for it yet.
  expect(Object.entries(under).map(([address, { length }]) => [address, length])).toEqual([
    ['/sign', 1], ['/tile', 3], ['https://elsewhere.example/', 1], ['/sos', 1], ['/left', 1],
  ]);

  // Neither is waited for any longer than it said, and the place that they had is the next one's.
  expect([await told, await toldLater]).toEqual(['TimeoutError', 'TimeoutError']);
  await settled();
  // The second sign ran out of time while still in line, so it was never sent. The freed place
  // went to /limit, ahead of two tiles that were asked for earlier.
  expect([under['/sign']!.length, under['/tile']!.length, under['/limit']!.length]).toEqual([1, 3, 1]);
  under['/tile']![0]!(new Response('streets'));
  await settled();
  expect(under['/tile']!.length).toBe(4);
});

test('a call for help takes the connection of what can wait longest, and a video on its way leaves room for others', async () => {
  const sent: string[] = [];
  vi.stubGlobal('fetch', (address: string, { signal }: RequestInit) => {
    sent.push(address);
    // WebKit keeps the reason to itself.
    return new Promise((_, reject) => signal!.addEventListener('abort', () => reject(new DOMException('Fetch is aborted', 'AbortError'))));
  });
  const given: string[] = [];
  const ask = (name: string, turn: Turn) =>
    void fetchInTime(`https://busy.example/${name}`, { turn, timeoutMs: 1000 }).catch((error: Error) => given.push(`${name} ${error.name}`));
  for (const name of ['video', 'video2', 'video3']) ask(name, 'parcel');
  for (const name of ['limit', 'hazards']) ask(name, 'usual');
  for (const name of ['route', 'stop']) ask(name, 'urgent');
  // Two parcels, two usual and two urgent requests make six; video3 is held back although it came
  // before four of them.
  expect(sent.map((address) => address.split('/').pop())).toEqual(['video', 'video2', 'limit', 'hazards', 'route', 'stop']);
  ask('sos', 'urgent');
  expect(sent.at(-1)).toMatch(/sos$/);
  // The fake rejects with AbortError; the name seen here is that of the abort reason, which
  // fetchInTime throws in its stead.
  await vi.waitFor(() => expect(given).toEqual(['video TimeoutError']));
});
