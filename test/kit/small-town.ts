/*
 * Runs a local HTTP server that answers like five public map services, for one small invented
 * town. The first part of a request's path picks the service. Routes, search results and map data
 * all come from `NODES` and `WAYS`, so they agree with each other, while address lookup and map
 * style are fixed. The caller gets the services' addresses and a log of what was asked, and can
 * set delays and faults while the server runs.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { PublicServices } from '../../backend/public-map/services.ts';
import { bearingBetween, distanceBetween, type LatLng, type LngLat, pointAt } from '../../lib/geo.ts';

/** A few streets, on a map of their own. Metres east and north of a corner of nowhere. */
const CORNER = { lat: 47.11, lng: 3.07 };
/**
 * Goes north first and then east from there: `at(900, 700)` is 700 m up from the corner, then 900
 * m to the right.
 */
const at = (east: number, north: number): LatLng => {
  const { lat, lng } = pointAt(CORNER.lat, CORNER.lng, 0, north);
  return pointAt(lat, lng, 90, east);
};

/**
 * Only places that a way lists can be on a route. `pump` is in none, so it turns up in map queries
 * alone.
 */
const NODES = {
  home: { ...at(0, 0) },
  millEnd: { ...at(0, 700) },
  railway: { ...at(900, 700), tags: { railway: 'level_crossing' } },
  lights: { ...at(1500, 700), tags: { highway: 'traffic_signals' } },
  townHall: { ...at(1500, 1100) },
  upperEnd: { ...at(1500, 1500) },
  bridge: { ...at(2000, 1750) },
  farm: { ...at(2500, 1500) },
  pump: { ...at(1480, 900), tags: { amenity: 'fuel', name: 'Tolle Tanke', 'addr:street': 'Upper Street', 'addr:housenumber': '9', opening_hours: '24/7' } },
};
type NodeName = keyof typeof NODES;
const names = Object.keys(NODES) as NodeName[];

interface Way {
  nodes: NodeName[];
  tags: Record<string, string>;
  /**
   * Routes are timed by this and not by `maxspeed`, which is mere text for the map data.
   */
  kmh: number;
}

/**
 * The last two ways both join `upperEnd` and `farm`: about 1000 m at 40 km/h take 90 s, about 1118
 * m of motorway at 120 only 34 s. That gives a second, slower route when motorways are avoided.
 */
const WAYS: Way[] = [
  { nodes: ['home', 'millEnd'], tags: { highway: 'residential', name: 'Mill Lane', maxspeed: '30' }, kmh: 30 },
  { nodes: ['millEnd', 'railway', 'lights'], tags: { highway: 'secondary', name: 'Station Road', ref: 'R 7', maxspeed: '50' }, kmh: 50 },
  { nodes: ['lights', 'townHall', 'upperEnd'], tags: { highway: 'tertiary', name: 'Upper Street', maxspeed: '20 mph' }, kmh: 32 },
  { nodes: ['upperEnd', 'farm'], tags: { highway: 'unclassified', name: 'Lange Gasse' }, kmh: 40 },
  { nodes: ['upperEnd', 'bridge', 'farm'], tags: { highway: 'motorway', ref: 'M 1', oneway: 'no', maxspeed: 'none' }, kmh: 120 },
];

export const smallTown = { home: NODES.home as LatLng, townHall: NODES.townHall as LatLng, farm: NODES.farm as LatLng, lights: NODES.lights as LatLng };

/**
 * Knows one form of selection: a kind, a key with one value or a list of them, perhaps `["name"]`,
 * and an area. Anything written differently is passed over without an error and so finds nothing.
 */
const SELECTION = /(node|way|nwr)\["(\w+)"(?:~"\^\(([^"]+?)\)(\(_link\)\?)?\$"|="(\w+)")\](\["name"\])?\((around:)?([-\d.,]+)\);/g;

