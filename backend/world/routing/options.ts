import { randomUUID } from 'node:crypto';
import type { LatLng, LngLat } from '../../../lib/geo.ts';
import type { Preferences, RouteChoice, RouteOption, RouteRequest, RouteType, Step } from '../../routing/route-option.ts';
import { mostDriven, wayName } from '../../routing/way-name.ts';
import { bearing, distance, type Edge, isSame, nearestRoad, type RoadPoint } from '../network.ts';
import { nearLng, round6 } from '../plan.ts';
import { isHighway, isStreet, type Road } from '../roads.ts';
import { findFarPath } from './far-path.ts';
import { findNearPath } from './near-path.ts';
import { type Path, type Taste, turnSeconds } from './search.ts';
import { type Leg, stepsOf } from './steps.ts';

const MPH = 0.44704;
/** Nobody keeps the limit all the way. */
const secondsPerMetre = (road: Road) => 1 / (road.limit * MPH * 0.9);

const KINDS: Record<RouteType, { personality: string; metre: (road: Road) => number; least: number; usual: number; turns: number }> = {
  fastest: { personality: 'Fastest', metre: secondsPerMetre, least: 0.038, usual: 0.041, turns: 1 },
  recommended: {
    personality: 'Recommended',
    metre: (road) => secondsPerMetre(road) * (road.kind === 'minor' ? 1.25 : 1),
    least: 0.038,
    usual: 0.041,
    turns: 3,
  },
  avoid_tolls: { personality: 'No tolls', metre: secondsPerMetre, least: 0.038, usual: 0.041, turns: 2 },
  scenic: {
    personality: 'Scenic',
    metre: (road) => secondsPerMetre(road) * (road.scenic ? 0.65 : isHighway(road) ? 3 : 1.1),
    least: 0.032,
    usual: 0.055,
    turns: 0.7,
  },
  // Fuel goes into distance, into speeds far from 45 mph and into every stop.
  eco: {
    personality: 'Eco',
    metre: (road) => 0.06 * (1 + Math.abs(road.limit - 45) / 50),
    least: 0.06,
    usual: 0.085,
    turns: 2,
  },
};

/** From here on a way is chosen on the plan. */
const FAR_M = 60_000;

/** What a driver would rather not use costs so much more that it is used only where nothing else leads there. */
const UNWANTED = 6;

function tasteOf(asked: RouteType, { avoidHighways, avoidTolls, preferScenic }: Preferences, shun: ReadonlySet<Edge>): Taste {
  // Whoever loves fine roads is recommended those.
  const type = asked === 'recommended' && preferScenic ? 'scenic' : asked;
  const { metre, least, usual, turns } = KINDS[type];
  const noTolls = avoidTolls || type === 'avoid_tolls';
  return {
    metre: (road) => metre(road) * ((avoidHighways && isHighway(road)) || (noTolls && road.toll) ? UNWANTED : 1),
    leastMetre: least,
    // Without highways, nobody gets on as fast.
    usualMetre: avoidHighways ? Math.max(usual, 0.06) : usual,
    turns,
    byMainRoads: avoidHighways || type === 'scenic',
    shun,
  };
}

/** The alternatives asked for, in their order; empty when one of the positions has no road near it. */
export function routeOptions(request: RouteRequest): RouteOption[] {
  const start = nearestRoad(request.origin, request.heading);
  const end = nearestRoad(request.destination, null, isStreet);
  if (!start || !end) return [];
  const from = { at: start, keepDirection: request.heading !== null, hastyTurnSeconds: request.hastyTurnSeconds };
  const find = distance(start.at, end.at) < FAR_M ? findNearPath : findFarPath;
  const used = new Set<Edge>();
  const named = new Set<string>();
  const found = new Map<RouteChoice, RouteOption>();
  // The fastest one is really the fastest; the others keep off its roads, so that there is something to choose.
  const fastestFirst = [...request.types].sort((a, b) => Number(isPlainFastest(b)) - Number(isPlainFastest(a)));
  for (const choice of fastestFirst) {
    // What is asked for first is the best of its kind, too.
    const isBest = isPlainFastest(choice) || choice === request.types[0];
    const path = find(from, end, tasteOf(choice.type, request.preferences, isBest ? NONE : used));
    if (!path) continue;
    const legs = legsOf(path, start, end);
    // What tells it from the ways before it; one that is the same keeps the name.
    const own = legs.filter(({ edge }) => !used.has(edge));
    const via = own.length ? longestRoad(own, named) : longestRoad(legs);
    if (via) named.add(via);
    found.set(choice, optionOf(path, legs, via, end, choice, request));
    for (const edge of [...path.edges, ...(path.stretches ?? [])]) used.add(edge);
  }
  const options = request.types.flatMap((choice) => found.get(choice) ?? []);
  for (const option of options) {
    if (option.isAlternate) option.alternateOf = options.find((other) => other.routeType === option.routeType)!.routeId;
  }
  return options;
}

