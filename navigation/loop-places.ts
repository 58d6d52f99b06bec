import { kt2 } from '../browser/kt2.ts';
import type { GpsFix } from '../lib/gps-fix.ts';
import { comeBy, placesOn } from '../lib/route/places-ahead.ts';
import type { RouteRecord } from '../lib/route/route-record.ts';

/** Of the loop that is being driven. */
let ahead = placesOn();

/** Begins with the places that a route leads by, from where the driver is on it. */
export function takePlaces(via: RouteRecord['via'], driven = 0): void {
  ahead = placesOn(via, driven);
  kt2().odPlacesLeft = () => ahead.places;
}

/** A loop ends where it began, so being there says nothing before. */
export const hasPlacesAhead = () => ahead.places.length > 0;

export function watchPlaces(fix: Pick<GpsFix, 'lat' | 'lng' | 'ts'>, along: number): void {
  ahead = comeBy(ahead, along, fix);
  if (ahead.hasSkipped) void kt2().rerouteController?.silentRerouteFromGps(fix, 'OFF_ROUTE', 0);
}
