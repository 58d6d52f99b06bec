import express, { type Request, type RequestHandler, type Response } from 'express';
import { isHeavyJson } from '../lib/json-weight.ts';
import { readJsonWithMedia } from './json-with-media.ts';
import { blockOf } from './networks.ts';

/** More than the longest address book. */
const MOST_WITHOUT_MEDIA = 8 * 2 ** 20;

/** Refuses a request with a status, in the way Express's own readers do. */
const refusal = (status: number, message: string) => Object.assign(new Error(message), { status });

/** Takes in a JSON body up to a size, such as "2mb". A packed one is refused: it could be a thousand times larger than it looks. */
export const takeJson = (limit: string): RequestHandler => express.raw({ limit, inflate: false, type: 'json' });

export const parseJson: RequestHandler = (request, _response, next) => {
  if (!Buffer.isBuffer(request.body) || !request.is('json')) return next();
  if (isHeavyJson(request.body)) throw refusal(413, 'The request holds too many values.');
  const read = request.body.length ? readJson(request.body) : { value: {} };
  if (!read) throw refusal(413, 'Only photos and videos may be so large.');
  request.body = read.value;
  next();
};

function readJson(bytes: Buffer) {
  try {
    return readJsonWithMedia(bytes, MOST_WITHOUT_MEDIA);
  } catch {
    throw refusal(400, 'The request is no JSON.');
  }
}

/** Reads a JSON body up to a size. */
export const jsonBody = (limit: string): RequestHandler[] => [takeJson(limit), parseJson];

/** Reads a body of any type as it came. */
export const plainBody = (limit: string): RequestHandler => express.raw({ limit, inflate: false, type: () => true });

interface Held {
  response: Response;
  network: string;
  bytes: number;
}

/**
 * Bounds what open requests hold together, with their answers. When it is too much, the network that holds most loses
 * the largest of its own, in the block that holds most: a driver's video goes through, however many uploads somebody else
 * leaves half-sent.
 */
export function boundedBodies(mostBytes: number, networkOf: (request: Request) => string, isRead = isJson): RequestHandler {
  const open = new Set<Held>();
  let total = 0;
  const forget = (held: Held) => {
    if (open.delete(held)) total -= held.bytes;
  };
  const hold = (held: Held, bytes: number) => {
    // An answer may end after its phone has left, and goes nowhere then.
    if (!open.has(held)) return;
    held.bytes += bytes;
    total += bytes;
    if (total <= mostBytes) return;
    const largest = largestOfGreediest(open);
    // Gone at once, or the next piece would end the same one again.
    forget(largest);
    largest.response.destroy();
  };
  return (request, response, next) => {
    const held: Held = { response, network: networkOf(request), bytes: 0 };
    const take = (chunk: Buffer) => hold(held, chunk.length);
    open.add(held);
    // Others are left to whoever reads them: listening would make them flow past.
    if (isRead(request)) request.on('data', take);
    const { end } = response;
    response.end = (...answer: unknown[]) => {
      if (typeof answer[0] === 'string' || Buffer.isBuffer(answer[0])) hold(held, answer[0].length);
      return end.apply(response, answer as Parameters<typeof end>);
    };
    response.on('close', () => {
      // What still comes of a refused request is thrown away.
      request.off('data', take);
      forget(held);
    });
    next();
  };
}

const isJson = (request: Request) => Boolean(request.is('json'));

function largestOfGreediest(open: Set<Held>): Held {
  const ofBlock = ofGreediest([...open], ({ network }) => blockOf(network));
  return ofGreediest(ofBlock, ({ network }) => network).sort((a, b) => b.bytes - a.bytes)[0]!;
}

function ofGreediest(open: Held[], whose: (held: Held) => string): Held[] {
  const sums = new Map<string, number>();
  for (const held of open) sums.set(whose(held), (sums.get(whose(held)) ?? 0) + held.bytes);
  const [greediest] = [...sums].sort(([, a], [, b]) => b - a)[0]!;
  return open.filter((held) => whose(held) === greediest);
}
