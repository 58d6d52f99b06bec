import type { LngLat } from '../../lib/geo.ts';
import { readStep, type RouteStep } from '../../lib/route/route-step.ts';
import { HEADSUP_M } from './hud-figures.ts';

/** The road under the driver as a host page may know it. */
export interface RoadState {
  name?: string;
  laneCount?: number;
  /** One entry a lane, split at "|". */
  turnLanes?: string;
  geometry?: { coordinates?: LngLat[] } | LngLat[];
}

/** What the road ahead looks like. */
export interface MissionView {
  roadName: string;
  laneCount: number;
  /** -1 bends hard left, 1 hard right. */
  curve: number;
  /** Those to use, from 0 at the left; none stands for all. */
  activeLanes: number[];
  turnType: string;
  /** To the maneuver. */
  metres: number | null;
  routeActive: boolean;
  dashOffset: number;
}

export const emptyRoad = (): MissionView => ({
  roadName: '',
  laneCount: 2,
  curve: 0,
  activeLanes: [],
  turnType: 'straight',
  metres: null,
  routeActive: false,
  dashOffset: 0,
});

export interface Surroundings {
  road?: RoadState;
  roadName?: string;
  heading?: number;
  metres?: number;
  mph: number;
  routeActive: boolean;
}

const MOST_LANES = 6;
const TURN_FROM_M = 200;
const DASHES_MOVE_MPH = 4;
export const DASH = { on: 20, off: 24 };

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/** The view on the next frame. */
export function nextView(before: MissionView, { road = {}, roadName, heading = 0, metres, mph, routeActive }: Surroundings): MissionView {
  const laneCount = road.laneCount && road.laneCount > 0 ? clamp(road.laneCount, 1, MOST_LANES) : before.laneCount;
  // With a weak signal nobody knows it, and the card says so.
  const distance = metres === Infinity ? null : (metres ?? before.metres);
  const bent = road.geometry ? roadCurve(road.geometry, heading) : before.curve * 0.95;
  const nearness = distance === null ? 0 : 1 - distance / TURN_FROM_M;
  const isTurning = before.routeActive && before.turnType !== 'straight' && nearness > 0;
  return {
    ...before,
    // A blank name says nothing; none at all means that the driver has left the road that was known.
    roadName: [road.name, roadName].find((name) => name?.trim())?.trim() ?? (roadName === undefined ? '' : before.roadName),
    laneCount,
    activeLanes: before.routeActive ? before.activeLanes : markedLanes(road.turnLanes ?? ''),
    curve: isTurning ? bent + (turnCurve(before.turnType) - bent) * nearness : bent,
    routeActive,
    metres: distance,
    dashOffset: mph > DASHES_MOVE_MPH ? (before.dashOffset - 0.05 * mph + DASH.on + DASH.off) % (DASH.on + DASH.off) : before.dashOffset,
  };
}

const markedLanes = (turnLanes: string) =>
  turnLanes.split('|').flatMap((mark, lane) => (mark && mark !== 'none' ? [lane] : []));

/** How far the road turns away from the driver's heading. */
function roadCurve(geometry: NonNullable<RoadState['geometry']>, heading: number): number {
  const [from, to] = Array.isArray(geometry) ? geometry : (geometry.coordinates ?? []);
  if (!from || !to) return 0;
  const bearing = (Math.atan2(to[0] - from[0], to[1] - from[1]) * 180) / Math.PI;
  const turn = ((((bearing - heading) % 360) + 540) % 360) - 180;
  return clamp(turn / 45, -1, 1) || 0;
}

export function turnCurve(turnType: string): number {
  const turn = turnType.toLowerCase();
  if (turn === 'uturn') return -1;
  const side = turn.includes('left') ? -1 : turn.includes('right') ? 1 : 0;
  return side * (turn.includes('sharp') ? 1 : turn.includes('slight') ? 0.25 : 0.6);
}

export function turnTypeOf(step: RouteStep): string {
  const { turn, kind } = readStep(step);
  return turn ?? (kind === 'turn' ? 'straight' : kind);
}

/** As the words above the drawing say it: while they tell the driver to stay on the road, it shows that road. */
export function asTold(view: MissionView, isNextPast: boolean): MissionView {
  if (isNextPast) return { ...view, turnType: 'straight', routeActive: false };
  return view.metres !== null && view.metres > HEADSUP_M ? { ...view, turnType: 'straight', activeLanes: [] } : view;
}

interface Lane {
  valid?: boolean;
}

/** What a route's step says of the road: its turn, and which of its lanes lead there. */
export function stepView(step: RouteStep): Partial<MissionView> {
  const [first] = (step.intersections ?? []) as Array<{ lanes?: Lane[] }>;
  const lanes = Array.isArray(first?.lanes) ? first.lanes : null;
  return {
    turnType: turnTypeOf(step),
    // Lanes of an earlier step mean another place.
    ...(lanes ? { laneCount: lanes.length, activeLanes: lanes.flatMap(({ valid }, lane) => (valid ? [lane] : [])) } : { activeLanes: [] }),
  };
}
