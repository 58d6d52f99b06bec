import { distanceBetween, type LatLng } from '../geo.ts';
import type { GpsFix } from '../gps-fix.ts';
import { PASSED_M } from './joined-route.ts';
import type { RouteRecord } from './route-record.ts';

/** Nobody drives so far between two positions, unless the phone has told none for so long. */
const LEAP_M = 500;
const SILENCE_MS = 10_000;

/** The turning places of a loop that are still ahead. */
export interface PlacesAhead {
  places: LatLng[];
  /** How far along the present route the driver has come, and when that was. */
  driven: number;
  seenAt: number;
}

/** The places that a route leads by, with the metres of it that lie before each: those from where the driver is on it. */
export const placesOn = (via: RouteRecord['via'] = [], driven = 0): PlacesAhead & { ends: number[] } => ({
  places: via.filter(({ along }) => along > driven).map(({ lat, lng }) => ({ lat, lng })),
  ends: via.map(({ along }) => along),
  driven,
  seenAt: 0,
});

/** With the metres of the present route that lie before each; `ends` are those before all of its places. */
export const withMetres = ({ places }: Pick<PlacesAhead, 'places'>, ends: number[]): Array<LatLng & { along: number }> =>
  places.map((place, i, { length }) => ({ ...place, along: ends.at(i - length)! }));

/**
 * Notes how far a fix brings the driver. False when they seem to be past places that they can't have come by, or back before
 * some: a missed turn may lead onto another part of the loop.
 */
export function comeBy(ahead: PlacesAhead, ends: number[], along: number, fix: Pick<GpsFix, 'lat' | 'lng' | 'ts'>): boolean {
  const { driven, seenAt } = ahead;
  ahead.seenAt = fix.ts;
  const hasLeapt = fix.ts - seenAt < SILENCE_MS && Math.abs(along - driven) > LEAP_M;
  if (hasLeapt && ends.some((end) => end > driven !== end > along)) return false;
  ahead.driven = along;
  const [next] = withMetres(ahead, ends);
  if (next && (next.along < along || distanceBetween(fix.lat, fix.lng, next.lat, next.lng) < PASSED_M)) ahead.places = ahead.places.slice(1);
  return true;
}
