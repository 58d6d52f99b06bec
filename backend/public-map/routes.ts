import { distanceBetween, type LatLng, type LngLat } from '../../lib/geo.ts';
import { followerInstruction } from '../../lib/guidance/maneuver-wording.ts';
import { answerWith } from '../routing/answer.ts';
import type { Preferences, RouteChoice, RouteOption, RouteRequest, RouteType, Step } from '../routing/route-option.ts';
import { mostDriven, wayName } from '../routing/way-name.ts';
import { type Answer, nobodyKnows, TooLong } from './ask.ts';

type RoadClass = 'motorway' | 'toll' | 'ferry';

interface FoundRoute {
  distance: number;
  duration: number;
  legs: Leg[];
}

interface Leg {
  distance: number;
  duration: number;
  steps: Step[];
}

interface RouteAnswer {
  code: string;
  routes?: FoundRoute[];
}

interface Found {
  answer: RouteAnswer;
  /** The class of roads that the server left out. */
  without?: RoadClass;
}

/** One of the ways that the route service offers, and what is true of it. */
interface Way extends Pick<FoundRoute, 'distance' | 'duration'> {
  line: LngLat[];
  steps: Step[];
  /** The road that tells it from the others. */
  via?: string;
  /** Metres on each class of road. */
  on: Record<RoadClass, number>;
}

const MOST_ALTERNATIVES = 2;
/** Who drives is on a road of about their direction, and on none that is farther away. */
const DIRECTION_DEG = 50;
const ON_ROAD_M = 80;
/** A server that refuses to leave out a class of roads is asked again after a day. */
const REFUSES_MS = 24 * 3_600_000;
/** Of all drivers' onward legs, some fifty megabytes; who comes too late asks again. */
const MOST_POINTS = 200_000;
/** As the crow flies, by all places. From coast to coast it is half of that; the way to the far end of a continent costs too much. */
const FARTHEST_M = 8_000_000;

function pointsOf({ answer: { routes = [] } }: Found): number {
  const steps = routes.flatMap(({ legs }) => legs.flatMap((leg) => leg.steps));
  return steps.reduce((sum, { geometry, intersections }) => sum + geometry.coordinates.length + intersections.length, 0);
}

function metresBy(places: LatLng[]): number {
  return places.slice(1).reduce((sum, { lat, lng }, i) => sum + distanceBetween(places[i]!.lat, places[i]!.lng, lat, lng), 0);
}

const textOf = ({ lat, lng }: LatLng) => `${lng.toFixed(6)},${lat.toFixed(6)}`;

/** Each kind is the way of which it is most true. */
const KINDS: Record<RouteType, { personality: string; cost: (way: Way) => number }> = {
  fastest: { personality: 'Fastest', cost: ({ duration }) => duration },
  recommended: { personality: 'Recommended', cost: () => 0 },
  avoid_tolls: { personality: 'No tolls', cost: ({ on }) => on.toll },
  scenic: { personality: 'Quiet roads', cost: ({ on }) => on.motorway },
  eco: { personality: 'Shortest', cost: ({ distance }) => distance },
};

interface Help {
  ask: (address: string) => Promise<Answer>;
  /** Gives the ids under which the chosen way is known later. */
  remember: (lines: LngLat[][]) => string[];
}

