import { angleBetween, bearingBetween, distanceBetween, hasPosition, type LatLng } from '../geo.ts';
import { isStraightAhead } from '../traffic-control.ts';
import type { OnRoute } from './journey.ts';
import { placeOn } from './route-place.ts';

/** What another driver reported. Not every service tells where it is. */
export interface Reported {
  lat?: number;
  lng?: number;
  /** The reporter's direction of travel. */
  headingDeg?: number | null;
  /** The road that it is on; each service has a name of its own for it. */
  streetName?: string | null;
  roadName?: string | null;
}

export interface Driver extends LatLng {
  heading: number;
  /** The name of the road under the driver, where it is known. */
  road?: string;
}

/** Half of a wide road, and what a reporter's signal may be off. */
const ON_ROAD_M = 40;
const AHEAD_DEG = 70;

/** Tells the metres left to a reported place, by road or straight on: null where the driver doesn't come to it, NaN for a report without a place. */
export type WayLeft = (report: Reported, withinM: number) => number | null;

/**
 * The way before a driver: along the route or, for who has none or has left it, the road that they are on, as far as that is
 * known. A report counts for those who go the reporter's way.
 */
export function wayLeft(driver: Driver, onRoute?: OnRoute | null): WayLeft {
  const isAhead = (heading: number) => angleBetween(heading, driver.heading) <= AHEAD_DEG;
  return (report, withinM) => {
    const course = Number.isFinite(report.headingDeg ?? Number.NaN) ? report.headingDeg! : null;
    if (onRoute && hasPosition(report)) {
      const { line, along: from } = onRoute;
      const there = placeOn(line, report, course, { from, to: from + withinM, along: from })!;
      const comesThere = there.offLine <= ON_ROAD_M && there.astray <= AHEAD_DEG && there.along >= from && there.along <= from + withinM;
      return comesThere ? there.along - from : null;
    }
    if (course !== null && !isAhead(course)) return null;
    if (!hasPosition(report)) return Number.NaN;
    const road = report.streetName || report.roadName;
    const isSameRoad = Boolean(road) && road === driver.road && isAhead(bearingBetween(driver.lat, driver.lng, report.lat, report.lng));
    return isSameRoad || isStraightAhead(driver, report) ? distanceBetween(driver.lat, driver.lng, report.lat, report.lng) : null;
  };
}
