import { angleBetween, distanceBetween, type LatLng, type LngLat } from '../../lib/geo.ts';
import { remember } from '../bounded-cache.ts';
import { carriagewaysOf } from './highways.ts';
import { mainRoadsOf } from './main-roads.ts';
import { type Cell, cellKey, cellsAround, METRES_PER_DEGREE, nearLng, toPlan, toWorld } from './plan.ts';
import { isHighway, type Road, type Way } from './roads.ts';
import { bigRoads, quarter } from './town.ts';

/** One direction of a road between two neighbouring joints. */
export interface Edge {
  from: number;
  to: number;
  points: LngLat[];
  metres: number;
  /** Direction of travel at its start and at its end, degrees. */
  startBearing: number;
  endBearing: number;
  road: Road;
  /** House numbers at its start and at its end. */
  houses?: [number, number];
  cell: Cell;
  /** The same stretch the other way, unless the road is one-way. */
  back?: Edge;
}

/**
 * The same road out of the same joint. Its record is a new one when the world had to be laid out again, and reaches
 * farther for those who only pass.
 */
export function isSame(a: Edge, b: Edge | undefined): boolean {
  return a === b || (a.from === b?.from && a.startBearing === b.startBearing);
}

/** Joints are known by their position: roads that meet share it exactly. */
export function jointKey([lng, lat]: LngLat): number {
  const east = Math.floor((Math.round((lng + 540) * 1e6) % 360e6) / 3);
  const north = Math.floor(Math.round((lat + 90) * 1e6) / 3);
  return north * 120e6 + east;
}

function edgesOf(cell: Cell, ways: Way[]): Edge[] {
  const edges: Edge[] = [];
  for (const way of ways) {
    const { road, joints } = way;
    for (let i = 1; i < joints.length; i++) {
      const points = way.points.slice(joints[i - 1], joints[i]! + 1);
      const [from, to] = [jointKey(points[0]!), jointKey(points.at(-1)!)];
      const startBearing = bearing(points[0]!, points[1]!);
      const endBearing = points.length === 2 ? startBearing : bearing(points.at(-2)!, points.at(-1)!);
      const metres = lengthOf(points);
      const houses = way.houses && ([houseAt(way, i - 1), houseAt(way, i)] satisfies Edge['houses']);
      const forth: Edge = { from, to, points, metres, startBearing, endBearing, road, houses, cell, back: undefined };
      edges.push(forth);
      if (road.oneWay) continue;
      forth.back = {
        from: to,
        to: from,
        points: points.toReversed(),
        metres,
        startBearing: (endBearing + 180) % 360,
        endBearing: (startBearing + 180) % 360,
        road,
        houses: houses && [houses[1]!, houses[0]!],
        cell,
        back: forth,
      };
      edges.push(forth.back);
    }
  }
  return edges;
}

const houseAt = ({ houses: [first, last] = [0, 0], joints }: Way, joint: number): number =>
  Math.round(first + ((last - first) * joint) / (joints.length - 1));

export function lengthOf(points: LngLat[]): number {
  let metres = 0;
  for (let i = 1; i < points.length; i++) {
    const [east, north] = flat(points[i - 1]!, points[i]!);
    metres += Math.sqrt(east * east + north * north);
  }
  return metres;
}

/** Metres east and north from a to b, exact enough between neighbouring points of a road. */
function flat(a: LngLat, b: LngLat): [east: number, north: number] {
  return [(b[0] - a[0]) * METRES_PER_DEGREE * Math.cos(((a[1] + b[1]) * Math.PI) / 360), (b[1] - a[1]) * METRES_PER_DEGREE];
}

export function bearing(a: LngLat, b: LngLat): number {
  const [east, north] = flat(a, b);
  return ((Math.atan2(east, north) * 180) / Math.PI + 360) % 360;
}

export const distance = (a: LngLat, b: LngLat): number => distanceBetween(a[1], a[0], b[1], b[0]);

export const bigEdges: (cell: Cell) => Edge[] = remember(4000, cellKey, (cell) => edgesOf(cell, bigRoads(cell)));
export const streetEdges: (cell: Cell) => Edge[] = remember(1200, cellKey, (cell) => edgesOf(cell, quarter(cell).streets));

/** Roads of a cell for those who only pass: each is one edge, whatever joins it on the way. */
export const passingEdges = (cell: Cell, ways: Way[]): Edge[] =>
  edgesOf(
    cell,
    ways.map(({ road, points }) => ({ road, points, joints: [0, points.length - 1] })),
  );

/** Edges by the joint at which they start. */
export type Junctions = Map<number, Edge[]>;

export function addToJunctions(junctions: Junctions, edges: Edge[]): Junctions {
  for (const edge of edges) {
    const there = junctions.get(edge.from);
    if (there) there.push(edge);
    else junctions.set(edge.from, [edge]);
  }
  return junctions;
}

