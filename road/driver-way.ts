/*
 * Combines the driver's heading and road name with their place on the journey, if there is one,
 * and lets wayAhead work out the way from these.
 */
import { theJourney } from '../browser/journey.ts';
import { kt2 } from '../browser/kt2.ts';
import type { LatLng } from '../lib/geo.ts';
import type { AnyFix } from '../lib/gps-fix.ts';
import { placeOnRoute } from '../lib/route/journey.ts';
import { type WayAhead, wayAhead } from '../lib/route/way-ahead.ts';

/** The way before the driver, who may follow a route. */
export function driverWay({ lat, lng, heading }: AnyFix & LatLng): WayAhead {
  const { activeHeading, compassHeading, currentRoadName: road } = kt2();
  const journey = theJourney();
  // A heading of 0 falls through to the next source, and 0 is also the last resort.
  return wayAhead({ lat, lng, heading: activeHeading || compassHeading || heading || 0, road }, journey && placeOnRoute(journey, { lat, lng }));
}
