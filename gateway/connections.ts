import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import type { RequestHandler } from 'express';
import { networkPart } from './networks.ts';
import type { Turns } from './turns.ts';

/** When more come at once than may wait, phones try again only after a second. */
export const WAITING_CONNECTIONS = 4096;

/**
 * Phones keep connections for later, and open others when those have ended. Where requests are short, as those of many
 * drivers are, a second is enough; somebody who keeps a quarter of all busy gets only what nobody has used for longer.
 */
const UNUSED_MS = { usual: 1000, crowded: 5000 };

interface Connection {
  socket: Socket;
  /** How many requests are being answered on it. */
  open: number;
  usedAt: number;
  latest?: IncomingMessage;
}

const nameOf = ({ remoteAddress, remotePort }: Socket) => `${remoteAddress} ${remotePort}`;

const TOLD_AGAIN_MS = 60_000;

interface ConnectionLimits {
  mostOfOneAddress: number;
  /** Each handshake takes the gateway some time. */
  inTurn: Turns;
  /** Behind these are many phones, which their own limits keep apart. */
  isProxy: (address: string) => boolean;
}

/**
 * Turns away who holds too many connections already, before each costs a handshake. A carrier may give hundreds of phones
 * one address, each with half a dozen: what one of them doesn't use makes room for the next. Gives what ends them all,
 * those that are still shaking hands too, which the server itself doesn't know.
 */
export function limitConnections(server: Server, { mostOfOneAddress, inTurn, isProxy }: ConnectionLimits): () => void {
  let toldAt = Number.NEGATIVE_INFINITY;
  const turnAway = (socket: Socket) => {
    socket.destroy();
    if (performance.now() - toldAt < TOLD_AGAIN_MS) return;
    toldAt = performance.now();
    console.warn(`[gateway] turned away a phone: its address holds ${mostOfOneAddress} busy connections. A proxy needs to be named in GW_PROXIES.`);
  };
  const held = new Map<string, Set<Connection>>();
  const known = new Map<string, Connection>();
  const makeRoom = (own: Set<Connection>): boolean => {
    const spared = longestUnused(own) ?? leastSent(own);
    if (!spared) return false;
    own.delete(spared);
    spared.socket.destroy();
    return true;
  };
  const greet = server.listeners('connection') as Array<(this: Server, socket: Socket) => void>;
  server.removeAllListeners('connection');
  server.on('connection', (socket: Socket) => {
    const [address, name] = [networkPart(socket.remoteAddress ?? ''), nameOf(socket)];
    const own = held.get(address) ?? new Set();
    if (own.size >= mostOfOneAddress && !isProxy(socket.remoteAddress ?? '') && !makeRoom(own)) return turnAway(socket);
    const connection = { socket, open: 0, usedAt: performance.now() };
    held.set(address, own.add(connection));
    known.set(name, connection);
    socket.on('close', () => {
      own.delete(connection);
      if (!own.size && held.get(address) === own) held.delete(address);
      if (known.get(name) === connection) known.delete(name);
    });
    // Until then nobody else hears of its failures.
    socket.on('error', () => {});
    inTurn(address, () => {
      if (!socket.destroyed) for (const listener of greet) listener.call(server, socket);
    });
  });
  server.on('request', (request: IncomingMessage, response: ServerResponse) => {
    const connection = known.get(nameOf(request.socket));
    if (!connection) return;
    connection.open++;
    connection.latest = request;
    response.on('close', () => {
      connection.open--;
      connection.usedAt = performance.now();
    });
  });
  return () => {
    for (const { socket } of known.values()) socket.destroy();
  };
}

function longestUnused(own: Set<Connection>): Connection | undefined {
  const unused = [...own].filter(({ open }) => !open).sort((a, b) => a.usedAt - b.usedAt);
  const longEnough = unused.length > own.size * 0.75 ? UNUSED_MS.usual : UNUSED_MS.crowded;
  return unused.find(({ usedAt }) => performance.now() - usedAt >= longEnough);
}

/** Of requests that aren't there yet: who leaves hundreds half-sent shuts out nobody who shares the address. */
function leastSent(own: Set<Connection>): Connection | undefined {
  const sentBy = ({ latest }: Connection) => latest!.socket.bytesRead;
  return [...own].filter(({ open, latest }) => open && !latest!.complete).sort((a, b) => sentBy(a) - sentBy(b))[0];
}

/** Browsers wait for an answer before they ask again on its connection. */
const MOST_AHEAD = 10;

/** Ends a connection on which thousands of requests come at once: they would count as a single one. */
export function limitRequestsAhead(): RequestHandler {
  const open = new WeakMap<Socket, number>();
  return ({ socket }, response, next) => {
    const ahead = open.get(socket) ?? 0;
    if (ahead > MOST_AHEAD) return void socket.destroy();
    open.set(socket, ahead + 1);
    response.on('close', () => open.set(socket, open.get(socket)! - 1));
    next();
  };
}

/** Less than this in the time we wait is no phone with a weak signal: that one manages it in a few seconds. */
const LEAST_BYTES = 10_000;

interface Exchange {
  request: IncomingMessage;
  response: ServerResponse;
  moved: number;
}

/**
 * Ends the connection of whoever neither finishes a request nor takes its answer. Slow uploads go on for as long as
 * they move, and a silent backend is nobody's fault.
 */
export function endStalled(server: Server, patienceMs: number): void {
  const open = new Set<Exchange>();
  server.on('request', (request: IncomingMessage, response: ServerResponse) => {
    const exchange = { request, response, moved: Number.NEGATIVE_INFINITY };
    open.add(exchange);
    // A refused upload goes on after its answer.
    let left = 2;
    for (const half of [request, response]) half.on('close', () => --left || open.delete(exchange));
  });
  const timer = setInterval(() => {
    for (const exchange of open) {
      const { request, moved } = exchange;
      if (isWaitedFor(exchange)) {
        exchange.moved = movedBytes(exchange);
        if (exchange.moved - moved < LEAST_BYTES) request.socket.destroy();
      } else exchange.moved = Number.NEGATIVE_INFINITY;
    }
  }, patienceMs);
  server.on('close', () => clearInterval(timer));
}

/** What a phone has sent stays in the request's buffer while the backend isn't ready for it. */
function isWaitedFor({ request, response }: Exchange): boolean {
  const isSending = !request.complete && !request.readableLength;
  return isSending || response.writableLength > 0;
}

/** Both ways; what is written counts once the phone has taken it. */
function movedBytes({ request: { socket } }: Exchange): number {
  return socket.bytesRead + socket.bytesWritten - socket.writableLength;
}
