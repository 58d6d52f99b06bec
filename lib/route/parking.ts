import { distanceBetween, type LatLng } from '../geo.ts';
import type { PhoneReading } from '../gps-fix.ts';
import type { RouteLine } from './route-line.ts';
import { lengthOf, progressOn } from './route-progress.ts';

/** Where and when somebody was last under way. */
export interface LastDriven extends LatLng {
  at: number;
}

/** In the traffic before a stadium nobody drives faster for long. */
const MOVING_MPH = 2.5;

export const drivenBy = ({ lat, lng, speed }: PhoneReading, before: LastDriven | null, now: number): LastDriven | null =>
  (speed ?? 0) >= MOVING_MPH ? { lat, lng, at: now } : before;

/** People park so far from where they are going. */
const PARKED_M = 500;
/** Whoever has farther to drive is on the other side of a river. */
const MOST_LEFT_M = 1500;
/** The nearer, the sooner: nobody waits long for the last piece of street. */
const MS_PER_M = 2000;
const LEAST_MS = 120_000;

/**
 * Whoever stopped near the destination and hasn't moved on for long has been there, though the phone never saw them arrive:
 * on the way home nobody wants to be led back.
 */
export function hasParked(destination: LatLng | null, last: LastDriven | null, now: number, line: RouteLine): boolean {
  if (!destination || !last || now - last.at < LEAST_MS) return false;
  const metres = distanceBetween(last.lat, last.lng, destination.lat, destination.lng);
  if (metres >= PARKED_M || now - last.at <= metres * MS_PER_M) return false;
  const place = progressOn(line, last.lat, last.lng);
  return !place || lengthOf(line) - place.progressM < MOST_LEFT_M;
}
