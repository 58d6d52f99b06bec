import type { LatLng, LngLat } from '../geo.ts';

export type DeviationClass = 'ON_ROUTE' | 'MINOR_DEVIATION' | 'OFF_ROUTE' | 'MAJOR_DEVIATION';

export interface Deviation {
  status: DeviationClass;
  /** Start of the current stretch off the route, ms. */
  offRouteSince: number | null;
  /** First fix of that stretch that was far off, ms. */
  majorSince: number | null;
}

export interface RerouteState extends Deviation {
  /** Metres from the last examined fix to the route line. */
  distanceToRouteM: number | null;
  lastCheckedAt: number;
  lastChangedAt: number;
  /** The driver has left the route, and the last attempt to get a new one failed. */
  isWithoutRoute: boolean;
  /** Nobody answered the last attempt to get a new route. */
  hasNoConnection: boolean;
}

/** A fix as any feed gives it: the GPS owner's has mph only, the live feed's also metres per second. */
export interface RerouteFix extends LatLng {
  heading?: number | null;
  bearing?: number | null;
  course?: number | null;
  /** Miles per hour. */
  speed?: number | null;
  speedMps?: number | null;
  accuracy?: number | null;
}

/** Where a new route starts: a little ahead of the driver, who drives on while it is fetched. */
export interface ForwardOrigin extends LatLng {
  rawLat: number;
  rawLng: number;
  heading: number | null;
  speedMps: number;
  /** Moved ahead of the fix. */
  projected: boolean;
  metersAhead: number;
  reason: string;
}

/** A route line as its owner keeps it: GeoJSON, or the bare positions. */
export type RouteGeometry = ReadonlyArray<LngLat> | { coordinates?: ReadonlyArray<LngLat> } | null | undefined;

/** A new route is followed, or it would be the one that is; undefined when none was found. */
export type RerouteOutcome = 'updated' | 'same' | undefined;

export interface RerouteController {
  /** Looks at a fix; starts a reroute when the driver has left the route. */
  onGps(fix: RerouteFix): void;
  /** Fetches a new route to the same destination and swaps it in. Never rejects. */
  silentRerouteFromGps(fix: RerouteFix, trigger: string, metres: number): Promise<RerouteOutcome>;
  getState(): RerouteState;
  distanceToRouteMeters(lat: number, lng: number, geometry: RouteGeometry): number;
  forwardOriginV105C(fix: RerouteFix, reason: string): ForwardOrigin | null;
}
