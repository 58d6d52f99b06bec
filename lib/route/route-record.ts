import { isPosition, type LatLng, type LngLat } from '../geo.ts';
import type { NavDestination } from './followed-route.ts';
import type { RouteStep } from './route-step.ts';

/**
 * The chosen route as it crosses from the shell pages to the map page, under `kt_route_state`. Its writers fill it
 * differently, so whoever reads it goes through `readRoute`.
 */
export interface RouteRecord {
  destination?: StoredPlace | null;
  origin?: Partial<LatLng> & { label?: string };
  selectedRoute?: SelectedRoute | null;
  /** The selected route's place among those that the driver chose from. */
  selectedRouteIndex?: number;
  preferences?: Record<string, boolean>;
  /** What the driver's settings said then. What they change on the way holds for the rest of the drive. */
  settings?: Record<string, boolean>;
  active?: boolean;
  /** Time in ms, or ISO text from Open Drive. */
  startedAt?: number | string | null;
  /** `startedAt` as the one-page app has always called it. */
  routeStartedAt?: number;
  isOpenDrive?: boolean;
  /** The turning places of a loop, and how many metres of the route lie before each. */
  via?: Array<LatLng & { along: number }>;
}

/** In ms; not a number when the record doesn't tell. */
export const begunAt = ({ startedAt }: RouteRecord): number => new Date(startedAt ?? Number.NaN).getTime();

const SETTING_OUT_MS = 30_000;
/** So soon after Start a page that opens begins the drive, and the position known may still be that of an earlier one. */
export const isSettingOut = (record: RouteRecord, now: number): boolean => !(now - begunAt(record) > SETTING_OUT_MS);

/** Where a drive can lead. */
export interface Destination extends LatLng {
  name: string;
  address: string;
}

export interface StoredPlace {
  name?: string;
  displayName?: string;
  address?: string;
  lat?: number | string;
  lng?: number | string;
  latitude?: number | string;
  longitude?: number | string;
  type?: string;
}

export interface SelectedRoute {
  name?: string;
  type?: string;
  isAlternate?: boolean;
  /** Whole minutes; `durationSeconds` is exact. */
  duration?: number;
  durationSeconds?: number;
  /** Miles from the route picker, a text from Open Drive; `distanceMeters` is exact. */
  distance?: number | string;
  distanceMeters?: number;
  geometry?: { type?: string; coordinates?: LngLat[] } | null;
  provider?: string;
  routeId?: string | null;
  steps?: RouteStep[];
  legs?: Array<{ steps?: RouteStep[] }>;
  raw?: { steps?: RouteStep[] } | null;
  destination?: StoredPlace | null;
}

const nameOf = (place: StoredPlace) => place.name || place.displayName || '';

/** Where a route leads; at 0, 0 when its writer knew only a name. */
export const destinationOf = (place: StoredPlace | null): NavDestination | null =>
  place && {
    lat: Number(place.lat ?? place.latitude ?? 0),
    lng: Number(place.lng ?? place.longitude ?? 0),
    name: nameOf(place),
    address: place.address,
  };

export const ROUTE_KEY = 'kt_route_state';
/** The whole record for this tab, when the device's storage has no room for it. */
export const FULL_ROUTE_KEY = 'kt_route_state_full';

export interface StoredRoute {
  points: LngLat[];
  steps: RouteStep[];
  destination: StoredPlace | null;
  /** Travel time of the whole route; 0 when nobody knows. */
  seconds: number;
}

/** What a driver can be guided along, or null for a record without a route line. */
export function readRoute(record: RouteRecord | null): StoredRoute | null {
  const route = record?.selectedRoute;
  const points = route?.geometry?.coordinates;
  if (!route || !Array.isArray(points) || !points.some(isPosition)) return null;
  const steps = route.steps ?? route.legs?.[0]?.steps ?? route.raw?.steps ?? [];
  return { points, steps, destination: record.destination ?? route.destination ?? null, seconds: Number(route.durationSeconds) || 0 };
}
