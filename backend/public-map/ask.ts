import { AsyncLocalStorage } from 'node:async_hooks';
import { setImmediate as nextRound, setTimeout as wait } from 'node:timers/promises';
import type { RequestHandler } from 'express';
import type { Caller } from '../streets.ts';
import { type Asker, askerOf, oneByOne } from '../turns.ts';

/** Services want to know who asks. */
const HEADERS = { 'User-Agent': 'KorvelTambo/1.0 (driving companion)', Accept: 'application/json' };
/** A service that doesn't answer is left alone for so long, and for longer each time. */
const FIRST_REST_MS = 2000;
const LONGEST_REST_MS = 20_000;
/** Unless it names a time itself. */
const LONGEST_NAMED_MS = 300_000;
/** Of bytes. */
export const LONGEST_ANSWER = 50_000_000;

/** Too much was asked for, which is no fault of the service. */
export class TooLong extends Error {
  readonly status = 503;
  constructor() {
    super('The map service has more to say than there is room for.');
  }
}

export const nobodyKnows = (why: string) => Object.assign(new Error(`The map service doesn't answer: ${why}.`), { status: 503 });

/** Fails when the answer takes longer. Whoever asks again gets it then. */
export function inTime<T>(patienceMs: number, answer: T | Promise<T>): Promise<T> {
  const late = new Promise<never>((_, reject) => setTimeout(reject, patienceMs, nobodyKnows('it takes its time')).unref());
  return Promise.race([answer, late]);
}

const asking = new AsyncLocalStorage<Asker>();
/** Notes whose request it is that services are asked for, so that nobody who asks for all the world keeps others waiting. */
export const noteAsker: RequestHandler = (request, _response, next) => asking.run(askerOf(request), next);
/** Whose request is being answered; nobody's in particular when the backend asks for itself. */
export const askerNow = (): Asker => asking.getStore() ?? { network: '', phone: '' };

/** Of events. A request needs some until it is answered. */
const ROUNDS = 20;
const oneAnswer = oneByOne();
/** Some answers take long to read. When many come at once, whoever asks for something else goes between. */
const letOthersPass = (caller: Asker) =>
  oneAnswer(caller, async () => {
    for (let round = 0; round < ROUNDS; round++) await nextRound();
  });

interface Question {
  /** A form that is posted. */
  form?: Record<string, string>;
  caller?: Asker & Partial<Caller>;
}

export interface Answer<Json = unknown> {
  /** Below 500, and never 429. */
  status: number;
  json: Json;
}

export type Ask<Json = unknown> = (address: string, question?: Question) => Promise<Answer<Json>>;

/** An answer as it came. */
export type Parts = Uint8Array<ArrayBuffer>[];
type Read<Json> = (parts: Parts, caller: Asker) => Promise<Json>;

const parse: Read<unknown> = async (parts, caller) => {
  await letOthersPass(caller);
  return JSON.parse(Buffer.concat(parts).toString());
};
/** For who reads it elsewhere. */
export const unread: Read<Parts> = async (parts) => parts;

type Pace = <Result>(caller: Asker, check: () => void, ask: () => Promise<Result>) => Promise<Result>;

/**
 * How one service wants to be asked: one question after the other, or `everyMs` apart. Whoever has asked the least lately
 * goes first.
 */
export function pace(everyMs?: number): Pace {
  const turn = oneByOne();
  let lastAt = -Infinity;
  return async (caller, check, ask) => {
    const pass = async () => {
      check();
      await wait(Math.max(0, lastAt + everyMs! - performance.now()));
      lastAt = performance.now();
    };
    const askInTurn = async () => {
      check();
      return ask();
    };
    if (everyMs === undefined) return turn(caller, askInTurn);
    await turn(caller, pass);
    return ask();
  };
}

/** Gives a function that asks a service. It fails when nobody knows now, and at once while the service rests. */
export function serviceAsker(timeoutMs: number, inTurn?: Pace): Ask;
export function serviceAsker<Json>(timeoutMs: number, inTurn: Pace, read: Read<Json>, longest?: number): Ask<Json>;
export function serviceAsker(timeoutMs: number, inTurn = pace(), read: Read<unknown> = parse, longest = LONGEST_ANSWER): Ask {
  let restsUntil = 0;
  let rest = FIRST_REST_MS;

  const fail = (why: string, restMs = rest) => {
    restsUntil = Date.now() + restMs;
    rest = Math.min(2 * rest, LONGEST_REST_MS);
    return nobodyKnows(why);
  };
  const check = (isWanted = () => true) => {
    if (Date.now() < restsUntil) throw nobodyKnows('it has just failed');
    if (!isWanted()) throw nobodyKnows('nobody waits for it');
  };

  async function askNow(address: string, form: Question['form'], caller: Asker): Promise<Answer> {
    const body = form && new URLSearchParams(form);
    let status = 0;
    try {
      const response = await fetch(address, { method: body ? 'POST' : 'GET', body, headers: HEADERS, signal: AbortSignal.timeout(timeoutMs) });
      status = response.status;
      if (status === 429 || status >= 500) {
        await response.body?.cancel();
        const after = Number(response.headers.get('retry-after')) * 1000;
        throw fail(`status ${status}`, Math.min(Math.max(rest, after || 0), LONGEST_NAMED_MS));
      }
      const json = await read(await partsOf(response, longest), caller);
      rest = FIRST_REST_MS;
      return { status, json };
    } catch (error) {
      if ((error as { status?: number }).status) throw error;
      // What can't be asked, such as for a place beyond the pole, is no fault of the service: others still get their answers.
      if (status === 400) throw nobodyKnows('it takes no such question');
      throw fail(status ? `no readable answer (${status})` : (error as Error).message);
    }
  }

  return async (address, { form, caller = askerNow() }: Question = {}) => {
    check(caller.isWanted);
    return inTurn(caller, () => check(caller.isWanted), () => askNow(address, form, caller));
  };
}

async function partsOf(response: Response, longest: number): Promise<Parts> {
  const parts: Parts = [];
  let size = 0;
  for await (const part of response.body ?? []) {
    parts.push(part);
    size += part.length;
    if (size > longest) throw new TooLong();
  }
  return parts;
}
