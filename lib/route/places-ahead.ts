import { distanceBetween, type LatLng } from '../geo.ts';
import { PASSED_M } from './joined-route.ts';
import type { RouteRecord } from './route-record.ts';

/** Nobody drives so far between two positions, unless the phone has told none for so long. */
const LEAP_M = 500;
const SILENCE_MS = 10_000;

/** The turning places of a loop that are still ahead. Never changed in place. */
export interface PlacesAhead {
  places: LatLng[];
  /** The metres of the present route that lie before each of its places, also before those that the driver has passed. */
  ends: number[];
  /** How far along the present route the driver has come, and when that was. */
  driven: number;
  seenAt: number;
  /**
   * The driver seems to be past places that they can't have come by, or back before some: a missed turn may lead onto another
   * part of the loop.
   */
  hasSkipped: boolean;
}

/** The places that a route leads by, with the metres of it that lie before each: those from where the driver is on it. */
export const placesOn = (via: RouteRecord['via'] = [], driven = 0): PlacesAhead => ({
  places: via.filter(({ along }) => along > driven).map(({ lat, lng }) => ({ lat, lng })),
  ends: via.map(({ along }) => along),
  driven,
  seenAt: 0,
  hasSkipped: false,
});

/** With the metres of the present route that lie before each. */
export const withMetres = ({ places, ends }: PlacesAhead): Array<LatLng & { along: number }> =>
  places.map((place, i, { length }) => ({ ...place, along: ends.at(i - length)! }));

/** What is left after a position that shows the driver so many metres along the route. */
export function comeBy(ahead: PlacesAhead, along: number, { lat, lng, ts }: LatLng & { ts: number }): PlacesAhead {
  const { driven, seenAt, ends, places } = ahead;
  if (!ends.length) return ahead;
  const hasLeapt = ts - seenAt < SILENCE_MS && Math.abs(along - driven) > LEAP_M;
  if (hasLeapt && ends.some((end) => end > driven !== end > along)) return { ...ahead, seenAt: ts, hasSkipped: true };
  const left = places.slice(withMetres(ahead).filter((place) => place.along < along).length);
  const [next] = left;
  const isPassing = next && distanceBetween(lat, lng, next.lat, next.lng) < PASSED_M;
  return { places: isPassing ? left.slice(1) : left, ends, driven: along, seenAt: ts, hasSkipped: false };
}