function overpass(query: string): object {
  const elements = [
    ...names.map((name, id) => ({ type: 'node', id: id + 1, lat: NODES[name].lat, lon: NODES[name].lng, tags: 'tags' in NODES[name] ? NODES[name].tags : {} })),
    ...WAYS.map(({ nodes, tags }, i) => ({ type: 'way', id: 100 + i, tags, geometry: nodes.map((name) => ({ lat: NODES[name].lat, lon: NODES[name].lng })) })),
  ];
  const wanted = [...query.matchAll(SELECTION)].flatMap(([, type, key, values, , value, named, isRound, area]) => {
    // With `around:` these are radius in metres, latitude and longitude, and `d` stays undefined.
    // Otherwise they are the south, west, north and east edges of a box.
    const [a, b, c, d] = area!.split(',').map(Number) as [number, number, number, number];
    const isIn = ({ lat, lon }: { lat: number; lon: number }) => (isRound ? distanceBetween(lat, lon, b, c) <= a : lat >= a && lat <= c && lon >= b && lon <= d);
    return elements.filter((element) => {
      const tags = element.tags as Record<string, string | undefined>;
      const tag = tags[key!];
      const isKind = tag && (value ? tag === value : values!.split('|').includes(tag)) && (!named || tags['name']);
      // A way lies in the area as soon as one of its nodes does.
      return isKind && (type === 'nwr' || type === element.type) && ('geometry' in element ? element.geometry.some(isIn) : isIn(element));
    });
  });
  // An element that several selections find is listed once. This works because they all pick from
  // the same objects.
  return { elements: [...new Set(wanted)] };
}

interface Edge {
  from: NodeName;
  to: NodeName;
  way: Way;
  metres: number;
}

const metresBetween = (a: LatLng, b: LatLng) => distanceBetween(a.lat, a.lng, b.lat, b.lng);
/**
 * Each stretch between neighbouring nodes gives two edges, one for each direction. Both keep the
 * same `way` object, by which `describe` recognises a street that goes on.
 */
const EDGES = WAYS.flatMap((way) =>
  way.nodes.slice(1).flatMap((to, i): Edge[] => {
    const [from, metres] = [way.nodes[i]!, metresBetween(NODES[way.nodes[i]!], NODES[to])];
    return [{ from, to, way, metres }, { from: to, to: from, way, metres }];
  }),
);

/** The quickest of all ways that pass no place twice: there are few. */
function quickest(from: NodeName, to: NodeName, edges: Edge[], passed: NodeName[] = []): Edge[] | null {
  if (from === to) return [];
  // Metres divided by km/h are seconds short of a factor of 3.6. It is the same for every path, so
  // the order is right.
  const seconds = (path: Edge[]) => path.reduce((sum, { metres, way }) => sum + metres / way.kmh, 0);
  const paths = edges.flatMap((edge) => {
    if (edge.from !== from || passed.includes(edge.to)) return [];
    const rest = quickest(edge.to, to, edges, [...passed, from]);
    // An empty `rest` means that this edge reaches the goal, and counts as a path since an empty
    // array is truthy. Null marks a dead end.
    return rest ? [[edge, ...rest]] : [];
  });
  return paths.sort((a, b) => seconds(a) - seconds(b))[0] ?? null;
}

const pointOf = (name: NodeName): LngLat => [NODES[name].lng, NODES[name].lat];
const bearingOf = ({ from, to }: Edge) => Math.round(bearingBetween(NODES[from].lat, NODES[from].lng, NODES[to].lat, NODES[to].lng));

function describeAll(paths: Edge[][]): object {
  const legs = paths.map(describe);
  const sum = (key: 'distance' | 'duration') => legs.reduce((total, leg) => total + leg[key], 0);
  return { distance: sum('distance'), duration: sum('duration'), legs };
}

