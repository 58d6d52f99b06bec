import { type LatLng, pointAt } from '../geo.ts';
import { METRES_PER_MILE } from '../units.ts';
import type { AdaptedRoute, RouteWishes } from './directions.ts';
import { isUturn } from './there-and-back.ts';

export interface LoopWish {
  start: LatLng;
  /** Towards the first turning place, and from there to the second's direction, in degrees. */
  bearing: number;
  spread: number;
  minutes: number;
}

/** How far away the first turning place probably has to be. */
const milesOut = (minutes: number) => 1 + minutes / 6;

/** Roads are faster in one place than in another, so a loop that takes much longer or shorter than asked is tried anew. */
const MOST_TRIES = 3;
const WELL_TIMED = 0.15;
/** Each try is at most so many times as long as the one before, or as short. */
const MOST_CHANGE = 2;
/** Turning places only give a loop its shape: by this share of the way to them they may lie elsewhere. */
const MOVABLE = 0.8;
/** Who drives for pleasure would rather take so much longer, or shorter, than turn round in a dead end. */
const UTURN = 0.3;

/** A route that ends where it began and takes about the time asked for; `ask` answers one by the places it is given. */
export async function findLoop(
  { start, bearing, spread, minutes }: LoopWish,
  ask: (by: Required<Pick<RouteWishes, 'via' | 'viaWithin'>>) => Promise<AdaptedRoute>,
): Promise<AdaptedRoute> {
  const askFor = (metres: number) => {
    const via = [pointAt(start.lat, start.lng, bearing, metres), pointAt(start.lat, start.lng, (bearing + spread) % 360, 0.7 * metres)];
    return ask({ via, viaWithin: MOVABLE * metres });
  };
  const timesAsked = ({ duration: seconds }: AdaptedRoute) => Math.max(1, seconds) / 60 / minutes;
  const misfit = (route: AdaptedRoute) => Math.abs(Math.log(timesAsked(route)));
  const cost = (route: AdaptedRoute) => misfit(route) + UTURN * route.legs.flatMap(({ steps }) => steps).filter(isUturn).length;

  let metres = milesOut(minutes) * METRES_PER_MILE;
  let route = await askFor(metres);
  let latest: AdaptedRoute | null = route;
  for (let tries = 1; latest && tries < MOST_TRIES && misfit(latest) > WELL_TIMED; tries += 1) {
    metres /= Math.min(MOST_CHANGE, Math.max(1 / MOST_CHANGE, timesAsked(latest)));
    latest = await askFor(metres).catch(() => null);
    if (latest && cost(latest) < cost(route)) route = latest;
  }
  return route;
}
