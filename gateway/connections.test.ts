/*
 * Tries the connection limits from outside, with real sockets against a test gateway: stalled
 * exchanges, too many connections from one address, a named proxy, unused connections that make
 * room, requests sent ahead, and the gateway's end. The first and the fifth test share one gateway
 * with a patience of a second; the others start and close their own.
 */
import { once } from 'node:events';
import type { ClientRequest, IncomingMessage, ServerResponse } from 'node:http';
import { Agent, request } from 'node:https';
import { connect } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { connect as connectSecurely } from 'node:tls';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { startTestGateway } from './test-gateway.ts';

const PATIENCE_MS = 1000;

let gateway: Awaited<ReturnType<typeof startTestGateway>>;
beforeAll(async () => {
  for (const how of ['log', 'warn', 'error'] as const) vi.spyOn(console, how).mockReturnValue();
  gateway = await startTestGateway([], {}, { patienceMs: PATIENCE_MS });
  gateway.backend.answer = (res, { url }) => {
    // Too much for the buffers on the way, so part of it waits in the gateway while the phone
    // doesn't read.
    if (url === '/media/long') res.end(Buffer.alloc(60_000_000));
    else setTimeout(() => res.end('at last'), url === '/feed/silent' ? 3 * PATIENCE_MS : 0);
  };
});
afterAll(() => gateway.close());

/** How a request ends: with its answer's status, or cut off. */
async function endOf(request: ClientRequest): Promise<number | 'cut off'> {
  // A connection that fails before its answer makes once reject, which becomes an empty list here.
  // The body is thrown away, so that an agent that keeps connections can use this one again.
  const reply = (await once(request, 'response').catch(() => [])) as [IncomingMessage?];
  return reply[0]?.resume().statusCode ?? 'cut off';
}

/** Sends a byte or a packet again and again, as often as asked. */
async function trickle(request: ClientRequest, bytes: number, every: number, times: number): Promise<void> {
  request.on('error', () => {});
  for (let i = 0; i < times && !request.destroyed; i++) {
    request.write(Buffer.alloc(bytes));
    await wait(every);
  }
  request.end();
}

test('whoever stops in the middle of a request is cut off; slow uploads and a silent backend take their time', async () => {
  const halfSent = gateway.open('POST', '/posts/half', { 'content-length': 1000 });
  const byteByByte = gateway.open('POST', '/posts/bytes');
  const relayed = gateway.open('POST', '/api/korvel-eye/chat');
  const slow = gateway.open('POST', '/posts/slow');
  const silent = gateway.open('GET', '/feed/silent');
  const unread = gateway.open('GET', '/media/long');
  // Listened for before the first byte goes out, as some are cut off while others still send.
  const ends = Promise.all([halfSent, byteByByte, relayed, slow, silent].map(endOf));
  halfSent.write('a');
  silent.end();
  unread.end();
  const [video] = (await once(unread, 'response')) as [IncomingMessage];
  const many = 4 * PATIENCE_MS;
  // In a second the first two send about 10 bytes of body, far below the 10,000 that count as
  // moving, and the third up to 50 × 4000 = 200,000. The silent one has sent its request whole and
  // has no answer to take yet, so its wait isn't held against it.
  await Promise.all([trickle(byteByByte, 1, 100, many / 100), trickle(relayed, 1, 100, many / 100), trickle(slow, 4000, 20, many / 20)]);
  expect(await ends).toEqual(['cut off', 'cut off', 'cut off', 200, 200]);
  await expect(text(video)).rejects.toThrow('aborted');
});

test('one address holds so many connections and no more, and others are let in once it leaves', async () => {
  const small = await startTestGateway(['public/index.html'], {}, { connectionsPerClient: 20 });
  const sockets = Array.from({ length: 50 }, () => connect(small.port, '127.0.0.1').on('error', () => {}));
  // None has sent a request or been unused for a second yet, so none makes room: 20 of the 50
  // stay.
  await expect.poll(() => sockets.filter(({ destroyed }) => destroyed).length).toBe(30);
  expect(vi.mocked(console.warn).mock.calls.join()).toMatch(/^\[gateway\] turned away[^,]*GW_PROXIES/);
  for (const socket of sockets) socket.destroy();
  await expect.poll(() => small.ask('GET /').then(({ status }) => status, () => 0)).toBe(200);
  await small.close();
});

test('a proxy that is named holds as many as the phones behind it need', async () => {
  const small = await startTestGateway(['public/index.html'], { GW_PROXIES: 'loopback' }, { connectionsPerClient: 4 });
  const answers = Array.from({ length: 50 }, () => endOf(small.open('GET', '/').end()));
  expect(new Set(await Promise.all(answers))).toEqual(new Set([200]));
  await small.close();
});

test('phones behind one address make room for each other with connections that they keep for later', async () => {
  const small = await startTestGateway(['public/index.html'], {}, { connectionsPerClient: 4 });
  const held: ServerResponse[] = [];
  small.backend.answer = (res) => void held.push(res);
  const phones = Array.from({ length: 5 }, () => new Agent({ keepAlive: true, rejectUnauthorized: false }));
  const ask = (agent: Agent, path = '/') => endOf(request({ port: small.port, agent, path }).end());
  const [first, second, third, fourth, late] = phones as [Agent, Agent, Agent, Agent, Agent];
  // Connections grow old only when the test moves this clock.
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  for (const phone of [first, second, third, fourth]) expect(await ask(phone)).toBe(200);
  expect(await ask(late)).toBe('cut off');
  vi.advanceTimersByTime(2000);
  // All four are unused, more than three quarters, so a second is enough, and the first phone's
  // connection makes room.
  expect(await ask(late)).toBe(200);
  // Whoever keeps most of them busy gets only what nobody has used for long.
  const busy = [second, third, fourth].map((phone) => ask(phone, '/feed'));
  await expect.poll(() => small.asked.length).toBe(3);
  vi.advanceTimersByTime(2000);
  // Only one of four is unused now, which calls for 5 seconds: the late phone's has had 2, and the
  // busy requests have arrived whole, so none of them is given up. After 8 more it has had 10 and
  // goes.
  expect(await ask(first)).toBe('cut off');
  vi.advanceTimersByTime(8000);
  expect(await ask(first)).toBe(200);
  for (const answer of held) answer.end();
  expect(await Promise.all(busy)).toEqual([200, 200, 200]);
  for (const phone of phones) phone.destroy();
  await small.close();
});

test('a connection may ask a little ahead, and ends when it asks for thousands of things at once', async () => {
  const earlier = gateway.asked.length;
  const ask = async (times: number) => {
    const socket = connectSecurely({ port: gateway.port, rejectUnauthorized: false });
    socket.write('GET /feed/ahead HTTP/1.1\r\nHost: a\r\n\r\n'.repeat(times - 1));
    socket.write('GET /feed/ahead HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n');
    return (await text(socket).catch(() => '')).split('at last').length - 1;
  };
  expect(await ask(3)).toBe(3);
  // With 11 requests open, the twelfth ends the connection, and their answers are lost with it.
  expect(await ask(5000)).toBe(0);
  expect(gateway.asked.length - earlier).toBeLessThan(20);
});

test('a gateway that ends waits for nobody who has only connected', async () => {
  const small = await startTestGateway([]);
  const silent = connect(small.port, '127.0.0.1');
  // The answered request gives the gateway time to take the silent connection, which never starts
  // its handshake.
  await Promise.all([once(silent, 'connect'), small.ask('GET /nothing')]);
  await small.close();
  await once(silent, 'close');
});
