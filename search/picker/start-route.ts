import { pageAddress } from '../../browser/page/addresses.ts';
import { isConnected } from '../../browser/page/leave-page.ts';
import { mapPage } from '../../browser/map-page.ts';
import { rememberRoute, storeRoute } from '../../browser/records/route-store.ts';
import { askJson } from '../../browser/requests.ts';
import { isEntryReserved, turnInto, whenTakenBack } from '../../browser/page/turn-into.ts';
import { type RouteCard, slimRoute } from '../../lib/route/route-option.ts';
import type { RouteRecord } from '../../lib/route/route-record.ts';
import { whyNotKept } from '../../ui/not-kept.ts';
import { showToast } from '../../ui/toast.ts';
import { ktDebugLog } from './picker-log.ts';

const START_LIMIT_MS = 4000;
const NOTICE_MS = 5000;
/** How the backend should begin a route for someone who sits in a parked car. */
export const CALM_START = { preferForward: true, calmStart: true, suppressImmediateTurn: true };

/**
 * Hands the route over and opens the map page; false when the driver has to stay, or went Back meanwhile. The record is
 * stored before the backend hears of the route, and the backend hears of it before the map page loads.
 */
export async function startRoute(
  card: RouteCard,
  trip: Pick<RouteRecord, 'destination' | 'origin' | 'preferences'>,
  routeId: string | null | undefined,
  heading: number | null,
): Promise<boolean> {
  // The map page would not open, and the route is lost with this one.
  if (!(await isConnected())) {
    showToast('No connection. Tap Start Route again once there is one.', { ms: NOTICE_MS, isWarning: true });
    return false;
  }
  if (!isEntryReserved()) return false;
  const undo = rememberRoute();
  const isStored = storeRoute({ ...trip, selectedRoute: slimRoute(card), active: true, startedAt: Date.now() });
  ktDebugLog(`kt_route_state written: ${isStored}`);
  if (!isStored) {
    alert(whyNotKept('Could not save the route. Please try again.'));
    return false;
  }
  whenTakenBack(undo);
  if (routeId) await announceStart(routeId, heading);
  else ktDebugLog('WARNING: no routeId found on selectedRoute.raw -- skipping route/start');
  const target = pageAddress(mapPage(), { nav: 1 });
  ktDebugLog(`redirect target: ${target}`);
  ktDebugLog('calling location.href NOW');
  return turnInto(target);
}

async function announceStart(routeId: string, heading: number | null): Promise<void> {
  try {
    const reply = await askJson<unknown>('/api/korvel-tambo/route/start', {
      body: { routeId, heading, bearing: heading, context: CALM_START },
      timeoutMs: START_LIMIT_MS,
    });
    ktDebugLog(`route/start response: ${JSON.stringify(reply).slice(0, 200)}`);
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    ktDebugLog(`ERROR calling route/start (guidance features may be unavailable): ${message}`);
  }
}
