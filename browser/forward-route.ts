import type { LatLng } from '../lib/geo.ts';
import { type AdaptedRoute, type RouteAdapter, TURNS_AT_ONCE_MPS } from '../lib/route/directions.ts';
import type { ForwardOrigin } from '../lib/route/reroute-controller.ts';
import { asDirections, hasLine, type RouteOption, type RouteReply } from '../lib/route/route-option.ts';
import { routeThrough } from '../lib/route/route-through.ts';
import { fetchInTime } from './fetch-in-time.ts';

/** What was asked in a dead spot is often never answered, and keeps the next attempt waiting. */
const NO_ANSWER_MS = 10_000;

/** What the driver chose for this drive. */
export interface RouteWishes {
  preferences?: Record<string, boolean>;
  /** The kind of route, as its service names it. */
  kind?: string;
  /** An alternative to the first route of its kind. */
  isAlternate?: boolean;
  /** Nothing but that is an answer. */
  mustBeOfKind?: boolean;
  /** Places to pass on the way. */
  via?: LatLng[];
}

type RouteContext = { heading: number | null } & Record<string, unknown>;

/** A route of the chosen kind from just ahead of the driver, through the page's route adapter where it has one. */
export async function fetchForwardRoute(
  origin: ForwardOrigin,
  destination: LatLng,
  { preferences, kind, isAlternate, mustBeOfKind = false, via }: RouteWishes = {},
  adapter?: RouteAdapter,
): Promise<AdaptedRoute> {
  const { lat, lng, heading } = origin;
  const context = {
    heading,
    bearing: heading,
    forwardOrigin: true,
    rawOrigin: { lat: origin.rawLat, lng: origin.rawLng },
    projectedOrigin: { lat, lng },
    ...(origin.speedMps > TURNS_AT_ONCE_MPS && { suppressImmediateTurn: true }),
    reason: `v105c_forward_live_reroute_${origin.reason.toLowerCase()}`,
    ...(preferences && { preferences }),
    ...(kind && { mode: kind, routeType: kind }),
  };
  const chosen = { kind, isAlternate, mustBeOfKind };
  const route = adapter
    ? choose(
        (await inTime(adapter(lat, lng, destination.lat, destination.lng, { ...preferences, ...context, via, timeoutMs: NO_ANSWER_MS }))).routes,
        ({ _korvel }) => _korvel,
        chosen,
      )
    : await askRouteService({ lat, lng }, destination, context, chosen, via);
  if (!route) throw new Error('No reroute returned');
  return route;
}

/** Whoever looks for a first route has more patience than a driver without one. */
const inTime = <T>(answer: Promise<T>): Promise<T> =>
  Promise.race([
    answer,
    new Promise<never>((_, reject) =>
      setTimeout(() => reject(new DOMException('no answer in time', 'TimeoutError')), NO_ANSWER_MS),
    ),
  ]);

type Kind = Pick<RouteOption, 'routeType' | 'isAlternate'>;

export function choose<T>(
  routes: T[],
  kindOf: (route: T) => Kind | undefined,
  { kind, isAlternate = false, mustBeOfKind }: RouteWishes,
): T | undefined {
  const ofKind = routes.filter((route) => kindOf(route)?.routeType === kind);
  const same = ofKind.filter((route) => Boolean(kindOf(route)?.isAlternate) === isAlternate);
  // A service without kinds doesn't tell which one the driver chose.
  if (mustBeOfKind) return kind && same.length === 1 ? same[0] : undefined;
  return same[0] ?? ofKind[0] ?? routes[0];
}

async function askRouteService(
  from: LatLng,
  { lat, lng }: LatLng,
  context: RouteContext,
  chosen: RouteWishes,
  via: LatLng[] = [],
): Promise<AdaptedRoute | undefined> {
  const { heading } = context;
  const ask = async (origin: LatLng, destination: LatLng, course = heading, onward?: LatLng[]) => {
    const options = await askForOptions({
      origin: { ...origin, heading: course },
      destination,
      context: { ...context, heading: course, bearing: course, onward },
    });
    return options.filter(hasLine);
  };
  if (via.length) {
    return routeThrough(from, [...via, { lat, lng }], { heading }, async (origin, to, wishes) =>
      (await ask(origin, to, wishes.heading, wishes.onward)).map(asDirections),
    );
  }
  const option = choose(await ask(from, { lat, lng }), (one) => one, { ...chosen, mustBeOfKind: false });
  return option && asDirections(option);
}

async function askForOptions(body: object): Promise<RouteOption[]> {
  const response = await fetchInTime('/api/korvel-tambo/route', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    timeoutMs: NO_ANSWER_MS,
    turn: 'urgent',
  });
  const reply = response.ok ? ((await response.json().catch(() => null)) as RouteReply | null) : null;
  if (!reply) throw new Error(`route_fetch_failed_${response.status}`);
  const options = (reply.ok === true && reply.result?.options) || [];
  if (!options.length) throw new Error('No reroute returned');
  return options;
}
