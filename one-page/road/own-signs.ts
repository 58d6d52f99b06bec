import { isPosition, type LatLng } from '../../lib/geo.ts';
import { lineOf, type RouteLine } from '../../lib/route/route-line.ts';
import { maneuversAlong, placeOn } from '../../lib/route/route-place.ts';
import type { RouteStep } from '../../lib/route/route-step.ts';
import type { TrafficControl } from '../../lib/traffic-control.ts';

/** Signs of side streets stand further from the driver's own way. */
const OWN_SIGN_M = 7;
/** A sign stands so near to the junction that it is for; or on it, when it is for everybody there. */
const NEAR_JUNCTION_M = 25;
const ON_JUNCTION_M = 2;
/** Signs are called from nearer. */
const IN_SIGHT_M = 150;
/** Where there is a light, there is one for every direction. */
const ONE_WAY = ['stop', 'yield'];

export interface Way {
  points: Parameters<typeof lineOf>[0];
  steps: RouteStep[];
  /** Metres along the line to the driver. */
  driverAt: number;
}

interface Intersection {
  location?: unknown;
  bearings?: unknown[];
}

const junctions = new WeakMap<RouteStep[], number[]>();

/** Metres along the line to each place where other roads meet it. */
function junctionsAlong(steps: RouteStep[], line: RouteLine): number[] {
  let known = junctions.get(steps);
  if (!known) {
    const places = steps.flatMap(({ intersections = [] }) => intersections as Intersection[]);
    const meeting = places.flatMap(({ location, bearings = [] }) =>
      isPosition(location) && bearings.length > 2 ? [{ maneuver: { location } }] : [],
    );
    junctions.set(steps, (known = maneuversAlong(meeting, line).filter((metres) => metres !== null)));
  }
  return known;
}

/**
 * Whether a sign stands on the driver's way and not for the oncoming traffic, which has its own just behind each junction
 * and railway. Where another one follows at once it may be for that, and counts.
 */
export function isOwnSign(sign: TrafficControl, { points, steps, driverAt }: Way, railways: LatLng[]): boolean {
  const line = lineOf(points);
  /** Metres along the line, for what stands on it. */
  const alongOf = (at: LatLng): number[] => {
    const place = placeOn(line, at, null, { from: driverAt, to: driverAt + IN_SIGHT_M, along: driverAt });
    return place && place.offLine <= OWN_SIGN_M ? [place.along] : [];
  };
  const [signAt] = alongOf(sign);
  if (signAt === undefined) return false;
  if (!ONE_WAY.includes(sign.type)) return true;
  const ahead = [...junctionsAlong(steps, line), ...railways.flatMap(alongOf)].map((along) => along - signAt);
  const isBehindOne = ahead.some((metres) => metres < -ON_JUNCTION_M && metres >= -NEAR_JUNCTION_M);
  return !isBehindOne || ahead.some((metres) => metres >= -ON_JUNCTION_M && metres <= NEAR_JUNCTION_M);
}