function describe(path: Edge[]): { distance: number; duration: number; steps: object[] } {
  const parts: Edge[][] = [];
  for (const edge of path) {
    // Following edges of one way become a single step, so Station Road isn't announced anew at the
    // railway.
    if (parts.at(-1)?.[0]!.way === edge.way) parts.at(-1)!.push(edge);
    else parts.push([edge]);
  }
  // Durations are in seconds: 700 m of Mill Lane at 30 km/h take 700 / 30 * 3.6 = 84.
  const step = (type: string, modifier: string | undefined, edges: Edge[], before?: Edge) => {
    const [{ way, from }] = edges as [Edge];
    const { name = '', ref } = way.tags;
    const distance = edges.reduce((sum, { metres }) => sum + metres, 0);
    const after = bearingOf(edges[0]!);
    const classes = way.tags['highway'] === 'motorway' ? ['motorway'] : undefined;
    return {
      maneuver: { type, modifier, location: pointOf(from), bearing_before: before ? bearingOf(before) : 0, bearing_after: after },
      ...{ name, ref, mode: 'driving', driving_side: 'right', distance, duration: (distance / way.kmh) * 3.6 },
      geometry: { type: 'LineString', coordinates: [pointOf(from), ...edges.map(({ to }) => pointOf(to))] },
      intersections: [{ location: pointOf(from), bearings: [after], entry: [true], out: 0, classes }],
    };
  };
  const steps = parts.map((edges, i) => {
    const before = parts[i - 1]?.at(-1);
    // Brings the change of bearing into the range from -180 to below 180, with right positive.
    // From 0 to 90 it is 630 % 360 - 180 = 90, from 90 to 0 it is 450 % 360 - 180 = -90.
    const turn = before ? (bearingOf(edges[0]!) - bearingOf(before) + 540) % 360 - 180 : 0;
    return before ? step('turn', `${Math.abs(turn) < 50 ? 'slight ' : ''}${turn > 0 ? 'right' : 'left'}`, edges, before) : step('depart', undefined, edges);
  });
  const last = path.at(-1)!;
  const end = pointOf(last.to);
  // Built from the last edge for its street and bearings, then shrunk to a point at the end, so
  // that it adds no distance or time.
  const arrival = { ...step('arrive', undefined, [last], last), distance: 0, duration: 0, geometry: { type: 'LineString', coordinates: [end, end] } };
  arrival.maneuver.location = end;
  const sum = (key: 'distance' | 'duration') => steps.reduce((total, one) => total + one[key], 0);
  return { distance: sum('distance'), duration: sum('duration'), steps: [...steps, arrival] };
}

function osrm(url: URL, takesExclude: boolean): object {
  const places = url.pathname.split('/').at(-1)!.split(';').map((place) => {
    const [lng, lat] = place.split(',').map(Number) as [number, number];
    // Each place moves to the nearest node. `pump` is left out because no edge leads there.
    const near = [...names].filter((name) => name !== 'pump').sort((a, b) => metresBetween(NODES[a], { lat, lng }) - metresBetween(NODES[b], { lat, lng }));
    return near[0]!;
  });
  const isWithout = url.searchParams.has('exclude');
  // Plays a service that can't avoid motorways: the refusal is in the body, and the HTTP status is
  // still 200.
  if (isWithout && !takesExclude) return { code: 'InvalidValue' };
  const quietly = EDGES.filter(({ way }) => way.tags['highway'] !== 'motorway');
  const by = (edges: Edge[]) => places.slice(1).map((to, i) => quickest(places[i]!, to, edges)!);
  // By several places there is one way.
  const ways = isWithout ? [by(quietly)] : places.length > 2 ? [by(EDGES)] : [by(EDGES), by(quietly)];
  // Drops a second route that equals the first. From `home` to `townHall` no motorway is involved
  // and one route remains; to `farm` there are two.
  const routes = [...new Map(ways.map((legs) => [JSON.stringify(legs), legs])).values()];
  return { code: 'Ok', routes: routes.map(describeAll) };
}

