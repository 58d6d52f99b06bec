import { kt2 } from '../browser/kt2.ts';
import type { LatLng } from '../lib/geo.ts';
import type { AnyFix } from '../lib/gps-fix.ts';
import { type WayAhead, wayAhead } from '../lib/route/way-ahead.ts';

/** The way before the driver, who may follow a route. */
export function driverWay({ lat, lng, heading }: AnyFix & LatLng): WayAhead {
  const { activeHeading, compassHeading, routeGet } = kt2();
  const route = routeGet?.();
  return wayAhead({ lat, lng, heading: activeHeading || compassHeading || heading || 0 }, route?.active ? route.geometry : null);
}
