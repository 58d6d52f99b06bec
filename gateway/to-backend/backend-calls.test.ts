import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { startTestGateway } from '../test-gateway.ts';

let gateway: Awaited<ReturnType<typeof startTestGateway>>;
const log = vi.spyOn(console, 'log').mockReturnValue();
const errorLog = vi.spyOn(console, 'error').mockReturnValue();
vi.spyOn(console, 'warn').mockReturnValue();

beforeAll(async () => {
  gateway = await startTestGateway(['public/index.html']);
});

afterEach(() => {
  gateway.asked.length = 0;
  vi.clearAllMocks();
});

afterAll(() => gateway.close());

const logged = (spy: typeof log) => spy.mock.calls.map((line) => line.join(' '));

test('a proxy passes path, headers and body on as they came', async () => {
  const path = '/api/korvel-tambo//a@b:z/c%2Fd/route?x=1&&y=%zz?z';
  const headers = {
    'content-type': 'application/json',
    authorization: 'Bearer a',
    cookie: 'a=1; b=2',
    'x-forwarded-for': '10.0.0.1',
  };
  const body = Buffer.concat([Buffer.from('{not json'), Buffer.alloc(3_000_000, 'é')]);
  await gateway.ask(`POST ${path}`, { ...headers, expect: '100-continue', upgrade: 'websocket' }, body);

  const [asked] = gateway.asked;
  expect(asked).toMatchObject({ method: 'POST', url: path });
  expect(asked!.body === body.toString()).toBe(true);
  expect(asked!.headers).toEqual({
    ...headers,
    'content-length': String(body.length),
    connection: 'keep-alive',
    host: new URL(gateway.backendAddress).host,
  });
});

test('a streamed DELETE stays one request', async () => {
  const smuggled = 'GET /admin HTTP/1.1\r\nHost: a\r\n\r\n';
  await gateway.ask('DELETE /api/korvel-tambo/saved-places/home', { 'transfer-encoding': 'chunked' }, smuggled);
  await gateway.ask('GET /profiles');
  expect(gateway.asked.map(({ method, url, body }) => [method, url, body])).toEqual([
    ['DELETE', '/api/korvel-tambo/saved-places/home', smuggled],
    ['GET', '/profiles', ''],
  ]);
});

test("the backend's status and headers win", async () => {
  const ask = (path: string) => gateway.ask(`GET ${path}`);
  const sent = { location: '/login?a', 'cache-control': 'private', 'set-cookie': ['a=1', 'b=2'] };
  gateway.backend.answer = (res) => res.writeHead(302, { ...sent, connection: 'close' }).end();
  expect(await ask('/profile')).toMatchObject({ status: 302, headers: { ...sent, pragma: 'no-cache', connection: 'keep-alive' } });

  gateway.backend.answer = (res) => res.end('photo');
  const upload = await ask('/uploads/photo.jpg');
  expect(upload.body).toBe('photo');
  expect(upload.headers['cache-control']).toBeUndefined();
});

test('secrets never reach the log', async () => {
  await gateway.ask('GET /api/korvel-tambo/garage?deviceId=ktd-1&a=1&email=a%40b.c&sp_access_token=t1&token');
  await gateway.ask('POST /wallet/pay?deviceId=ktd-1');
  await gateway.ask('GET /api/korvel-tambo/tambo-messages-thread/ktd-1__a?userId=ktd-1');
  const shown = '/api/korvel-tambo/garage?deviceId=***&a=1&email=***&sp_access_token=***&token=***';
  const thread = '/api/korvel-tambo/tambo-messages-thread/***?userId=***';
  expect(logged(log)).toEqual([
    `[gateway][proxyReq] method=GET incoming=${shown} forwarding=${shown}`,
    '[gateway][wallet] POST /wallet/pay?deviceId=*** forwarding=/wallet/pay?deviceId=***',
    `[gateway][proxyReq] method=GET incoming=${thread} forwarding=${thread}`,
  ]);
});

test('the co-pilot relay sends the content type and the body alone', async () => {
  gateway.backend.answer = (res) => res.writeHead(201, { 'Content-Type': 'application/json' }).end('{"say":"é"}');
  const secret = { Authorization: 'Bearer a', Cookie: 'a=1' };
  const reply = await gateway.ask('POST /api/korvel-eye/chat?a=%20', { ...secret, 'Content-Type': 'text/plain' }, 'grüezi');
  expect(reply).toMatchObject({ status: 201, body: '{"say":"é"}' });
  expect(reply.headers['content-type']).toBe('application/json; charset=utf-8');
  await gateway.ask('DELETE /api/korvel-eye/memory', secret, 'all');

  const [chat, removal] = gateway.asked;
  expect(chat).toMatchObject({ url: '/api/korvel-eye/chat?a=%20', body: 'grüezi' });
  expect(Object.keys(chat!.headers).toSorted()).toEqual(['connection', 'content-length', 'content-type', 'host']);
  expect(removal).toMatchObject({ method: 'DELETE', body: 'all', headers: { 'content-type': 'application/json' } });
});

