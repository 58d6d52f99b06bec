import { deviceStore, tabStore } from '../browser/storage.ts';
import { FULL_ROUTE_KEY, ROUTE_KEY, type RouteRecord } from '../lib/route-record.ts';

/** The largest record that can be made again at any time. */
const CATEGORY_CACHE = 'kt_search_category_cache_v96';

/**
 * Hands a chosen route over to the map page. An earlier route is removed first, so that a refused write can never
 * send the driver onto it. Answers false when the map page would find nothing to guide.
 */
export function storeRoute(record: RouteRecord): boolean {
  deviceStore.remove(ROUTE_KEY);
  tabStore.remove(FULL_ROUTE_KEY);
  if (deviceStore.writeJson(ROUTE_KEY, record)) return true;

  deviceStore.remove(CATEGORY_CACHE);
  if (deviceStore.writeJson(ROUTE_KEY, record)) return true;

  const reduced = { ...record, selectedRoute: { ...record.selectedRoute, geometry: null, steps: [] } };
  if (tabStore.writeJson(FULL_ROUTE_KEY, record) && deviceStore.writeJson(ROUTE_KEY, reduced)) return true;
  tabStore.remove(FULL_ROUTE_KEY);
  return false;
}