/** Ways from an OSRM server. */
export function routeFinder(osrm: string) {
  const refusedAt = new Map<RoadClass, number>();
  /** Legs that came with the one before them, until they are asked for. */
  const onwardLegs = new Map<string, Found & { points: number }>();
  let points = 0;
  const takeLeg = (key: string): Found | undefined => {
    const leg = onwardLegs.get(key);
    if (leg) points -= leg.points;
    onwardLegs.delete(key);
    return leg;
  };
  const keepLeg = (key: string, leg: Found) => {
    takeLeg(key);
    onwardLegs.set(key, { ...leg, points: pointsOf(leg) });
    points += pointsOf(leg);
    for (const oldest of onwardLegs.keys()) {
      if (points <= MOST_POINTS) break;
      takeLeg(oldest);
    }
  };

  /** Asks again without what the server can't do, or what leaves no way. */
  async function find(request: RouteRequest, ask: Help['ask']): Promise<Found> {
    const { origin, destination, heading, onward = [] } = request;
    const places = [origin, destination, ...onward].map(textOf).join(';');
    const wishes = new Map(Object.entries({ alternatives: String(MOST_ALTERNATIVES), steps: 'true', geometries: 'geojson', overview: 'false' }));
    if (heading !== null) {
      const others = [destination, ...onward];
      wishes.set('bearings', `${Math.round(heading) % 360},${DIRECTION_DEG}${';'.repeat(others.length)}`);
      wishes.set('radiuses', [ON_ROAD_M, ...others.map(() => 'unlimited')].join(';'));
    }
    let without = unwantedIn(request);
    if (without && Date.now() - (refusedAt.get(without) ?? -Infinity) < REFUSES_MS) without = undefined;
    for (;;) {
      const query = [...wishes, ...(without ? [['exclude', without]] : [])].map((wish) => wish.join('=')).join('&');
      const answer = (await ask(`${osrm}/route/v1/driving/${places}?${query}`)).json as RouteAnswer;
      if (answer.code === 'InvalidValue' && without) refusedAt.set(without, Date.now());
      // No road leads that way just there.
      if (answer.code === 'NoSegment' && wishes.delete('bearings')) wishes.delete('radiuses');
      else if (answer.code !== 'Ok' && without) without = undefined;
      else return { answer, without };
    }
  }

  /**
   * Who goes by several places asks leg by leg, but the server is asked once for all. It has no alternatives then, so legs
   * on roads that the driver doesn't want are looked for by themselves.
   */
  async function findLeg(request: RouteRequest, ask: Help['ask']): Promise<Found> {
    const { origin, destination, onward = [], preferences } = request;
    const keyOf = (from: LatLng, to: LatLng) => [textOf(from), textOf(to), JSON.stringify(preferences)].join(' ');
    const known = takeLeg(keyOf(origin, destination));
    if (known) return known;
    const findAlone = () => find({ ...request, onward: [] }, ask);
    let found: Found;
    try {
      found = await find(request, ask);
    } catch (error) {
      if (error instanceof TooLong && onward.length) return findAlone();
      throw error;
    }
    const [route] = found.answer.routes ?? [];
    if (!onward.length || !route) return found;

    const unwanted = unwantedIn(request);
    const legs = route.legs.map((leg) => ({ ...leg, legs: [leg] }));
    const ways = legs.map((leg) => wayFrom(leg, false));
    const only = (leg: FoundRoute): Found => ({ ...found, answer: { code: 'Ok', routes: [leg] } });
    const isWanted = ({ on }: Way) => !unwanted || on[unwanted] <= NOTABLE_M;
    for (const [i, place] of onward.entries()) {
      const [lng, lat] = ways[i]!.line.at(-1)!;
      if (isWanted(ways[i + 1]!)) keepLeg(keyOf({ lat, lng }, place), only(legs[i + 1]!));
    }
    return isWanted(ways[0]!) ? only(legs[0]!) : findAlone();
  }

  return async (request: RouteRequest, { ask, remember }: Help): Promise<string | null> => {
    if (metresBy([request.origin, request.destination, ...(request.onward ?? [])]) > FARTHEST_M) return null;
    const { answer, without } = await findLeg(request, ask);
    const { code, routes = [] } = answer;
    if (code === 'NoRoute' || code === 'NoSegment') return null;
    if (code !== 'Ok') throw nobodyKnows(code);
    const ways = routes.map((route) => wayFrom(route, request.withInstructions));
    nameApart(ways);
    const ids = remember(ways.map(({ line }) => line));
    // Without highways nobody can tell which way is the fastest, unless that is how the driver wants it.
    const isQuietOnly = without === 'motorway' && !request.preferences.avoidHighways;
    const types = isQuietOnly ? request.types.filter(({ type }) => type === 'scenic') : request.types;
    return answerWith(optionsFrom(ways, ids, { ...request, types }), request);
  };
}

/** What drivers would rather not use, and what they call it; the first matters most. */
const UNWANTED: Array<{ wish: 'avoidHighways' | 'avoidTolls' | 'avoidFerries'; road: RoadClass; called: string }> = [
  { wish: 'avoidHighways', road: 'motorway', called: 'a highway' },
  { wish: 'avoidTolls', road: 'toll', called: 'a toll road' },
  { wish: 'avoidFerries', road: 'ferry', called: 'a ferry' },
];