/** From here on a driver would call the whole way scenic. */
const SCENIC_PART = 0.25;

const NONE: ReadonlySet<Edge> = new Set();

const isPlainFastest = ({ type, isAlternate }: RouteChoice) => type === 'fastest' && !isAlternate;

function optionOf(
  path: Path,
  legs: Leg[],
  via: string | undefined,
  end: RoadPoint,
  { type, isAlternate = false }: RouteChoice,
  request: RouteRequest,
): RouteOption {
  const steps = stepsOf(legs, sideOf(legs, end, request.destination), request.withInstructions, path.stretches !== undefined);
  const sum = (value: (leg: Leg) => number) => legs.reduce((total, leg) => total + value(leg), 0);
  const roads = legs.map((leg) => leg.edge.road);
  const scenicMetres = sum(({ edge, metres }) => (edge.road.scenic ? metres : 0));
  const distanceMeters = Math.round(sum((leg) => leg.metres));
  return {
    routeId: randomUUID(),
    routeType: type,
    isAlternate,
    alternateOf: null,
    name: wayName(via, isAlternate),
    personality: KINDS[type].personality,
    tags: [
      ...(roads.some(isHighway) ? ['highway'] : []),
      ...(roads.some((road) => road.toll) ? ['toll'] : []),
      ...(scenicMetres > distanceMeters * SCENIC_PART ? ['scenic'] : []),
    ],
    durationSeconds: Math.round(sum((leg) => leg.seconds)),
    distanceMeters,
    geometry: { type: 'LineString', coordinates: lineOf(steps) },
    provider: 'embedded',
    steps,
  };
}

/** Each step begins where the one before it ends; the arrival is a mere point. */
const lineOf = (steps: Step[]) => steps.slice(0, -1).flatMap(({ geometry }, i) => geometry.coordinates.slice(i ? 1 : 0));

/** The edges with their lines, cut at both ends. Past the antimeridian the line runs on instead of jumping back. */
function legsOf({ edges, startsAlong, endsAlong }: Path, start: RoadPoint, end: RoadPoint): Leg[] {
  let lastLng = start.at[0];
  const legs = edges.map((edge, i) => {
    const isFirst = i === 0;
    const isLast = i === edges.length - 1;
    const from = isFirst ? startsAlong : 0;
    const to = isLast ? endsAlong : edge.metres;
    const points = cut(edge, isFirst ? start : null, isLast ? end : null).map(([lng, lat]): LngLat => {
      lastLng = nearLng(lng, lastLng);
      return [round6(lastLng), round6(lat)];
    });
    const next = edges[i + 1];
    const seconds = (to - from) * secondsPerMetre(edge.road) + (next ? turnSeconds(edge, next) : 0);
    return { edge, points, metres: to - from, seconds };
  });
  // A start or an end right on a joint leaves nothing of that edge.
  const whole = legs.filter(({ metres }) => metres > 0.5);
  return whole.length ? whole : legs.slice(0, 1);
}

/** The part of an edge's line between two positions on it. */
function cut(edge: Edge, start: RoadPoint | null, end: RoadPoint | null): LngLat[] {
  const last = edge.points.length - 1;
  const segmentOn = (point: RoadPoint) => (isSame(edge, point.edge) ? point.segment : last - 1 - point.segment);
  const from = start ? segmentOn(start) + 1 : 0;
  const to = end ? segmentOn(end) : last;
  return [...(start ? [start.at] : []), ...edge.points.slice(from, to + 1), ...(end ? [end.at] : [])];
}

function sideOf(legs: Leg[], end: RoadPoint, destination: LatLng): string | undefined {
  if (end.away < 5) return undefined;
  const turn = bearing(end.at, [destination.lng, destination.lat]) - legs.at(-1)!.edge.endBearing;
  return (turn + 360) % 360 < 180 ? 'right' : 'left';
}

function longestRoad(legs: Leg[], taken: ReadonlySet<string> = new Set()): string | undefined {
  return mostDriven(legs.map(({ edge: { road }, metres }) => [road.ref ?? road.name, metres]), taken);
}
