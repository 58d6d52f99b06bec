import { MessageChannel, Worker } from 'node:worker_threads';

/** What a thread is for, as a sentence about its end begins, and how much memory it may take. */
interface Work {
  what: string;
  memoryMb: number;
}

/** A thread that nobody has needed for so long gives its memory back. */
const REST_MS = 5 * 60_000;

/** A thread has ended, perhaps because of somebody else's request. */
export class ThreadEnded extends Error {
  readonly status = 503;
  constructor(what: string) {
    super(`${what} ended. Try again.`);
  }
}

/** Speaks with a thread about one request. */
export interface Talk<Said, Told = never> {
  /** What the thread says next. It fails when the thread has ended, also at an earlier time. */
  next(): Promise<Said>;
  tell(what: Told, given?: ArrayBuffer[]): void;
  end(): void;
}

/** Begins a talk with a thread, which starts when it is needed. An order reaches it with the port of their talk. */
export function workThread<Order extends object, Said, Told = never>(file: URL, { what, memoryMb }: Work): (order: Order) => Talk<Said, Told> {
  let worker: Worker | null = null;
  let resting: NodeJS.Timeout | undefined;

  const start = () => {
    const started = new Worker(file, { resourceLimits: { maxOldGenerationSizeMb: memoryMb } });
    // It ends when it runs out of memory. The next request gets a new one.
    started.on('error', (error) => console.error(`[backend] ${what} ended:`, error.message));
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
        reject(new ThreadEnded(what));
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
