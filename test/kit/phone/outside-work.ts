import { realNow, realSleep, realTurn } from './real-time.ts';

/** Replies and other work outside the page take no simulated time: the clock waits for them. */
interface OutsideWork {
  name: string;
  /** In real time, when it counts as hanging and the clock goes on without it. */
  hangsAt: number;
  done: Promise<void>;
}

const PATIENCE_MS = 2000;

const current = new Set<OutsideWork>();
const hanging = new Set<string>();

/** Makes the clock wait. What hung before isn't waited for again until it comes back once. */
export function hold<T>(promise: Promise<T>, name: string, patienceMs = PATIENCE_MS): Promise<T> {
  const end = () => {
    current.delete(work);
    hanging.delete(name);
  };
  const work = { name, hangsAt: realNow() + patienceMs, done: promise.then(end, end) };
  current.add(work);
  return promise;
}

function isWaitedFor({ name, hangsAt }: OutsideWork): boolean {
  if (realNow() > hangsAt) hanging.add(name);
  return !hanging.has(name);
}

export async function outsideWorkDone(): Promise<void> {
  await realTurn();
  while ([...current].some(isWaitedFor)) {
    await Promise.race([realSleep(PATIENCE_MS / 10), ...[...current].map(({ done }) => done)]);
    await realTurn();
  }
}
