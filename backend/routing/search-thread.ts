import { MessageChannel, Worker } from 'node:worker_threads';
import type { Caller } from '../streets.ts';

/** A way across a continent needs half of it. */
const MEMORY = { maxOldGenerationSizeMb: 700 };
/** A thread that nobody has needed for so long gives its memory back. */
const REST_MS = 5 * 60_000;

/** Another try may go well. */
const tryAgain = (why: string) => Object.assign(new Error(`${why} Try again.`), { status: 503 });

/** A thread has ended, perhaps because of somebody else's route. */
export class ThreadEnded extends Error {
  readonly status = 503;
  constructor() {
    super('The search for a route ended. Try again.');
  }
}

/** Speaks with a thread about one route. */
export interface Talk<Said, Told = never> {
  /** What the thread says next. It fails when the thread has ended, also at an earlier time. */
  next(): Promise<Said>;
  tell(what: Told, given?: ArrayBuffer[]): void;
  end(): void;
}

/** Begins a talk with a thread, which starts when it is needed. An order reaches it with the port of their talk. */
export function searchThread<Order extends object, Said, Told = never>(file: URL): (order: Order) => Talk<Said, Told> {
  let worker: Worker | null = null;
  let resting: NodeJS.Timeout | undefined;

  const start = () => {
    const started = new Worker(file, { resourceLimits: MEMORY });
    // It ends when it runs out of memory. The next request gets a new one.
    started.on('error', (error) => console.error('[backend] a thread for routes ended:', error.message));
    started.on('exit', () => forget(started));
    // Last, since a listener would keep the process from ending again.
    started.unref();
    return started;
  };
  /** Another one may have begun by now. */
  const forget = (ended: Worker) => {
    if (worker === ended) worker = null;
  };

  return (order) => {
    const asked = (worker ??= start());
    const { port1: port, port2 } = new MessageChannel();
    asked.postMessage({ ...order, port: port2 }, [port2]);
    clearTimeout(resting);
    resting = setTimeout(() => {
      void worker?.terminate();
      worker = null;
    }, REST_MS).unref();
    const ended = new Promise<never>((_, reject) => {
      port.once('close', () => {
        // It takes a while to go, and nobody else should ask it.
        forget(asked);
        reject(new ThreadEnded());
      });
    });
    // Nobody may be listening just then.
    ended.catch(() => {});
    return {
      next: () => Promise.race([ended, new Promise<Said>((resolve) => port.once('message', resolve))]),
      tell: (what, given = []) => port.postMessage(what, given),
      end() {
        port.removeAllListeners('close');
        port.close();
      },
    };
  };
}

/**
 * Lets so many of one network wait for a route. The rest are told at once: they would hold all connections that their
 * neighbours have, too. Whoever has driven on an earlier day doesn't count with those who have just invented a name.
 */
export function waitingRoom(mostOfNetwork: number) {
  const inside = new Set<Caller>();
  return async <Answer>(caller: Caller, work: () => Promise<Answer>): Promise<Answer> => {
    const { network, isKnown = false } = caller;
    const likeThem = [...inside].filter((other) => other.network === network && (other.isKnown ?? false) === isKnown);
    if (likeThem.length >= mostOfNetwork) throw tryAgain('Too many routes are being searched.');
    inside.add(caller);
    try {
      return await work();
    } finally {
      inside.delete(caller);
    }
  };
}
