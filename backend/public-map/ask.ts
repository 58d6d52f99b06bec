import { setTimeout as wait } from 'node:timers/promises';
import type { Caller } from '../streets.ts';
import { type Asker, fairQueue } from '../turns.ts';

/** Services want to know who asks. */
const HEADERS = { 'User-Agent': 'KorvelTambo/1.0 (driving companion)', Accept: 'application/json' };
/** A service that doesn't answer is left alone for so long, and for longer each time. */
const FIRST_REST_MS = 2000;
const LONGEST_REST_MS = 120_000;
const LONGEST_ANSWER = 50_000_000;
/** Of one network. Pages give up long before their turn would come. */
const MOST_WAITING = 40;

export const nobodyKnows = (why: string) => Object.assign(new Error(`The map service doesn't answer: ${why}.`), { status: 503 });

/** Nobody in particular, such as the backend itself. */
const ANYBODY: Asker = { network: '', phone: '' };

interface Question {
  /** A form that is posted. */
  form?: Record<string, string>;
  caller?: Asker & Partial<Caller>;
}

export interface Answer {
  /** Below 500, and never 429. */
  status: number;
  json: unknown;
}

export type Ask = (address: string, question?: Question) => Promise<Answer>;

/**
 * Gives a function that asks one service. `everyMs` apart are the questions to those that want no more; whoever has asked
 * the least lately goes first. It fails when nobody knows now, and at once while the service rests.
 */
export function serviceAsker(timeoutMs: number, everyMs = 0): Ask {
  const turn = everyMs ? inTime(everyMs) : null;
  let restsUntil = 0;
  let rest = FIRST_REST_MS;

  const fail = (why: string, restMs = rest) => {
    restsUntil = Date.now() + restMs;
    rest = Math.min(2 * rest, LONGEST_REST_MS);
    return nobodyKnows(why);
  };

  return async (address, { form, caller = ANYBODY }: Question = {}) => {
    if (Date.now() < restsUntil) throw nobodyKnows('it has just failed');
    await turn?.(caller);
    if (caller.isWanted?.() === false) throw nobodyKnows('nobody waits for it');
    if (Date.now() < restsUntil) throw nobodyKnows('it has just failed');
    const body = form && new URLSearchParams(form);
    let status = 0;
    try {
      const response = await fetch(address, { method: body ? 'POST' : 'GET', body, headers: HEADERS, signal: AbortSignal.timeout(timeoutMs) });
      status = response.status;
      if (status === 429 || status >= 500) {
        await response.body?.cancel();
        const after = Number(response.headers.get('retry-after')) * 1000;
        throw fail(`status ${status}`, Math.min(Math.max(rest, after || 0), LONGEST_REST_MS));
      }
      const json = JSON.parse(await textOf(response)) as unknown;
      rest = FIRST_REST_MS;
      return { status, json };
    } catch (error) {
      if ((error as { status?: number }).status) throw error;
      throw fail(status ? `no readable answer (${status})` : (error as Error).message);
    }
  };
}

async function textOf(response: Response): Promise<string> {
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of response.body ?? []) {
    parts.push(part);
    size += part.length;
    if (size > LONGEST_ANSWER) throw new Error('the answer is too long');
  }
  return Buffer.concat(parts).toString();
}

/** Lets one go ahead every so often. */
function inTime(everyMs: number) {
  const queue = fairQueue<Asker & { begin: () => void }>();
  let isBusy = false;
  const goOn = async () => {
    for (let next = queue.take(); next; next = queue.take()) {
      next.begin();
      await wait(everyMs, undefined, { ref: false });
    }
    isBusy = false;
  };
  return (asker: Asker): Promise<void> =>
    new Promise((resolve, reject) => {
      if (queue.countOf(asker.network) >= MOST_WAITING) return reject(nobodyKnows('too many questions wait'));
      queue.push({ ...asker, begin: resolve });
      if (isBusy) return;
      isBusy = true;
      void goOn();
    });
}
