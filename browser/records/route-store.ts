import { routePreferences } from '../../lib/driver-settings.ts';
import { begunAt, FULL_ROUTE_KEY, readRoute, ROUTE_KEY, type RouteRecord } from '../../lib/route/route-record.ts';
import { deviceStore, tabStore, writeMakingRoom } from '../storage.ts';
import { navGet } from './driver-settings.ts';

/**
 * When the drive began that this page guides. The record is one for all tabs, and another may have begun a drive since: a page
 * changes and ends only its own.
 */
let guidedSince: number | undefined;

/**
 * Keeps the route that the map page guides along. An earlier route is removed first, so that a refused write can never
 * send the driver onto it. Answers false when the map page would find nothing to guide.
 */
export function storeRoute(route: RouteRecord): boolean {
  removeRoute();
  guidedSince = begunAt(route);
  const record = { ...route, settings: route.settings ?? routePreferences(navGet()) };
  if (writeMakingRoom(ROUTE_KEY, record)) return true;

  const reduced = { ...record, selectedRoute: { ...record.selectedRoute, geometry: null, steps: [] } };
  if (tabStore.writeJson(FULL_ROUTE_KEY, record) && deviceStore.writeJson(ROUTE_KEY, reduced)) return true;
  tabStore.remove(FULL_ROUTE_KEY);
  return false;
}

export const isRouteStored = () => Boolean(deviceStore.readText(ROUTE_KEY));

/** The stored record, whole even where the device had room for a reduced one only. Throws when it can't be read. */
export function storedRoute(): RouteRecord | null {
  const record = JSON.parse(deviceStore.readText(ROUTE_KEY) || 'null') as RouteRecord | null;
  if (!record?.selectedRoute || readRoute(record)) return record;
  const full = tabStore.readJson<RouteRecord>(FULL_ROUTE_KEY);
  return full?.startedAt && full.startedAt === record.startedAt ? full : record;
}

/** The stored record, for the page that guides along it from now on. */
export function routeToGuide(): RouteRecord | null {
  const record = storedRoute();
  if (record) guidedSince = begunAt(record);
  return record;
}

/** The record of the drive that this page guides; none once the driver has ended it, or begun another one, in another tab. */
export const guidedRoute = (): RouteRecord | null => (isOfOtherTab() ? null : readableRoute());

/** A record that can't be read is nobody's. */
function isOfOtherTab(): boolean {
  const record = readableRoute();
  return record !== null && !Object.is(begunAt(record), guidedSince);
}

function readableRoute(): RouteRecord | null {
  try {
    return storedRoute();
  } catch {
    return null;
  }
}

/** Nobody can be guided by a record that can't be read, or of which the device had room for no more than where it leads. */
export function isDriveUnderWay(): boolean {
  const record = readableRoute();
  return record?.active === true && readRoute(record) !== null;
}

/** What the driver wants of another way to the same place: what they chose for this drive, unless they have changed it since. */
export function preferencesOnTheWay(record: RouteRecord | null): Record<string, boolean> {
  const now: Record<string, boolean> = routePreferences(navGet());
  const before = record?.settings ?? now;
  const changed = Object.entries(now).filter(([name, value]) => value !== before[name]);
  return { ...(record?.preferences ?? now), ...Object.fromEntries(changed) };
}

/** Ends the drive that this page guides. */
export function forgetRoute(): void {
  if (!isOfOtherTab()) removeRoute();
}

function removeRoute(): void {
  deviceStore.remove(ROUTE_KEY);
  tabStore.remove(FULL_ROUTE_KEY);
}

/** Answers what brings the present route back, or none, for a driver who changes their mind about the next one. */
export function rememberRoute(): () => void {
  const route = isDriveUnderWay() ? storedRoute() : null;
  return () => {
    if (isOfOtherTab()) return;
    if (route) storeRoute(route);
    else removeRoute();
  };
}
