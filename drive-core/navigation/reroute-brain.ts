import { angleBetween, distanceBetween, type LatLng, type LngLat } from '../../lib/geo.ts';
import { SHARP_M } from '../../lib/gps-fix.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { AGAINST_MPH, isAgainst } from '../../lib/route/reroute-distance.ts';
import { pointAlong, progressOn } from '../../lib/route/route-progress.ts';
import { note } from '../state/diagnostics.ts';
import { drive, type DriveGps, own } from '../state/drive.ts';
import { placesLeft } from './follower.ts';
import { onNavPass } from './nav-tick.ts';
import { speech } from './speech.ts';
import { waypoints } from './waypoints.ts';

const { reroute } = own('reroute');
const TRUSTED = 0.35;
const AWAY_M = 75;
/** So far off, no road that runs beside the route leads back to it. */
const LOST_M = 180;
const MOVING_MPH = 4;
const AGREES = 55;
const PERSISTS_MS = 9000;
const AGAIN_MS = 30_000;
/** Whoever comes out of a dead spot has waited long enough. */
const AGAIN_UNANSWERED_MS = 10_000;
const TOLD_AFTER_MS = 1200;

interface OffLine {
  metres: number;
  isLost: boolean;
}

/** How far from the route the driver is, and whether they have left it. Who stops at a light there is still off the route. */
export function offLine(line: LngLat[], { lat, lng, heading, speedMph }: Readonly<DriveGps>, wasLost = false): OffLine | null {
  const road = lineOf(line);
  const at = lat === null || lng === null ? null : progressOn(road, lat, lng);
  if (!at) return null;
  const agrees = heading === null || angleBetween(heading, pointAlong(road, at.progressM + 1).heading) < AGREES;
  const isAway = at.distanceM > AWAY_M && (speedMph > MOVING_MPH || wasLost);
  // Phones without a course report north.
  const goesBack = Boolean(heading) && (speedMph >= AGAINST_MPH || wasLost) && isAgainst(lat!, lng!, heading!, line);
  return { metres: at.distanceM, isLost: goesBack || (isAway && (!agrees || at.distanceM > LOST_M)) };
}

/** The same by a weak reading: the driver may be nearer than it says, and their whole way tells more than their place. */
function offLineWeakly(line: LngLat[], { lat, lng, accuracy }: Readonly<DriveGps>): OffLine | null {
  const at = lat === null || lng === null ? null : progressOn(lineOf(line), lat, lng);
  const metres = Math.max(0, (at?.distanceM ?? 0) - 2 * (accuracy ?? 0));
  return at && { metres, isLost: drive.place?.isAstray || metres > AWAY_M };
}

/** Without an answer nothing is being worked out, and nobody wants to hear again and again that it is. */
let isInVain = false;
let isToldInVain = false;

/** Finds a new way for a driver who has surely left the route. */
export const rerouteBrain = {
  nearestDistanceMeters(gps: DriveGps | null, coords: readonly LatLng[] | null): number {
    if (!gps || gps.lat === null || gps.lng === null || !coords?.length) return Number.POSITIVE_INFINITY;
    return Math.min(...coords.map(({ lat, lng }) => distanceBetween(gps.lat!, gps.lng!, lat, lng)));
  },
  update(): void {
    const { route, navigating, gps, fused } = drive;
    const isWeak = (gps.accuracy ?? 0) > SHARP_M;
    const off = navigating && route && (isWeak ? offLineWeakly(route.geometry, gps) : offLine(route.geometry, gps, reroute.offRouteSince !== null));
    if (!off || reroute.active) return;
    off.isLost ||= drive.place?.hasSkipped === true;
    const isElsewhere = reroute.offRouteSince === 0 && off.metres > AWAY_M;
    if (!off.isLost && !isElsewhere) {
      if (reroute.offRouteSince) note('REROUTE', 'Off-route cleared');
      reroute.offRouteSince = null;
      isInVain = isToldInVain = reroute.hasNoConnection = false;
      return;
    }
    if (!isWeak && (!fused.hudAllowed || fused.routeConfidence < TRUSTED)) {
      if (reroute.offRouteSince) reroute.offRouteSince = null;
      return;
    }
    const now = Date.now();
    if (!reroute.offRouteSince) note('REROUTE', 'Possible off-route', { distance: Math.round(off.metres), confidence: fused.routeConfidence });
    reroute.offRouteSince ??= now;
    const isDue = now - reroute.offRouteSince > PERSISTS_MS && now - reroute.lastRerouteAt > (reroute.hasNoConnection ? AGAIN_UNANSWERED_MS : AGAIN_MS);
    if (isDue) void rerouteBrain.reroute();
  },
  async reroute(): Promise<void> {
    const { route } = drive;
    if (!route) return;
    const { offRouteSince } = reroute;
    Object.assign(reroute, { active: true, lastRerouteAt: Date.now(), offRouteSince: null });
    if (!isInVain) waypoints.tick();
    note('REROUTE', 'Starting reroute', { dest: route.dest });
    // The driver may end the drive, or begin another one, before the answer is there.
    const isWanted = () => drive.navigating && drive.route === route;
    const outcome = await window.KTRoute?.fetchRoute(route.dest, { startsAtOnce: true, isWanted, via: placesLeft() });
    reroute.active = false;
    if (outcome === 'started') setTimeout(tellRoute, TOLD_AFTER_MS);
    reroute.hasNoConnection = outcome === 'unanswered';
    isInVain = reroute.hasNoConnection || outcome === 'failed' || outcome === 'no position';
    isToldInVain &&= isInVain;
    if (!isInVain) return;
    // Who stands still by now is no nearer to the route.
    reroute.offRouteSince = offRouteSince;
    note('REROUTE', 'Failed', { outcome });
    isToldInVain ||= speech.reroute('Unable to reroute. Check your connection.');
  },
};

function tellRoute(): void {
  if (!drive.navigating) return;
  const street = waypoints.current()?.name;
  speech.reroute(street ? `Route updated. Continue on ${street}.` : 'Route updated.');
}

export function installRerouteBrain(): void {
  window.KTRerouteBrain = rerouteBrain;
  onNavPass(rerouteBrain.update);
}
