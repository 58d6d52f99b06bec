import express, { type Request, type RequestHandler } from 'express';
import { isHeavyJson } from '../lib/json-weight.ts';

/** Refuses a request with a status, in the way Express's own readers do. */
const refusal = (status: number, message: string) => Object.assign(new Error(message), { status });

/** Reads a JSON body up to a size, such as "2mb". A packed one is refused: it could be a thousand times larger than it looks. */
export const jsonBody = (limit: string): RequestHandler[] => [express.raw({ limit, inflate: false, type: 'json' }), parseJson];

const parseJson: RequestHandler = (request, _response, next) => {
  if (!Buffer.isBuffer(request.body) || !request.is('json')) return next();
  if (isHeavyJson(request.body)) throw refusal(413, 'The request holds too many values.');
  try {
    request.body = request.body.length ? JSON.parse(request.body.toString()) : {};
  } catch {
    throw refusal(400, 'The request is no JSON.');
  }
  next();
};

/** Reads a body of any type as it came. */
export const plainBody = (limit: string): RequestHandler => express.raw({ limit, inflate: false, type: () => true });

interface Held {
  request: Request;
  bytes: number;
}

/**
 * Bounds what the requests that are being read hold together. When it is too much, the one that holds most gives way:
 * a driver's photo stays, whatever else comes in.
 */
export function boundedBodies(mostBytes: number, isRead = (request: Request) => Boolean(request.is('json'))): RequestHandler {
  const open = new Set<Held>();
  let total = 0;
  return (request, response, next) => {
    // Others are left to whoever reads them: listening would make them flow past.
    if (!isRead(request)) return next();
    const held: Held = { request, bytes: 0 };
    open.add(held);
    request.on('data', (chunk: Buffer) => {
      held.bytes += chunk.length;
      total += chunk.length;
      if (total <= mostBytes) return;
      const [largest] = [...open].filter((one) => !one.request.complete).sort((a, b) => b.bytes - a.bytes);
      largest?.request.destroy(refusal(503, 'Too much is being sent at once.'));
    });
    response.on('close', () => {
      open.delete(held);
      total -= held.bytes;
    });
    next();
  };
}
