import type { Deviation } from '../lib/route/reroute-controller.ts';

const ON_ROUTE_M = 35;
const MINOR_M = 75;
const OFF_ROUTE_M = 140;
const MAJOR_M = 240;
const MAJOR_TIME_MS = 6000;
const OFF_ROUTE_PERSIST_MS = 450;
const MAJOR_ROUTE_PERSIST_MS = 250;

/** Sorts a distance from the route line (metres, may be infinite) into its class. */
export function classify({ offRouteSince, majorSince }: Deviation, metres: number, now: number): Deviation {
  if (!Number.isFinite(metres)) return { status: 'ON_ROUTE', offRouteSince, majorSince };
  if (metres <= MINOR_M) {
    return { status: metres <= ON_ROUTE_M ? 'ON_ROUTE' : 'MINOR_DEVIATION', offRouteSince: null, majorSince: null };
  }
  if (metres < MAJOR_M) {
    return {
      status: 'OFF_ROUTE',
      offRouteSince: offRouteSince ?? now,
      majorSince: metres <= OFF_ROUTE_M ? null : majorSince,
    };
  }
  // A jump straight out here may be a bad reading, so it doesn't start the off-route time.
  const since = majorSince ?? now;
  return { status: now - since >= MAJOR_TIME_MS ? 'MAJOR_DEVIATION' : 'OFF_ROUTE', offRouteSince, majorSince: since };
}

/** The driver has been off the route for long enough to want a new one. */
export function wantsReroute({ status, offRouteSince, majorSince }: Deviation, now: number): boolean {
  const lasts = (since: number | null, ms: number) => since !== null && now - since >= ms;
  if (status === 'OFF_ROUTE') return lasts(offRouteSince, OFF_ROUTE_PERSIST_MS);
  return status === 'MAJOR_DEVIATION' && lasts(majorSince, MAJOR_ROUTE_PERSIST_MS);
}
