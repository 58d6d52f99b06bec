import { distanceBetween } from '../../../lib/geo.ts';
import type { RouteRequest } from '../../routing/route-option.ts';
import { searchThread, waitingRoom } from '../../routing/search-thread.ts';
import type { Caller } from '../../streets.ts';
import { oneByOne } from '../../turns.ts';

/**
 * Ways through a town take moments, those of a day's drive some tenths of a second, and those across a continent a
 * second or two: each waits only for its like. Nobody drives farther than the last.
 */
const REACHES = [
  { metres: 60_000, mostOfNetwork: 60 },
  { metres: 800_000, mostOfNetwork: 20 },
  { metres: 6_000_000, mostOfNetwork: 8 },
].map(({ metres, mostOfNetwork }) => ({
  metres,
  enter: waitingRoom(mostOfNetwork),
  turn: oneByOne(),
  ask: searchThread<{ request: RouteRequest }, string | null>(new URL('thread.mjs', import.meta.url)),
}));

/** The answer to a route request as JSON text, or null when no way leads there or nobody wants it any more. */
export async function searchRoutes(request: RouteRequest, caller: Caller): Promise<string | null> {
  const { origin, destination } = request;
  const metres = distanceBetween(origin.lat, origin.lng, destination.lat, destination.lng);
  const reach = REACHES.find((one) => metres <= one.metres);
  if (!reach) return null;
  const search = async () => {
    if (!caller.isWanted()) return null;
    const talk = reach.ask({ request });
    return talk.next().finally(talk.end);
  };
  return reach.enter(caller, () => reach.turn(caller, search));
}
