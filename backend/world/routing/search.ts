import { distance, type Edge, isSame, type RoadPoint } from '../network.ts';
import type { Road } from '../roads.ts';
import { costQueue } from './queue.ts';

/** What a driver minds. All costs are seconds as they feel, so the search can weigh one thing against another. */
export interface Taste {
  /** Felt seconds for a metre of a road. */
  metre(road: Road): number;
  /** What it gives for the best road, and what it gives on most of the way. */
  leastMetre: number;
  usualMetre: number;
  /** How much turns count. */
  turns: number;
  /** Main roads stay open all the way, not only near both ends. */
  byMainRoads: boolean;
  /** Roads of other alternatives, which this one should leave alone. */
  shun?: ReadonlySet<Edge>;
}

export interface Start {
  at: RoadPoint;
  /** Only set out in the direction of `at.edge`, unless there is no other way. */
  keepDirection: boolean;
  /** What a turn right after the start costs more than others. */
  hastyTurnSeconds: number;
}

export interface Path {
  edges: Edge[];
  /** Metres from the start of the first edge, and of the last edge. */
  startsAlong: number;
  endsAlong: number;
  /** Where a long way runs on the plan. */
  stretches?: Edge[];
}

const WRONG_WAY_S = 300;
const TURN_BACK_S = 90;
const HASTY_M = 70;
const SHUNNED = 1.5;
const MOST_STEPS = 400_000;

interface Reached {
  edge: Edge;
  cost: number;
  before: Reached | null;
  isEnd: boolean;
}

/** Where a way is searched. */
export interface Ground {
  /** The roads that leave an edge's end. */
  leaving(edge: Edge): Edge[];
  /** About what the way from there to the destination costs. */
  left(edge: Edge): number;
}

/** The way that costs the driver least, or null when there is none. */
export function search(start: Start, end: RoadPoint, taste: Taste, { leaving, left }: Ground, mostSteps = MOST_STEPS): Path | null {
  const price = (edge: Edge, metres: number) => taste.metre(edge.road) * metres * (taste.shun?.has(edge) ? SHUNNED : 1);

  const queue = costQueue<Reached>();
  const best = new Map<Edge, number>();
  const reach = (edge: Edge, cost: number, before: Reached | null) => {
    if ((best.get(edge) ?? Number.POSITIVE_INFINITY) <= cost) return;
    best.set(edge, cost);
    queue.push({ edge, cost, before, isEnd: false }, cost + left(edge));
  };
  const endAlong = (edge: Edge) => (isSame(edge, end.edge) ? end.along : isSame(edge, end.edge.back) ? edge.metres - end.along : null);

  const setOut = (edge: Edge, along: number, cost: number) => {
    const stop = endAlong(edge);
    if (stop !== null && stop >= along) {
      const total = cost + price(edge, stop - along);
      queue.push({ edge, cost: total, before: null, isEnd: true }, total);
    }
    reach(edge, cost + price(edge, edge.metres - along), null);
  };
  const { edge: first, along } = start.at;
  setOut(first, along, 0);
  if (first.back) setOut(first.back, first.metres - along, start.keepDirection ? WRONG_WAY_S : 0);

  for (let steps = 0; steps < mostSteps; steps++) {
    const reached = queue.pop();
    if (!reached) return null;
    if (reached.isEnd) return pathTo(reached, start.at, endAlong(reached.edge)!);
    const { edge, cost } = reached;
    if (cost > best.get(edge)!) continue;
    // Never look at a road twice.
    best.set(edge, Number.NEGATIVE_INFINITY);
    for (const next of leaving(edge)) {
      let turn = turnSeconds(edge, next) * taste.turns;
      if (!reached.before && turn > 0 && distance(start.at.at, edge.points.at(-1)!) < HASTY_M) turn += start.hastyTurnSeconds;
      const stop = endAlong(next);
      if (stop !== null) {
        const total = cost + turn + price(next, stop);
        queue.push({ edge: next, cost: total, before: reached, isEnd: true }, total);
      }
      reach(next, cost + turn + price(next, next.metres), reached);
    }
  }
  return null;
}

function pathTo(reached: Reached, start: RoadPoint, endsAlong: number): Path {
  const edges: Edge[] = [];
  for (let at: Reached | null = reached; at; at = at.before) edges.push(at.edge);
  edges.reverse();
  return { edges, startsAlong: isSame(edges[0]!, start.edge) ? start.along : start.edge.metres - start.along, endsAlong };
}

/** Degrees to the right, from -180 to 180. */
export function turnAngle(from: Edge, to: Edge): number {
  return ((to.startBearing - from.endBearing + 540) % 360) - 180;
}

/** What it takes to go from one road to the next at a joint. */
export function turnSeconds(from: Edge, to: Edge): number {
  if (isSame(to, from.back)) return TURN_BACK_S;
  if (from.road.circle && to.road.circle) return 0;
  // Whoever leaves a highway stops at the end of the ramp, so going straight back onto it gains nothing.
  if (to.road.ramp) return from.road.ramp ? 40 : 6;
  const angle = turnAngle(from, to);
  if (Math.abs(angle) < 25) return 0;
  // Left turns cross the traffic that comes the other way.
  const seconds = angle > 0 ? 4 : 9;
  return Math.abs(angle) > 120 ? seconds + 6 : seconds;
}
