import { angleBetween, bearingBetween, distanceBetween, hasPosition, type LatLng, type LngLat } from '../geo.ts';
import { ON_LINE_M } from './follow-route.ts';
import { lineOf } from './route-line.ts';
import { placeOn } from './route-place.ts';

/** What another driver reported. Not every service tells where it is. */
export interface Reported {
  lat?: number;
  lng?: number;
  /** The reporter's direction of travel. */
  headingDeg?: number | null;
}

/** Tells whether the driver comes to a reported place within so many metres. */
export type WayAhead = (report: Reported, withinM: number) => boolean;

/** Half of a wide road, and what a reporter's signal may be off. */
const ON_ROAD_M = 40;
const AHEAD_DEG = 70;

/** The same, with the metres that are left to it by road, or straight on; NaN for a report without a place. */
export type WayLeft = (report: Reported, withinM: number) => number | null;

/**
 * The way before a driver: along the route, or straight on for who has none or has left it. A report counts for those
 * who go the reporter's way.
 */
export function wayLeft(driver: LatLng & { heading: number }, route?: LngLat[] | null): WayLeft {
  const isAhead = (heading: number) => angleBetween(heading, driver.heading) <= AHEAD_DEG;
  const line = lineOf(route ?? []);
  // Phones without a course report north.
  const here = placeOn(line, driver, driver.heading || null, null);
  return (report, withinM) => {
    const course = Number.isFinite(report.headingDeg ?? Number.NaN) ? report.headingDeg! : null;
    if (here && here.offLine < ON_LINE_M && hasPosition(report)) {
      const to = here.along + withinM;
      const there = placeOn(line, report, course, { from: here.along, to, along: here.along })!;
      const comesThere = there.offLine <= ON_ROAD_M && there.astray <= AHEAD_DEG && there.along >= here.along && there.along <= to;
      return comesThere ? there.along - here.along : null;
    }
    if (course !== null && !isAhead(course)) return null;
    if (!hasPosition(report)) return Number.NaN;
    const isBefore = isAhead(bearingBetween(driver.lat, driver.lng, report.lat, report.lng));
    return isBefore ? distanceBetween(driver.lat, driver.lng, report.lat, report.lng) : null;
  };
}

export function wayAhead(driver: LatLng & { heading: number }, route?: LngLat[] | null): WayAhead {
  const left = wayLeft(driver, route);
  return (report, withinM) => left(report, withinM) !== null;
}
