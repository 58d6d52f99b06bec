import { distanceBetween, type LatLng } from '../geo.ts';
import type { RouteLine } from './route-line.ts';
import { lengthOf } from './route-progress.ts';

/** Where a route leads. */
export interface RouteEnd {
  line: RouteLine;
  destination: LatLng | null;
  /** So near to the destination the drive is over; 40 unless told otherwise. */
  arrivedM?: number;
}

const ARRIVED_M = 40;
/** A destination beside the road is reached only with so little of the road left to drive. */
const BESIDE_M = 120;
/** A terminal or a farm lies so far back from where the road to it ends. */
const SET_BACK_M = 400;

/** The route is shorter than the distance at which drives end. */
export const isNextDoor = ({ line }: RouteEnd) => lengthOf(line) < ARRIVED_M;

/** Where on the route's line the driver was last seen, and whether the newest reading shows them on it. */
export interface SeenOnLine {
  along: number;
  isOnLine: boolean;
}

/**
 * A place that lies back from the road is reached where the road to it ends, by whoever is seen there. Beside the line only
 * the place itself counts.
 */
export function isAtDestination(
  { line, destination, arrivedM = ARRIVED_M }: RouteEnd,
  { along, isOnLine }: SeenOnLine,
  { lat, lng }: LatLng,
): boolean {
  if (!destination) return false;
  const left = lengthOf(line) - along;
  const end = line.points.at(-1);
  const isRoadsEnd = end && distanceBetween(end[1], end[0], destination.lat, destination.lng) < SET_BACK_M;
  if (isOnLine && isRoadsEnd && left < arrivedM) return true;
  return left < BESIDE_M && distanceBetween(lat, lng, destination.lat, destination.lng) < arrivedM;
}