/**
 * `query` has to be in lower case already, since only the names are lowered here.
 */
function photon(query: string): object {
  const features = [
    ...WAYS.map(({ nodes, tags }, i) => ({ name: tags['name'] ?? '', osm_key: 'highway', osm_value: tags['highway'], osm_id: 100 + i, at: pointOf(nodes[0]!) })),
    { name: 'Town Hall', osm_key: 'amenity', osm_value: 'townhall', osm_id: 200, street: 'Upper Street', housenumber: '11', at: pointOf('townHall') },
  ].filter(({ name }) => name.toLowerCase().includes(query));
  return { features: features.map(({ at: coordinates, ...properties }) => ({ geometry: { coordinates }, properties: { osm_type: 'W', city: 'Smalltown', ...properties } })) };
}

const STYLE = { version: 8, sources: { land: { type: 'vector', tiles: ['tiles/{z}/{x}/{y}.pbf'] } }, layers: [{ id: 'land', type: 'background', paint: { 'background-color': '#f4f2ec' } }] };

/** A flood is more than anybody has room for. */
type Fault = number | 'silence' | 'flood';

/** Answers as the services do that know real streets, and notes what they are asked. */
export async function startSmallTown({ takesExclude = true } = {}) {
  const state = { delayMs: 0 };
  const asked: string[] = [];
  const faults: Partial<Record<string, Fault>> = {};
  const server = createServer(async (request, response) => {
    let body = '';
    for await (const part of request) body += part;
    const url = new URL(request.url!, 'http://town');
    const service = url.pathname.split('/')[1]!;
    // Plus signs turn into spaces before decoding, so that a real plus, sent as %2B, survives.
    if (!url.pathname.includes('/tiles/')) asked.push(`${service} ${decodeURIComponent(`${url.pathname}${url.search} ${body}`.replaceAll('+', ' '))}`);
    const isByPlaces = url.pathname.split(';').length > 2;
    // The narrowest fault wins: several places, then the service, then 'all'. A 0 set for a
    // service exempts it from 'all'.
    const fault = (isByPlaces ? faults['by places'] : undefined) ?? faults[service] ?? faults['all'];
    if (state.delayMs) await new Promise((resolve) => setTimeout(resolve, state.delayMs));
    // The connection stays open without an answer until the client gives up or `close` cuts it.
    if (fault === 'silence') return;
    if (fault === 'flood') return void response.end(Buffer.alloc(51_000_000, ' '));
    if (fault) return void response.writeHead(fault).end();
    // An empty tile will do, as the only layer in `STYLE` is a plain background.
    if (url.pathname.includes('/tiles/')) return void response.writeHead(204, { 'Access-Control-Allow-Origin': '*' }).end();
    const answers: Record<string, () => object> = {
      osrm: () => osrm(url, takesExclude),
      photon: () => photon(url.searchParams.get('q')!),
      nominatim: () => ({ lat: '0', lon: '0', category: 'building', name: '', address: { house_number: '3', road: 'Mill Lane', village: 'Smalltown' } }),
      overpass: () => overpass(new URLSearchParams(body).get('data')!),
      map: () => STYLE,
    };
    response.setHeader('Content-Type', 'application/json');
    response.end(JSON.stringify(answers[service]!()));
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const services: PublicServices = { osrm: `${base}/osrm`, photon: `${base}/photon`, nominatim: `${base}/nominatim`, overpass: `${base}/overpass`, map: `${base}/map/style.json` };
  // Hands out `state` itself and no copy, so a test that sets `delayMs` on the result changes what
  // the running server reads.
  return Object.assign(state, {
    services,
    asked,
    faults,
    async close() {
      // `server.close` waits for requests still open, and those met with 'silence' would never
      // finish.
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  });
}

export type SmallTown = Awaited<ReturnType<typeof startSmallTown>>;
