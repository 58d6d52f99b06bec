import { Worker } from 'node:worker_threads';
import { distanceBetween } from '../../../lib/geo.ts';
import type { RouteRequest } from '../../routing/route-option.ts';
import type { Caller } from '../../streets.ts';
import { fairQueue } from '../../turns.ts';

/**
 * Ways through a town take moments, those of a day's drive some tenths of a second, and those across a continent a
 * second or two: each waits only for its like. Nobody drives farther than the last.
 */
const REACHES_M = [60_000, 800_000, 6_000_000];
/** A way across a continent needs half of it. */
const MEMORY = { maxOldGenerationSizeMb: 700 };
/** A thread that has nothing to do for so long gives its memory back. */
const REST_MS = 5 * 60_000;
/** As many as the phones of one network may ask for together. */
const MOST_WAITING = 200;

interface Waiting extends Caller {
  request: RouteRequest;
  resolve: (answer: string | null) => void;
  reject: (error: Error) => void;
}

/** Searches ways one after the other in a thread of its own, which starts when it is first needed. */
function searchThread() {
  const waiting = fairQueue<Waiting>();
  let worker: Worker | null = null;
  let current: Waiting | null = null;
  let resting: NodeJS.Timeout | undefined;

  const next = () => {
    current = null;
    for (let first = waiting.take(); first && !current; first = current ? undefined : waiting.take()) {
      // Whoever has left needs no answer, and the others get theirs sooner.
      if (first.isWanted()) current = first;
      else first.resolve(null);
    }
    clearTimeout(resting);
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have none
    if (current) (worker ??= start()).postMessage(current.request);
    else resting = setTimeout(rest, REST_MS).unref();
  };
  const rest = () => {
    const tired = worker;
    worker = null;
    void tired?.terminate();
  };
  const start = () => {
    const started = new Worker(new URL('thread.mjs', import.meta.url), { resourceLimits: MEMORY });
    started.on('message', (answer: string | null) => {
      current?.resolve(answer);
      next();
    });
    // It ends when it runs out of memory. The next search gets a new one.
    let failure = new Error('the search ended');
    started.on('error', (error) => {
      failure = error;
    });
    started.on('exit', () => {
      if (worker !== started) return;
      worker = null;
      current?.reject(failure);
      next();
    });
    // Last, since a listener would keep the process from ending again.
    started.unref();
    return started;
  };

  return (request: RouteRequest, caller: Caller) =>
    new Promise<string | null>((resolve, reject) => {
      if (waiting.countOf(caller.network) >= MOST_WAITING) {
        return reject(Object.assign(new Error('Too many routes are being searched. Try again.'), { status: 503 }));
      }
      waiting.push({ request, ...caller, resolve, reject });
      if (!current) next();
    });
}

const threads = REACHES_M.map((reach) => ({ reach, search: searchThread() }));

/** The answer to a route request as JSON text, or null when no way leads there or nobody wants it any more. */
export async function searchRoutes(request: RouteRequest, caller: Caller): Promise<string | null> {
  const { origin, destination } = request;
  const metres = distanceBetween(origin.lat, origin.lng, destination.lat, destination.lng);
  return threads.find(({ reach }) => metres <= reach)?.search(request, caller) ?? null;
}
