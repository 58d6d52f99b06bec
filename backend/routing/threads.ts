import { Worker } from 'node:worker_threads';
import { distanceBetween } from '../../lib/geo.ts';
import type { RouteRequest } from './options.ts';

/** Near ways take moments, far ones many seconds: they wait only for their like. */
const FAR_M = 60_000;
/** Beyond this a search would never end. */
const FARTHEST_M = 6_000_000;
/** A way across a continent needs most of it. */
const MEMORY = { maxOldGenerationSizeMb: 1000 };
/** A thread that has nothing to do for so long gives its memory back. */
const REST_MS = 5 * 60_000;
/** Who comes later waits so long that asking again is better. */
const MOST_WAITING = 100;

interface Waiting {
  request: RouteRequest;
  isWanted: () => boolean;
  resolve: (answer: string | null) => void;
  reject: (error: Error) => void;
}

/** Searches ways one after the other in a thread of its own, which starts when it is first needed. */
function searchThread() {
  const waiting: Waiting[] = [];
  let worker: Worker | null = null;
  let current: Waiting | null = null;
  let resting: NodeJS.Timeout | undefined;

  const next = () => {
    current = null;
    while (waiting.length && !current) {
      const first = waiting.shift()!;
      // Whoever has left needs no answer, and the others get theirs sooner.
      if (first.isWanted()) current = first;
      else first.resolve(null);
    }
    clearTimeout(resting);
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- threads have none
    if (current) (worker ??= start()).postMessage(current.request);
    else resting = setTimeout(() => void worker?.terminate(), REST_MS).unref();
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
      worker = null;
      current?.reject(failure);
      next();
    });
    // Last, since a listener would keep the process from ending again.
    started.unref();
    return started;
  };

  return (request: RouteRequest, isWanted: () => boolean) =>
    new Promise<string | null>((resolve, reject) => {
      if (waiting.length >= MOST_WAITING) return reject(Object.assign(new Error('Too many routes are being searched. Try again.'), { status: 503 }));
      waiting.push({ request, isWanted, resolve, reject });
      if (!current) next();
    });
}

const near = searchThread();
const far = searchThread();

/** The answer to a route request as JSON text, or null when no way leads there or nobody wants it any more. */
export async function searchRoutes(request: RouteRequest, isWanted: () => boolean): Promise<string | null> {
  const { origin, destination } = request;
  const metres = distanceBetween(origin.lat, origin.lng, destination.lat, destination.lng);
  if (metres > FARTHEST_M) return null;
  return (metres > FAR_M ? far : near)(request, isWanted);
}
