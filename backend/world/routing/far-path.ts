import { type LngLat, narrowingAt } from '../../../lib/geo.ts';
import { LAST_LATITUDE } from '../../streets.ts';
import { distance, type Edge, type RoadPoint } from '../network.ts';
import { METRES_PER_DEGREE, nearLng } from '../plan.ts';
import { headingOf, type Lines, nearestStretch, roadsUnder, stretchesAfter } from '../stretches.ts';
import { findNearPath, highwaysIn, roadsAround } from './near-path.ts';
import { type Path, search, type Start, type Taste } from './search.ts';

/** So far from both ends, a far way leaves what is searched like a near one. */
const NEAR_M = 12_000;
/** Whoever changes from one highway to another drives a long ramp. */
const RAMPS = 4;
/** A search that expects more of the way than it has finds a dearer one at once. It does so where care takes too long. */
const TRIES = [
  { haste: 1, mostSteps: 4000 },
  { haste: 1.3, mostSteps: 12_000 },
  { haste: 1.6, mostSteps: 100_000 },
];

/** A way that is chosen on the plan, on highways alone or on main roads alone. Only what it follows is laid out. */
export function findFarPath(start: Start, end: RoadPoint, taste: Taste): Path | null {
  const [from, to] = [start.at.at, end.at];
  const lines: Lines = taste.byMainRoads ? 'main' : 'highway';
  const stretches = chooseStretches(from, to, taste, lines);
  if (!stretches) return null;
  const roads = roadsOf(stretches, lines);
  const first = roads.findLastIndex(({ points }) => distance(points[0]!, from) < NEAR_M) + 1;
  const last = roads.findIndex(({ points }) => distance(points.at(-1)!, to) < NEAR_M) - 1;
  const there = findNearPath(start, startOf(roads[first]!), taste, [from]);
  const onward = findNearPath({ at: endOf(roads[last]!), keepDirection: true, hastyTurnSeconds: 0 }, end, taste, [to]);
  if (!there || !onward) return null;

  const edges = there.edges.slice(0, -1);
  for (const road of roads.slice(first, last + 1)) {
    const before = edges.at(-1)!;
    if (before.to !== road.from) edges.push(...rampsBetween(before, road, taste));
    edges.push(road);
  }
  edges.push(...onward.edges.slice(1));
  return { edges, startsAlong: there.startsAlong, endsAlong: onward.endsAlong, stretches };
}

/** The roads under all stretches. Where the way changes to another highway, those with ramps are left out. */
function roadsOf(stretches: Edge[], lines: Lines): Edge[] {
  const roads: Edge[] = [];
  for (const [i, stretch] of stretches.entries()) {
    const next = roadsUnder(stretch, lines);
    if (lines === 'highway' && i && headingOf(stretch) !== headingOf(stretches[i - 1]!)) {
      roads.pop();
      next.shift();
    }
    roads.push(...next);
  }
  return roads;
}

function rampsBetween(from: Edge, to: Edge, taste: Taste): Edge[] {
  const ground = { leaving: roadsAround([], highwaysIn), left: () => 0 };
  return search({ at: endOf(from), keepDirection: true, hastyTurnSeconds: 0 }, startOf(to), taste, ground)!.edges.slice(1, -1);
}

const endOf = (edge: Edge): RoadPoint => ({ edge, at: edge.points.at(-1)!, segment: edge.points.length - 2, along: edge.metres, away: 0 });
/** For someone who goes on along it. */
const startOf = (edge: Edge): RoadPoint => ({ edge: { ...edge, back: undefined }, at: edge.points[0]!, segment: 0, along: 0, away: 0 });

function chooseStretches(from: LngLat, to: LngLat, taste: Taste, lines: Lines): Edge[] | null {
  const [start, end] = [from, to].map(([lng, lat]) => nearestStretch({ lat, lng }, lines));
  if (!start || !end) return null;
  const tasteForStretches = { ...taste, turns: taste.turns * RAMPS };
  const leaving = (edge: Edge) => stretchesAfter(edge, lines);
  let path: Path | null = null;
  for (const { haste, mostSteps } of TRIES) {
    const left = (edge: Edge) => alongLines(edge.points[1]!, to) * taste.usualMetre * haste;
    path ??= search({ at: start, keepDirection: false, hastyTurnSeconds: 0 }, end, tasteForStretches, { leaving, left }, mostSteps);
  }
  return path && path.edges;
}

/** Metres from a to b for someone who can only drive north, south, east and west. */
function alongLines(a: LngLat, b: LngLat): number {
  const north = Math.abs(a[1] - b[1]);
  const east = Math.abs(nearLng(a[0], b[0]) - b[0]);
  // The way to the east is shortest where it is nearest to a pole, and it may pay to go up there for it.
  const highest = Math.max(Math.abs(a[1]), Math.abs(b[1]));
  const direct = east * narrowingAt(highest);
  const aroundPole = east * narrowingAt(LAST_LATITUDE) + 2 * (LAST_LATITUDE - highest);
  return METRES_PER_DEGREE * (north + Math.min(direct, aroundPole));
}
