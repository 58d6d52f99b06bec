/*
 * Starts the HTTPS server and wires a request's way through it: the limits and turns first, then
 * the route table, then the not-found answer, and last the error handler. The connection limits
 * share the turns with the first step. Closing undoes this and ends with the backend's agent.
 */
import { once } from 'node:events';
import { STATUS_CODES } from 'node:http';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import express, { type ErrorRequestHandler, type RequestHandler } from 'express';
import { connectBackend } from './to-backend/connection.ts';
import { followCertificate, readCertificate } from './certificate.ts';
import { endStalled, limitConnections, limitRequestsAhead, WAITING_CONNECTIONS } from './connections.ts';
import { answerNotFound, unpack } from './failure-pages.ts';
import { withoutSecrets } from './log.ts';
import { nameNetwork } from './networks.ts';
import { routeTable, type Step } from './route-table.ts';
import type { GatewaySettings } from './settings.ts';
import { answerInTurn, takingTurns } from './turns.ts';

export interface Gateway {
  port: number;
  close(): Promise<void>;
}

type TrustsProxy = (address: string, hops: number) => boolean;

/** Phones load whole pages one after the other; an open connection spares each of them the handshake. */
const KEEP_ALIVE_MS = 60_000;

/** A video may take as long as the phone's link needs; only the head of a request may not. */
const UPLOAD_TIME = { requestTimeout: 0, headersTimeout: 60_000 };

export async function startGateway(settings: GatewaySettings): Promise<Gateway> {
  const backend = connectBackend(settings.apiTarget);
  const app = express().disable('x-powered-by').set('trust proxy', settings.proxies);
  const inTurn = takingTurns();
  app.use(limitRequestsAhead(), answerInTurn(inTurn));
  if (settings.namesNetworks) app.use(nameNetwork);
  // The table names the Express method as text, and the overloads of app can't be called by such a
  // name without this cast.
  const router = app as unknown as Record<Step[0], (paths: Step[1], ...handlers: RequestHandler[]) => void>;
  for (const [how, paths, ...handlers] of routeTable(settings, backend)) router[how](paths, ...handlers);
  app.use((_req, res) => answerNotFound(settings.publicDir, res));
  app.use(answerError(settings.publicDir));

  const server = https.createServer({ ...readCertificate(settings), keepAliveTimeout: KEEP_ALIVE_MS, ...UPLOAD_TIME }, app);
  const leaveCertificate = followCertificate(server, settings);
  const endConnections = limitConnections(server, {
    mostOfOneAddress: settings.connectionsPerClient,
    inTurn,
    // Express compiles 'trust proxy' into this function; hop 0 is the address that is connected
    // directly. Without proxies in the settings it says no to each address.
    isProxy: (address) => (app.get('trust proxy fn') as TrustsProxy)(address, 0),
  });
  endStalled(server, settings.patienceMs);
  server.listen({ port: settings.port, host: settings.host, backlog: WAITING_CONNECTIONS });
  // Rejects when the server emits an error first, so a port already in use fails the start.
  await once(server, 'listening');

  // With port 0 the system picks a free one, and this is the one it picked.
  const { port } = server.address() as AddressInfo;
  console.log(`[gateway] listening on https://${settings.host}:${port}`);
  console.log(`[gateway] serving from ${settings.publicDir}`);
  console.log(`[gateway] proxy target ${settings.apiTarget}`);
  return {
    port,
    async close() {
      leaveCertificate();
      server.close();
      endConnections();
      // Comes only after the last connection has ended, so the agent outlives the requests that
      // use it.
      await once(server, 'close');
      backend.agent.destroy();
    },
  };
}

const answerError = (publicDir: string): ErrorRequestHandler => (error, req, res, next) => {
  // Express ends a reply that has begun.
  if (res.headersSent) return next(error);
  // An error without a status of its own counts as 500 and is logged in full.
  const status: number = error.status ?? 500;
  if (error instanceof URIError) console.warn('[gateway] Blocked malformed URI:', withoutSecrets(req.originalUrl));
  else if (status >= 500) console.error(error);
  if (status === 404) return answerNotFound(publicDir, res);
  unpack(res);
  res.status(status).type('text/plain').send(STATUS_CODES[status]);
};
