import { distanceBetween, type LatLng } from '../geo.ts';
import type { PhoneReading } from '../gps-fix.ts';
import type { RouteLine } from './route-line.ts';
import { lengthOf, progressOn } from './route-progress.ts';
import { begunAt, type RouteRecord } from './route-record.ts';

/** Where and when somebody was last under way. */
export interface LastDriven extends LatLng {
  at: number;
  /** Until when the page was open while they stood there. */
  watchedAt?: number;
}

/** In the traffic before a stadium nobody drives faster for long. */
const MOVING_MPH = 2.5;

export const drivenBy = (reading: PhoneReading | null, before: LastDriven | null, now: number): LastDriven | null =>
  reading && (reading.speed ?? 0) >= MOVING_MPH ? { lat: reading.lat, lng: reading.lng, at: now } : before && { ...before, watchedAt: now };

/** People park so far from where they are going. */
const PARKED_M = 500;
/** With more of the road left to drive, a destination that near lies across a river. */
const MOST_LEFT_M = 1500;
/** Put away for so long for each metre that is left, but for two minutes at least, a phone has been parked. */
const MS_PER_M = 2000;
const LEAST_MS = 120_000;
/** With the page open a driver stands at a light, a barrier or in a jam, but never for so long. */
const WATCHED_MS = 3_600_000;

/**
 * Whoever stopped near the destination and put the phone away for long has been there, though the phone never saw them
 * arrive: on the way home nobody wants to be led back.
 */
export function hasParked(destination: LatLng | null, last: LastDriven | null, now: number, line: RouteLine): boolean {
  if (!destination || !last) return false;
  const metres = distanceBetween(last.lat, last.lng, destination.lat, destination.lng);
  if (metres >= PARKED_M) return false;
  const isPutAway = now - (last.watchedAt ?? last.at) > Math.max(LEAST_MS, metres * MS_PER_M);
  if (!isPutAway && now - last.at < WATCHED_MS) return false;
  const place = progressOn(line, last.lat, last.lng);
  return !place || lengthOf(line) - place.progressM < MOST_LEFT_M;
}

/** Where somebody was last under way on a stored drive: what was seen before they set out says nothing of it. */
export const drivenOn = (record: RouteRecord, seen: LastDriven | null): LastDriven | null => (seen && seen.at >= begunAt(record) ? seen : null);

/** Nobody who was cut off on the way still wants to go there after so long. */
const GIVEN_UP_MS = 7 * 86_400_000;

export const isGivenUp = (record: RouteRecord, seen: LastDriven | null, now: number): boolean =>
  seen !== null && now - Math.max(begunAt(record), seen.at) >= GIVEN_UP_MS;

/** Whether a stored drive is over for whoever comes back to it, by where the phone was last. A loop ends where it begins. */
export function isOver(record: RouteRecord, destination: LatLng | null, seen: LastDriven | null, now: number, line: RouteLine): boolean {
  return isGivenUp(record, seen, now) || (!record.via?.length && hasParked(destination, drivenOn(record, seen), now, line));
}
