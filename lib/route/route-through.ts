import type { LatLng } from '../geo.ts';
import type { AdaptedRoute, RouteWishes } from './directions.ts';
import { arrivalCourse, cutRoute, endOf, joinRoutes, PASSED_M } from './joined-route.ts';
import { freshest, turnOff } from './there-and-back.ts';

/** Asks the route service for the ways between two points. */
export type AskRoutes = (from: LatLng, to: LatLng, wishes: RouteWishes) => Promise<AdaptedRoute[]>;

const MOST_CUTS = 3;
/** Turning off earlier that saves less way leads to the same U-turn, and would do so again. */
const SHORTER_M = 20;

/**
 * One route by several places, the last of which is its end. It is asked for leg by leg, each in the direction in which the
 * one before comes in, or most would begin with a U-turn. Where the way would still come back from a place, it turns off
 * before it.
 */
export async function routeThrough(
  from: LatLng,
  places: LatLng[],
  { viaWithin = PASSED_M, ...wishes }: RouteWishes,
  ask: AskRoutes,
): Promise<AdaptedRoute> {
  const legs: AdaptedRoute[] = [];
  const askOn = async (place: LatLng, onward: LatLng[]) => {
    const before = legs.at(-1);
    const course = before && { heading: arrivalCourse(before), suppressImmediateTurn: undefined };
    return freshest(await ask(before ? endOf(before) : from, place, { ...wishes, ...course, onward }), legs);
  };
  for (const [i, place] of places.entries()) {
    const onward = places.slice(i + 1);
    let leg = await askOn(place, onward);
    let room = viaWithin;
    for (let cuts = 0; cuts < MOST_CUTS; cuts += 1) {
      const before = legs.at(-1);
      const metres = before && turnOff(before, leg, room);
      if (!metres) break;
      const shorter = cutRoute(before, metres);
      room -= before.distance - shorter.distance;
      legs.splice(-1, 1, shorter);
      const next = await askOn(place, onward);
      const isFutile = next.distance + shorter.distance > leg.distance + before.distance - SHORTER_M;
      leg = next;
      if (isFutile) break;
    }
    legs.push(leg);
  }
  return joinRoutes(legs);
}