const bigEdgesFrom = remember(1500, cellKey, (cell: Cell) => addToJunctions(new Map(), bigEdges(cell)));
const streetEdgesFrom = remember(1200, cellKey, (cell: Cell) => addToJunctions(new Map(), streetEdges(cell)));

/** The ramps of a highway can belong to a cell that begins so far away. */
const RAMPS_REACH_M = 450;

/** All roads that leave the joint at an edge's end, the way back included. */
export const roadsAtEnd: (edge: Edge) => Edge[] = remember(
  500,
  ({ to }) => to,
  ({ to, points, road }) => {
    const [lng, lat] = points.at(-1)!;
    const { u, v } = toPlan(lat, lng);
    // Where main roads cross there is nothing else, and small streets never meet a highway. That spares drawing them.
    if (jointKey(toWorld(Math.round(u), Math.round(v))) === to) {
      const touching = cellsAround(u, v, 5).flatMap((cell) => passingEdges(cell, [...carriagewaysOf(cell), ...mainRoadsOf(cell)]));
      return touching.filter(({ from }) => from === to);
    }
    const big = cellsAround(u, v, RAMPS_REACH_M).flatMap((cell) => bigEdgesFrom(cell).get(to) ?? []);
    if (isHighway(road) && !road.ramp) return big;
    return [...big, ...cellsAround(u, v, 5).flatMap((cell) => streetEdgesFrom(cell).get(to) ?? [])];
  },
);

/** A position on a road, for someone who travels along `edge`. */
export interface RoadPoint {
  edge: Edge;
  at: LngLat;
  /** The segment of the edge that it lies on. */
  segment: number;
  /** Metres from the edge's start. */
  along: number;
  /** Metres between the asked position and the road. */
  away: number;
}

/** Most positions have a road within the shorter reach, which spares looking at all cells around. */
const REACH_M = [150, 900];

/**
 * The road at a position. With a heading, a road in that direction wins over a nearer one across it, and the edge
 * found leads that way. `choose` leaves roads out.
 */
export function nearestRoad(at: LatLng, heading: number | null, choose: (road: Road) => boolean = () => true): RoadPoint | null {
  const { u, v } = toPlan(at.lat, at.lng);
  let best: RoadPoint | null = null;
  let bestScore = Number.POSITIVE_INFINITY;
  const consider = (edge: Edge) => {
    const found = choose(edge.road) && project(edge, at, bestScore);
    if (!found) return;
    const direction = bearing(edge.points[found.segment]!, edge.points[found.segment + 1]!);
    // Without a heading, someone beside a highway is more likely on the street next to it.
    const doubt = heading === null ? (isHighway(edge.road) ? 15 : 0) : angleBetween(heading, direction) / 3;
    if (found.away + doubt >= bestScore) return;
    bestScore = found.away + doubt;
    best = found;
  };
  for (const reach of REACH_M) {
    for (const cell of cellsAround(u, v, Math.max(reach, RAMPS_REACH_M))) bigEdges(cell).forEach(consider);
    for (const cell of cellsAround(u, v, reach)) streetEdges(cell).forEach(consider);
    if (bestScore < reach) break;
  }
  return best;
}

/** Metres east and north. Made anew by `project`, which runs a thousand times for each position, it would take as long as the rest. */
const asSeenFrom = (at: LatLng, lngMetres: number, [lng, lat]: LngLat) =>
  [(nearLng(lng, at.lng) - at.lng) * lngMetres, (lat - at.lat) * METRES_PER_DEGREE] as const;

/** The point of an edge nearest to a position, or null when it is farther away than `within` metres. */
export function project(edge: Edge, at: LatLng, within: number): RoadPoint | null {
  const lngMetres = METRES_PER_DEGREE * Math.cos((at.lat * Math.PI) / 180);
  let best = within;
  let found: { segment: number; part: number } | null = null;
  let a = asSeenFrom(at, lngMetres, edge.points[0]!);
  for (let i = 1; i < edge.points.length; i++) {
    const b = asSeenFrom(at, lngMetres, edge.points[i]!);
    const [x, y] = [b[0] - a[0], b[1] - a[1]];
    const part = Math.max(0, Math.min(1, -(a[0] * x + a[1] * y) / (x * x + y * y || 1)));
    const away = Math.hypot(a[0] + x * part, a[1] + y * part);
    if (away < best) {
      best = away;
      found = { segment: i - 1, part };
    }
    a = b;
  }
  if (!found) return null;
  const { segment, part } = found;
  const [from, to] = [edge.points[segment]!, edge.points[segment + 1]!];
  const point: LngLat = [nearLng(from[0] + (to[0] - from[0]) * part, at.lng), from[1] + (to[1] - from[1]) * part];
  return {
    edge,
    at: point,
    segment,
    along: lengthOf(edge.points.slice(0, segment + 1)) + part * lengthOf([from, to]),
    away: best,
  };
}
