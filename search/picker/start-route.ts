/*
 * Turns the chosen card into a running drive. It builds the map page's address and hands
 * beginDrive two callbacks: one makes the route record, the other tells the backend which route
 * begins.
 */
import { pageAddress } from '../../browser/page/addresses.ts';
import { mapPage } from '../../browser/map-page.ts';
import { askJson } from '../../browser/requests.ts';
import { type RouteCard, slimRoute } from '../../lib/route/route-option.ts';
import type { RouteRecord } from '../../lib/route/route-record.ts';
import { beginDrive } from '../begin-drive.ts';
import { ktDebugLog } from './picker-log.ts';

const START_LIMIT_MS = 4000;
/** How the backend should begin a route for someone who sits in a parked car. */
export const CALM_START = { preferForward: true, calmStart: true, suppressImmediateTurn: true };

/** The record is stored before the backend hears of the route. */
export function startRoute(
  back: AbortSignal,
  card: RouteCard,
  trip: Pick<RouteRecord, 'destination' | 'origin' | 'preferences'>,
  routeId: string | null | undefined,
  heading: number | null,
): Promise<void> {
  const address = pageAddress(mapPage(), { nav: 1 });
  return beginDrive(back, {
    address,
    button: 'Start Route',
    // Built when beginDrive asks for it, so startedAt is the time of that call and not of the tap.
    route: () => ({ ...trip, selectedRoute: slimRoute(card), active: true, startedAt: Date.now() }),
    async prepare() {
      ktDebugLog('kt_route_state written: true');
      // Without an id there is nothing to announce, and prepare finishes without a request.
      if (routeId) await announceStart(routeId, heading);
      else ktDebugLog('WARNING: no routeId found on selectedRoute.raw -- skipping route/start');
      ktDebugLog(`redirect target: ${address}`);
      ktDebugLog('calling location.href NOW');
    },
  });
}

/**
 * A failed or late answer is only logged, so it doesn't keep prepare from finishing. The request
 * gets 4 s, because prepare waits for it.
 */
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
