import { kt2 } from '../browser/kt2.ts';
import type { GpsFix } from '../lib/gps-fix.ts';
import { comeBy, type PlacesAhead } from '../lib/route/places-ahead.ts';
import type { RouteRecord } from '../lib/route/route-record.ts';

/** Of the loop that is being driven. */
let ahead: PlacesAhead = { places: [], driven: 0, seenAt: 0 };
let ends: number[] = [];

/** Begins with the places that a route leads by, from where the driver is on it. */
export function takePlaces(via: RouteRecord['via'] = [], driven = 0): void {
  ends = via.map(({ along }) => along);
  ahead = { places: via.filter(({ along }) => along > driven).map(({ lat, lng }) => ({ lat, lng })), driven, seenAt: 0 };
  kt2().odPlacesLeft = () => ahead.places;
}

/** A loop ends where it began, so being there says nothing before. */
export const hasPlacesAhead = () => ahead.places.length > 0;

export function watchPlaces(fix: Pick<GpsFix, 'lat' | 'lng' | 'ts'>, along: number): void {
  if (ends.length && !comeBy(ahead, ends, along, fix)) void kt2().rerouteController?.silentRerouteFromGps(fix, 'OFF_ROUTE', 0);
}