test('the direct relays send JSON and identity', async () => {
  const identity = { authorization: 'Bearer a', 'x-user-id': 'u1' };
  const json = { 'Content-Type': 'application/json' };
  await gateway.ask('POST /gateway-post/p1/comment', { ...identity, ...json }, '{ "text": "é" }');
  await gateway.ask('POST /api/kt-eye-context-direct', { 'Content-Type': 'text/plain' }, 'not json');
  expect(gateway.asked).toMatchObject([
    { url: '/feed/p1/comment', body: '{"text":"é"}', headers: { ...identity, 'x-user-role': '' } },
    { url: '/api/korvel-eye/context', body: '{}', headers: { 'content-type': 'application/json' } },
  ]);
});

test('what a relay would have to hold is refused when it is broken, too large, too heavy or packed', async () => {
  const status = async (path: string, body: string, headers = {}) =>
    (await gateway.ask(`POST ${path}`, { 'Content-Type': 'application/json', ...headers }, body)).status;
  expect(await status('/api/kt-debug/gps-direct', '{')).toBe(400);
  expect(await status('/api/kt-debug/gps-direct', JSON.stringify('a'.repeat(102_400)))).toBe(413);
  expect(await status('/api/kt-eye-context-direct', `[${'{},'.repeat(2_000_000)}0]`)).toBe(413);
  expect(await status('/api/kt-eye-context-direct', '{}', { 'Content-Encoding': 'gzip' })).toBe(415);
  expect(await status('/api/korvel-eye/context', 'a'.repeat(9_000_000))).toBe(413);
  expect(await status('/api/korvel-eye/chat', 'a'.repeat(2_000_000))).toBe(413);
  expect(gateway.asked).toEqual([]);
});

test('a reply that breaks off ends incomplete', async () => {
  gateway.backend.answer = (res) => {
    res.writeHead(200, { 'Content-Length': 100 }).write('half');
    setTimeout(() => res.destroy(), 20);
  };
  await expect(gateway.ask('GET /feed')).rejects.toThrow('aborted');
  expect(logged(errorLog)).toEqual(['[gateway] feedProxy error: aborted']);
});

test('a client that leaves frees the backend', async () => {
  const freed = new Promise((resolve) => {
    gateway.backend.answer = (res) => {
      res.on('close', resolve).write('first');
    };
  });
  const request = gateway.open('GET', '/feed').end();
  const [reply] = (await once(request, 'response')) as [IncomingMessage];
  reply.on('error', () => {});
  request.destroy();
  await freed;
});

test('with the backend away each call fails as such, and the gateway lives on', async () => {
  const alone = await startTestGateway(['public/index.html'], { API_TARGET: 'http://127.0.0.1:1' });
  const ask = async (request: string, sent?: string) => {
    const { status, body } = await alone.ask(request, {}, sent);
    return `${status} ${body}`;
  };
  const answers = [
    await ask('POST /wallet', 'a'.repeat(200_000)),
    await ask('GET /login'),
    await ask('POST /api/korvel-eye/chat', 'a'),
    await ask('GET /gateway-feed'),
    await ask('GET /gateway-post/p1'),
    await ask('GET /'),
  ];
  await alone.close();
  expect(answers).toEqual([
    '502 {"ok":false,"error":"wallet_proxy_failed"}',
    '502 {"ok":false,"error":"bad_gateway"}',
    '502 {"ok":false,"error":"korvel_eye_proxy_failed","detail":"connect ECONNREFUSED 127.0.0.1:1"}',
    '500 {"ok":false,"error":"gateway_feed_failed","message":"fetch failed"}',
    '500 {"ok":false,"error":"gateway_post_get_error"}',
    '200 public/index.html',
  ]);
  expect(logged(errorLog)).toContain('[gateway][wallet] proxy error: connect ECONNREFUSED 127.0.0.1:1');
});

test('whatever the backend answers, phones get an answer, and the gateway goes on', async () => {
  const heads = ['042 Odd', '000 None', '101 Switching', '200 O\x01K', '200 OK', '200 OK\r\nTrailer: X-Sum', '200 OK\r\nContent-Type: ;;'];
  for (const path of ['/feed/1', '/gateway-post/1', '/api/korvel-eye/chat']) {
    for (const head of heads) {
      gateway.backend.answer = (res) => res.socket!.end(`HTTP/1.1 ${head}\r\nContent-Length: 1\r\n\r\nmore than one`);
      expect((await gateway.ask(`GET ${path}`)).status, `${path} ${head}`).toBeGreaterThanOrEqual(200);
    }
  }
  gateway.backend.answer = (res) => res.socket!.end('HTTP/1.1 200 OK\r\nContent-Encoding: gzip\r\nContent-Length: 1\r\n\r\nmore than one');
  const failed = await gateway.ask('GET /feed/1');
  expect([failed.status, failed.headers['content-encoding'], JSON.parse(failed.body)]).toEqual([502, undefined, { ok: false, error: 'bad_gateway' }]);
  gateway.backend.answer = (res) => res.end('well');
  expect((await gateway.ask('GET /feed/1')).body).toBe('well');
});
