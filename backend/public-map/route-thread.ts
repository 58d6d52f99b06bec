import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads';
import type { RouteRequest } from '../routing/route-option.ts';
import type { Caller } from '../streets.ts';
import { oneByOne } from '../turns.ts';
import { type Ask, nobodyKnows, type Parts, TooLong } from './ask.ts';
import type { OfferedWay } from './look-ahead.ts';
import type { Order, Said, Told } from './route-orders.ts';

/** The longest answer needs half of it. */
const MEMORY = { maxOldGenerationSizeMb: 700 };
/** A thread that nobody has needed for so long gives its memory back. */
const REST_MS = 5 * 60_000;

let worker: Worker | null = null;
let resting: NodeJS.Timeout | undefined;

function start(): Worker {
  const started = new Worker(new URL('route-thread.mjs', import.meta.url), { resourceLimits: MEMORY });
  // It ends when it runs out of memory. The next request gets a new one.
  started.on('error', (error) => console.error('[backend] the thread for real routes ended:', error.message));
  started.on('exit', () => {
    if (worker === started) worker = null;
  });
  // Last, since a listener would keep the process from ending again.
  started.unref();
  return started;
}

function order(what: Order): Worker {
  const asked = (worker ??= start());
  asked.postMessage(what, [what.port]);
  clearTimeout(resting);
  resting = setTimeout(() => {
    void worker?.terminate();
    worker = null;
  }, REST_MS).unref();
  return asked;
}

/** Gives what the thread says next. It fails when the thread has ended, also at an earlier time. */
function listenTo(port: MessagePort, asked: Worker): () => Promise<Said> {
  const ended = new Promise<never>((_, reject) => {
    port.once('close', () => {
      // It takes a while to go, and nobody else should ask it. Another one may have begun by now.
      if (worker === asked) worker = null;
      reject(nobodyKnows('an answer was too much'));
    });
  });
  return () => Promise.race([ended, new Promise<Said>((resolve) => port.once('message', resolve))]);
}

/** Ways across a continent take long to read and to write, so a thread does both; here the service is only asked. */
export function waysInThread(osrm: string, ask: Ask<Parts>, remember: (ways: OfferedWay[]) => void) {
  const reading = oneByOne();
  return async (request: RouteRequest, caller: Caller): Promise<Buffer | null> => {
    const { port1: port, port2 } = new MessageChannel();
    try {
      const next = listenTo(port, order({ osrm, request, port: port2 }));
      let said = await next();
      while ('address' in said) {
        const told: Told = await ask(said.address, { caller }).catch((error: unknown) => {
          if (error instanceof TooLong) return null;
          throw error;
        });
        const read = await reading(caller, async () => {
          if (!caller.isWanted()) return null;
          // Given away, not copied.
          port.postMessage(told, told?.json.map(({ buffer }) => buffer));
          return next();
        });
        if (!read) return null;
        said = read;
      }
      if ('failure' in said) throw Object.assign(new Error(said.failure), { status: said.status });
      remember(said.ways);
      return said.answer && Buffer.from(said.answer.buffer);
    } finally {
      port.removeAllListeners('close');
      port.close();
    }
  };
}
