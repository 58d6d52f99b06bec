import { distanceBetween } from '../../lib/geo.ts';
import type { RouteRequest } from '../routing/route-option.ts';
import { searchThread, waitingRoom } from '../routing/search-thread.ts';
import type { Caller } from '../streets.ts';
import { fewAtOnce, oneByOne } from '../turns.ts';
import { ThreadEnded } from '../work-thread.ts';
import { type Ask, LONGEST_ANSWER, type pace, type Parts, serviceAsker, TooLong, unread } from './ask.ts';
import type { OfferedWay } from './look-ahead.ts';
import type { Order, Said, Told } from './route-orders.ts';

/** A day's drive. */
const NEAR_M = 800_000;
/** In bytes. A few places are near each other, and far apart by any road. */
const LONGEST_NEAR = 5_000_000;
const MOST_OF_NETWORK = { near: 20, far: 8 };
/** Far ways come faster than they are read, and each takes a hundred megabytes meanwhile. */
const MOST_FAR = 2;

interface Askers {
  near: Ask<Parts>;
  far: Ask<Parts>;
}

/** When the service needs too long for far ways, it may still know the near ones. */
export const routeAskers = (timeoutMs: number, inTurn: ReturnType<typeof pace>): Askers => ({
  near: serviceAsker(timeoutMs, inTurn, unread, LONGEST_NEAR),
  far: serviceAsker(timeoutMs, inTurn, unread, LONGEST_ANSWER),
});

type Found = Exclude<Said, { address: string }>;

/** Reading and writing a way takes long, so a thread does both; here the service is only asked. */
function wayReader(osrm: string, ask: Ask<Parts>) {
  const begin = searchThread<Omit<Order, 'port'>, Said, Told>(new URL('route-thread.mjs', import.meta.url));
  const reading = oneByOne();

  return async function find(request: RouteRequest, caller: Caller, isRepeated = false): Promise<Found | null> {
    const talk = begin({ osrm, request });
    let isBeingRead = false;
    let told: Told | undefined;
    try {
      let said = await talk.next();
      while ('address' in said) {
        told = await ask(said.address, { caller }).catch((error: unknown) => {
          if (error instanceof TooLong) return null;
          throw error;
        });
        const read = await reading(caller, async () => {
          if (!caller.isWanted()) return null;
          isBeingRead = true;
          // Given away, not copied.
          talk.tell(told!, told?.json.map(({ buffer }) => buffer));
          const next = await talk.next();
          isBeingRead = false;
          return next;
        });
        if (!read) return null;
        said = read;
      }
      if (told === null && 'failure' in said) throw new TooLong();
      return said;
    } catch (error) {
      // Whoever's answer was too much for the thread, it wasn't this one.
      if (error instanceof ThreadEnded && !isBeingRead && !isRepeated) return find(request, caller, true);
      throw error;
    } finally {
      talk.end();
    }
  };
}

/** Ways from an OSRM server. Those of a day's drive wait for none that are farther. */
export function waysInThreads(osrm: string, askers: Askers, remember: (ways: OfferedWay[]) => void) {
  const [findNear, findFar] = [wayReader(osrm, askers.near), wayReader(osrm, askers.far)];
  const [enterNear, enterFar] = [waitingRoom(MOST_OF_NETWORK.near), waitingRoom(MOST_OF_NETWORK.far)];
  const turn = fewAtOnce(MOST_FAR);
  const far = (request: RouteRequest, caller: Caller) =>
    enterFar(caller, () => turn(caller, async () => (caller.isWanted() ? findFar(request, caller) : null)));
  const near = (request: RouteRequest, caller: Caller) =>
    enterNear(caller, () => findNear(request, caller)).catch((error: unknown) => {
      if (error instanceof TooLong) return far(request, caller);
      throw error;
    });

  return async (request: RouteRequest, caller: Caller): Promise<Buffer | null> => {
    const { origin, destination } = request;
    const isNear = distanceBetween(origin.lat, origin.lng, destination.lat, destination.lng) <= NEAR_M;
    const found = await (isNear ? near : far)(request, caller);
    if (!found) return null;
    if ('failure' in found) throw Object.assign(new Error(found.failure), { status: found.status });
    remember(found.ways);
    return found.answer && Buffer.from(found.answer.buffer);
  };
}
