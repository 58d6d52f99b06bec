import { realNow, realSleep, realTurn } from './real-time.ts';

/** Replies and other work outside the page take no simulated time: the clock waits for them. */
interface OutsideWork {
  name: string;
  since: number;
  done: Promise<void>;
}

/** What takes longer than this, in real time, hangs; the clock goes on without it. */
const PATIENCE_MS = 2000;

const current = new Set<OutsideWork>();
const hanging = new Set<string>();

/** Makes the clock wait. What hung before isn't waited for again until it comes back once. */
export function hold<T>(promise: Promise<T>, name: string): Promise<T> {
  const end = () => {
    current.delete(work);
    hanging.delete(name);
  };
  const work = { name, since: realNow(), done: promise.then(end, end) };
  current.add(work);
  return promise;
}

function isWaitedFor({ name, since }: OutsideWork): boolean {
  if (realNow() - since > PATIENCE_MS) hanging.add(name);
  return !hanging.has(name);
}

export async function outsideWorkDone(): Promise<void> {
  await realTurn();
  while ([...current].some(isWaitedFor)) {
    await Promise.race([realSleep(PATIENCE_MS / 10), ...[...current].map(({ done }) => done)]);
    await realTurn();
  }
}
