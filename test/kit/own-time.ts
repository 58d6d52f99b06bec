import { existsSync, readFileSync, readlinkSync } from 'node:fs';

const SELF = '/proc/thread-self';
/** Longer than a thread waits for its turn, and shorter than the waits that matter. */
const EVERY_MS = 200;

/** Names the thread that asks; empty where the system keeps no such record. */
export const threadName = (): string => (existsSync(`${SELF}/schedstat`) ? readlinkSync(SELF) : '');

/** How long a thread that had something to do has waited for a processor, in ms. */
function heldUpMs(thread: string): number {
  try {
    return Number(readFileSync(`/proc/${thread}/schedstat`, 'utf8').split(' ')[1]) / 1e6;
  } catch {
    return 0;
  }
}

/**
 * A clock that stands still while other programs keep these threads from the processor, so that a busy machine makes
 * nobody's wait longer. When several are held up at once, that is one wait.
 */
export function ownTime(threads: string[]): () => number {
  let before = threads.map(heldUpMs);
  let readAt = performance.now();
  let lost = 0;
  const read = () => {
    const since = performance.now() - readAt;
    readAt += since;
    const now = threads.map(heldUpMs);
    lost += Math.min(since, Math.max(...now.map((ms, i) => ms - before[i]!)));
    before = now;
  };
  setInterval(read, EVERY_MS).unref();
  return () => {
    read();
    return performance.now() - lost;
  };
}