/** Servers leave out one class of roads at a time. */
const unwantedIn = ({ preferences, types }: RouteRequest): RoadClass | undefined =>
  types[0]?.type === 'scenic' ? 'motorway' : UNWANTED.find(({ wish }) => preferences[wish])?.road;

function wayFrom({ distance, duration, legs }: FoundRoute, withInstructions: boolean): Way {
  const steps = legs.flatMap((leg) => leg.steps);
  const metresOn = (wanted: RoadClass) =>
    steps.reduce((sum, { distance, intersections }) => {
      const there = intersections.filter(({ classes }) => classes?.includes(wanted)).length;
      return sum + (distance * there) / Math.max(1, intersections.length);
    }, 0);
  return {
    distance,
    duration,
    // Each step begins where the one before it ends; the arrival is a mere point.
    line: steps.slice(0, -1).flatMap(({ geometry }, i) => geometry.coordinates.slice(i ? 1 : 0) as LngLat[]),
    on: { motorway: metresOn('motorway'), toll: metresOn('toll'), ferry: metresOn('ferry') },
    steps: withInstructions
      ? steps.map((step, i) => ({ ...step, maneuver: { ...step.maneuver, instruction: followerInstruction(step, steps[i + 1]) } }))
      : steps,
  };
}

/** Less of a road is nothing to tell a driver of. */
const NOTABLE_M = 200;

function optionsFrom(ways: Way[], ids: string[], { types, preferences }: RouteRequest): RouteOption[] {
  const fit = (a: Way, b: Way) => unwantedMetres(a, preferences) - unwantedMetres(b, preferences);
  const ofKind = (type: RouteType) => [...ways].sort((a, b) => fit(a, b) || KINDS[type].cost(a) - KINDS[type].cost(b));
  const options: RouteOption[] = [];
  for (const { type, isAlternate = false } of types) {
    const way = ofKind(type)[isAlternate ? 1 : 0];
    if (way) options.push(optionOf(way, ids[ways.indexOf(way)]!, { type, isAlternate }, preferences));
  }
  for (const option of options) {
    if (option.isAlternate) option.alternateOf = options.find((other) => other.routeType === option.routeType)!.routeId;
  }
  return options;
}

/** Rounded, so that ways that are about as bad are told apart by what they are good at. */
const unwantedMetres = ({ on }: Way, preferences: Preferences) =>
  Math.round(UNWANTED.reduce((metres, { wish, road }) => metres + (preferences[wish] ? on[road] : 0), 0) / NOTABLE_M);

function optionOf(way: Way, wayId: string, { type, isAlternate = false }: RouteChoice, preferences: Preferences): RouteOption {
  const uses = (road: RoadClass) => way.on[road] > NOTABLE_M;
  const unwanted = UNWANTED.filter(({ wish, road }) => preferences[wish] && uses(road)).map(({ called }) => called);
  return {
    // One way may be of several kinds.
    routeId: `${wayId} ${type}${isAlternate ? ' 2' : ''}`,
    routeType: type,
    isAlternate,
    alternateOf: null,
    name: `${wayName(way.via, isAlternate)}${unwanted.length ? `, uses ${unwanted.join(' and ')}` : ''}`,
    personality: KINDS[type].personality,
    tags: [...(uses('motorway') ? ['highway'] : []), ...(uses('toll') ? ['toll'] : []), ...(uses('ferry') ? ['ferry'] : [])],
    durationSeconds: Math.round(way.duration),
    distanceMeters: Math.round(way.distance),
    geometry: { type: 'LineString', coordinates: way.line },
    provider: 'osrm',
    steps: way.steps,
  };
}

/** The quickest has the first choice, whatever the driver looks for: so a way keeps its name. */
function nameApart(ways: Way[]): void {
  const taken = new Set<string>();
  for (const way of [...ways].sort((a, b) => a.duration - b.duration)) {
    way.via = mostDriven(way.steps.map(({ name, ref, distance }) => [ref || name, distance]), taken);
    if (way.via) taken.add(way.via);
  }
}
