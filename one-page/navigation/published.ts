/*
 * Adds a route's destination and the fetching of directions to KT2, both optional, so callers must
 * check for them.
 */
import type { DirectionsResponse } from '../../lib/route/directions.ts';
import type { Destination } from '../../lib/route/route-record.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    routeGetDestination?: () => Destination | null;
    routeFetchDirections?: (fromLat: number, fromLng: number, toLat: number, toLng: number) => Promise<DirectionsResponse>;
  }
}
