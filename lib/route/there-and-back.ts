import { angleBetween } from '../geo.ts';
import type { AdaptedRoute } from './directions.ts';
import { lineOf, type RouteLine } from './route-line.ts';
import { lengthOf, pointAlong, progressOn } from './route-progress.ts';
import type { RouteStep } from './route-step.ts';

/** The two sides of a wide road lie so far from each other. */
const SAME_ROAD_M = 35;
const SAME_COURSE_DEG = 45;

/** Where a line runs on the road that another one takes at some metres, and whether it does so the other way. */
function onSameRoad(line: RouteLine, other: RouteLine, metres: number): { along: number; isBack: boolean } | null {
  const { lat, lng, heading } = pointAlong(other, metres);
  const place = progressOn(line, lat, lng);
  if (!place || place.distanceM > SAME_ROAD_M) return null;
  const angle = angleBetween(heading, pointAlong(line, place.progressM).heading);
  const isBack = angle > 180 - SAME_COURSE_DEG;
  return isBack || angle < SAME_COURSE_DEG ? { along: place.progressM, isBack } : null;
}

const SAMPLE_M = 200;

/** The share of a route that runs, either way, on roads that others have led along before. */
function shareDriven(route: AdaptedRoute, before: AdaptedRoute[]): number {
  const line = lineOf(route.geometry.coordinates);
  const samples = Array.from({ length: Math.ceil(lengthOf(line) / SAMPLE_M) }, (_, i) => i * SAMPLE_M);
  const again = samples.filter((metres) => before.some(({ geometry }) => onSameRoad(lineOf(geometry.coordinates), line, metres)));
  return again.length / Math.max(1, samples.length);
}

export const isUturn = ({ maneuver }: RouteStep) => maneuver?.modifier === 'uturn';
/** A longer way is better than turning round on the road. */
const UTURN_S = 300;

/** Of several ways to a place the best one for who drives for pleasure: roads that they know already count twice. */
export function freshest(options: AdaptedRoute[], before: AdaptedRoute[]): AdaptedRoute {
  const costs = options.map((option) => {
    const turns = option.legs.flatMap(({ steps }) => steps).filter(isUturn).length;
    return option.duration * (1 + shareDriven(option, before)) + turns * UTURN_S;
  });
  return options[costs.indexOf(Math.min(...costs))]!;
}

const STEP_M = 20;
/** Who goes round a block to turn is back on the road after so many metres at the latest. */
const ROUND_M = 1500;
/** At a sharp turn both roads lie side by side for so many metres. */
const SHARP_TURN_M = 35;
/** A route that turns off so many metres before the way back leaves room to take that turn. */
const BEFORE_M = 40;

function turnsRoundSoon({ legs }: AdaptedRoute): boolean {
  let along = 0;
  return legs[0]!.steps.some((step) => {
    const isSoon = along < ROUND_M;
    along += step.distance ?? 0;
    return isSoon && isUturn(step);
  });
}

/**
 * When a route begins by coming back on the one before: how long to follow that one, to turn off instead where the way
 * back leaves it. Null when it doesn't come back, or not from within so many metres.
 */
export function turnOff(before: AdaptedRoute, next: AdaptedRoute, within: number): number | null {
  const room = within - BEFORE_M;
  if (room < 0) return null;
  const [driven, line] = [lineOf(before.geometry.coordinates), lineOf(next.geometry.coordinates)];
  const end = lengthOf(driven);
  let [along, last, left] = [end, 0, end];
  for (let metres = 0; metres < lengthOf(line) && metres - last < ROUND_M && end - along < room; metres += STEP_M) {
    const there = onSameRoad(driven, line, metres);
    if (there?.isBack) [along, last] = [Math.min(along, there.along), metres];
    else left = along;
  }
  // Who would still be on the way back there turns round wherever the route before ends.
  const isRoundable = end - along < room && turnsRoundSoon(next);
  return end - left > SHARP_TURN_M || isRoundable ? Math.max(0, left - BEFORE_M) : null;
}
