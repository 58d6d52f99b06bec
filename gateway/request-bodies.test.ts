/*
 * Sends real requests over HTTP to a small Express app and checks that boundedBodies lets an
 * honest upload through while others hold as much as they can. Each request names its network in a
 * header, so one machine can play many. The tests share one server and its running total, so each
 * destroys the hostile requests that it opened.
 */
import { once } from 'node:events';
import { type ClientRequest, request as ask, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { promisify } from 'node:util';
import express from 'express';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { boundedBodies, jsonBody } from './request-bodies.ts';

const MOST_BYTES = 20_000_000;

let server: Server;
beforeAll(async () => {
  // The bound comes before the JSON reader, so it counts each piece of a body as it arrives, also
  // of bodies that the reader then refuses.
  const app = express().disable('etag').use(boundedBodies(MOST_BYTES, (request) => request.get('network')!), jsonBody('5mb'));
  app.post('/', (request, response) => void response.send(Buffer.alloc(request.body.answer ?? 0)));
  // The bound's own close listener was added first and has let go of the request by the time this
  // one answers.
  app.post('/late', (_request, response) => void response.on('close', () => response.send(Buffer.alloc(MOST_BYTES / 3))));
  app.use(((_error, _request, response, _next) => void response.sendStatus(415)) as express.ErrorRequestHandler);
  server = app.listen(0);
  await once(server, 'listening');
});
afterAll(() => {
  // Without this, close would wait for the connections that are still open.
  server.closeAllConnections();
  server.close();
});

function open(network: string, headers = {}, path = '/'): ClientRequest {
  const { port } = server.address() as AddressInfo;
  const sent = ask({ port, path, method: 'POST', headers: { network, 'Content-Type': 'application/json', ...headers } });
  // Destroyed connections emit an error, which would end the test run if nobody listened.
  return sent.on('error', () => {});
}
/**
 * Rejects when the request fails before its answer, so an honest upload that is cut off fails the
 * test.
 */
const statusOf = async (sent: ClientRequest) => ((await once(sent, 'response')) as [{ statusCode: number }])[0].statusCode;
/**
 * Spaces may stand before a JSON value, so a body of several pieces and a final "{}" is still
 * valid.
 */
const piece = Buffer.alloc(2_000_000, ' ');

test('what comes of a refused request after its answer takes no room', async () => {
  const refused = open('hostile', { 'Content-Encoding': 'gzip' });
  refused.write(piece);
  expect(await statusOf(refused)).toBe(415);
  // Twenty pieces are 40 MB, twice the bound. Waiting for each write keeps them from merely piling
  // up on this side.
  for (let i = 0; i < 20; i++) await new Promise((resolve) => refused.write(piece, resolve));
  const honest = open('honest');
  honest.end('{}');
  expect(await statusOf(honest)).toBe(200);
  refused.destroy();
});

test('an answer for a phone that has left takes no room', async () => {
  // Six answers of a third of the bound would make twice the bound if they were counted.
  for (let i = 0; i < 6; i++) {
    const left = open('hostile', {}, '/late');
    left.end('{}');
    // Leaves the server time to receive the request before the phone goes.
    setTimeout(() => left.destroy(), 50);
    await new Promise((resolve) => left.on('close', resolve));
  }
  const honest = open('honest');
  honest.end('{}');
  expect(await statusOf(honest)).toBe(200);
});

test.each([
  ['half-sent uploads of one network', () => 'hostile', (sent: ClientRequest) => void sent.write(piece)],
  ['half-sent uploads of many networks in one block', (i: number) => `hostile/${i}`, (sent: ClientRequest) => void sent.write(piece)],
  ['unread answers of one network', () => 'hostile', (sent: ClientRequest) => void sent.on('response', () => {}).end(`{"answer":${MOST_BYTES / 3}}`)],
])('%s give way to a larger upload from another', async (_name, network, hold) => {
  // What earlier requests left open counts, too.
  server.closeIdleConnections();
  // Twelve half-sent pieces make 24 MB, over the bound of 20 MB even before the honest upload
  // starts.
  const many = Array.from({ length: 12 }, (_, i) => open(network(i)));
  for (const one of many) hold(one);
  const honest = open('honest');
  // With 4 MB the honest request is larger than each hostile upload. It survives because the sums
  // of blocks and networks are compared before single requests.
  honest.write(piece);
  honest.write(piece);
  // Thirteen connections were opened, so fewer than twelve means that the server has dropped some.
  // The honest upload is finished after that, not before.
  await expect.poll(() => promisify(server.getConnections.bind(server))()).toBeLessThan(12);
  honest.end('{}');
  expect(await statusOf(honest)).toBe(200);
  for (const one of many) one.destroy();
});
