import { once } from 'node:events';
import type { MessagePort } from 'node:worker_threads';
import type { LngLat } from '../../lib/geo.ts';
import { isHeavyJson } from '../../lib/json-weight.ts';
import { remember as keepLatest } from '../bounded-cache.ts';
import type { RouteRequest } from '../routing/route-option.ts';
import { type Answer, nobodyKnows, type Parts, TooLong } from './ask.ts';
import { type OfferedWay, wayAlong } from './look-ahead.ts';
import { routeFinder } from './routes.ts';

/** What the backend tells the thread that reads and writes ways; all else about this request goes through its port. */
export interface Order {
  osrm: string;
  request: RouteRequest;
  port: MessagePort;
}

/** The thread wants to know what the route service says, or is done. */
export type Said = { address: string } | { answer: Uint8Array<ArrayBuffer> | null; ways: OfferedWay[] } | { failure: string; status?: number };

/** What the route service says, unless that is too long. */
export type Told = Answer<Parts> | null;

const finderFor = keepLatest(2, (osrm: string) => osrm, routeFinder);

/** More than ways across a continent have. Each takes some thirty bytes of memory, and no limit ends a thread while it parses. */
const MOST_VALUES = 8_000_000;

/** What has come goes as soon as it is text: memory is short while that is parsed. */
function textOf(json: Parts): string {
  const bytes = Buffer.concat(json.splice(0));
  if (isHeavyJson(bytes, MOST_VALUES)) throw new TooLong();
  return bytes.toString();
}

function parse(json: Parts): unknown {
  const text = textOf(json);
  try {
    return JSON.parse(text);
  } catch {
    throw nobodyKnows('no readable answer');
  }
}

export async function answerOrder({ osrm, request, port }: Order): Promise<void> {
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have none
  const say = (said: Said, given: ArrayBuffer[] = []) => port.postMessage(said, given);
  const ask = async (address: string): Promise<Answer> => {
    say({ address });
    const [told] = (await once(port, 'message')) as [Told];
    if (!told) throw new TooLong();
    return { status: told.status, json: parse(told.json) };
  };
  let ways: OfferedWay[] = [];
  const remember = (lines: LngLat[][]) => {
    ways = lines.map(wayAlong);
    return ways.map(({ id }) => id);
  };
  try {
    const text = await finderFor(osrm)(request, { ask, remember });
    const answer = text === null ? null : new TextEncoder().encode(text);
    say({ answer, ways }, answer ? [answer.buffer] : []);
  } catch (error) {
    const { message, status } = error as Error & { status?: number };
    say({ failure: message, status });
  }
}
