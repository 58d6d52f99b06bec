import type { Caller } from '../streets.ts';
import { workThread } from '../work-thread.ts';

/** A way across a continent needs half of this memory. */
export const searchThread = <Order extends object, Said, Told = never>(file: URL) =>
  workThread<Order, Said, Told>(file, { what: 'The search for a route', memoryMb: 700 });

/** Another try may go well. */
const tryAgain = (why: string) => Object.assign(new Error(`${why} Try again.`), { status: 503 });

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
