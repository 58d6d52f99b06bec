import { watchedDistance, WEAK_GPS } from '../../lib/distance-text.ts';
import { stillNear } from '../../lib/guidance/phase-wording.ts';
import { approachTo } from '../arrow/turn-angle.ts';
import type { PlaceOnRoute } from '../state/drive.ts';
import { isToldBefore, maneuverAt, streetFromInstruction, type Waypoint } from './waypoint.ts';
import { distanceText, fineDistanceText, iconOf, maneuverText, withoutStateRoads } from './wording.ts';

/** From here on the driver reads the turn itself. */
const NEAR_M = 90;
/** A second turn this soon is more use than the name of the street. */
const SOON_M = 305;
const SLOWEST_MPS = 2.2;
const MPS_PER_MPH = 0.44704;

/** "0 ft" tells nobody anything. */
const HERE_M = 5;

export interface HudRows {
  icon: string;
  /** To the next maneuver, as the driver watches it run down. */
  away: string;
  /** What to do now. */
  first: string;
  /** What comes after it. */
  second: string;
  /** `second` with its distance. */
  next: string;
  street: string;
  /** Empty while nobody knows it. */
  distanceText: string;
  etaText: string;
  /** The driver reads the maneuver itself. */
  isNear: boolean;
}

/** Positions wander, so a maneuver that `wasNear` stays so. */
export function hudRows(waypoints: readonly Waypoint[], place: PlaceOnRoute, speedMph: number, wasNear = false): HudRows | null {
  const { waypoint, road, toWaypointM, leftM, weakSignal } = place;
  const here = waypoints[road];
  const maneuver = maneuverAt(waypoints, waypoint);
  if (!here || !maneuver) return null;
  const street = here.name || streetFromInstruction(here.instruction);
  const turn = maneuverText(maneuver);
  const isUnknown = toWaypointM === Infinity;
  const metres = weakSignal?.atLeastM ?? toWaypointM;
  const isNear = stillNear(wasNear ? 1 : 0, metres <= NEAR_M ? 1 : 0, metres) > 0;
  const first = isNear ? turn : street ? `Continue on ${street}` : 'Continue';
  const second = isNear ? afterTurn(waypoints, waypoint) : `Then ${turn}`;
  const minutes = Math.max(1, Math.round(leftM / Math.max(SLOWEST_MPS, speedMph * MPS_PER_MPH) / 60));
  return {
    // Never another way than the arrow over the road.
    icon: approachTo(maneuver.step, metres) > 0 ? iconOf(maneuver) : '↑',
    away: isUnknown ? WEAK_GPS : toWaypointM < HERE_M ? '' : watchedDistance(toWaypointM),
    first,
    second: withoutStateRoads(second),
    next: isNear || isUnknown ? second : `${second} in ${distanceText(toWaypointM)}`,
    street,
    distanceText: isUnknown ? '' : fineDistanceText(toWaypointM),
    etaText: `${minutes} min · ${(leftM / 1609.344).toFixed(1)} mi`,
    isNear,
  };
}

function afterTurn(waypoints: readonly Waypoint[], index: number): string {
  const maneuver = maneuverAt(waypoints, index)!;
  if (maneuver.isArrival) return 'Destination ahead';
  const next = maneuverAt(waypoints, index + 1);
  const metres = waypoints[index + 1]?.distance ?? 0;
  if (next && !isToldBefore(next) && metres > 0 && metres < SOON_M) return `Then ${maneuverText(next)} in ${distanceText(metres)}`;
  return maneuver.street && `Onto ${maneuver.street}`;
}
