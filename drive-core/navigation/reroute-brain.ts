import { keepJourney, theJourney } from '../../browser/journey.ts';
import { distanceBetween, type LatLng, type LngLat } from '../../lib/geo.ts';
import { SHARP_M } from '../../lib/gps-fix.ts';
import { goOnBeside } from '../../lib/route/journey.ts';
import { isOffRoute } from '../../lib/route/leaving.ts';
import { note } from '../state/diagnostics.ts';
import { drive, type DriveGps, own } from '../state/drive.ts';
import { isNextWithin, onNavPass } from './nav-tick.ts';
import { isBeingSaid, speech } from './speech.ts';
import { waypoints } from './waypoints.ts';

const { reroute } = own('reroute');
const TRUSTED = 0.35;
const PERSISTS_MS = 9000;
const AGAIN_MS = 30_000;
/** Whoever comes out of a dead spot has waited long enough. */
const AGAIN_UNANSWERED_MS = 10_000;
/** In less time nobody hears of the new way and then of a turn on it. */
const PRESSING_S = 10;

/** Without an answer nothing is being worked out, and nobody wants to hear again and again that it is. */
let isInVain = false;
let isToldInVain = false;
let isNewWayTold = false;

/** Finds a new way for a driver who has surely left the route. */
export const rerouteBrain = {
  nearestDistanceMeters(gps: DriveGps | null, coords: readonly LatLng[] | null): number {
    if (!gps || gps.lat === null || gps.lng === null || !coords?.length) return Number.POSITIVE_INFINITY;
    return Math.min(...coords.map(({ lat, lng }) => distanceBetween(gps.lat!, gps.lng!, lat, lng)));
  },
  update(): void {
    const { route, navigating, gps, fused } = drive;
    const { leaving } = theJourney() ?? {};
    if (!navigating || !route || !leaving || leaving.metres === null || reroute.active) return;
    tellOutcome();
    if (!isOffRoute(leaving)) {
      if (reroute.offRouteSince) note('REROUTE', 'Off-route cleared');
      isInVain = isToldInVain = false;
      Object.assign(reroute, { offRouteSince: null, hasNoConnection: false, hasNewWay: false });
      return;
    }
    // What a weak signal tells of the driver's whole way can be trusted all the same.
    const isWeak = (gps.accuracy ?? 0) > SHARP_M;
    if (!isWeak && (!fused.hudAllowed || fused.routeConfidence < TRUSTED)) {
      if (reroute.offRouteSince) reroute.offRouteSince = null;
      return;
    }
    const now = Date.now();
    if (!reroute.offRouteSince) note('REROUTE', 'Possible off-route', { distance: Math.round(leaving.metres), confidence: fused.routeConfidence });
    reroute.offRouteSince ??= now;
    const againMs = reroute.hasNoConnection ? AGAIN_UNANSWERED_MS : AGAIN_MS;
    // The phone's clock may be put back.
    const isDue = now - reroute.offRouteSince > PERSISTS_MS && Math.abs(now - reroute.lastRerouteAt) > againMs;
    if (isDue) void rerouteBrain.reroute();
  },
  async reroute(): Promise<void> {
    const { route } = drive;
    if (!route) return;
    const { offRouteSince } = reroute;
    Object.assign(reroute, { active: true, lastRerouteAt: Date.now(), offRouteSince: null, hasNews: !reroute.hasNewWay });
    isNewWayTold = false;
    if (!isInVain && !reroute.hasNewWay) waypoints.tick();
    note('REROUTE', 'Starting reroute', { dest: route.dest });
    // The driver may end the drive, or begin another one, before the answer is there.
    const isWanted = () => drive.navigating && drive.route === route;
    const outcome = await window.KTRoute?.fetchRoute(route.dest, { startsAtOnce: true, isWanted, via: theJourney()?.ahead.places, staysOnWay });
    reroute.active = false;
    reroute.hasNews &&= outcome === 'started';
    reroute.hasNewWay ||= outcome === 'started';
    reroute.hasNoConnection = outcome === 'unanswered';
    isInVain = reroute.hasNoConnection || outcome === 'failed' || outcome === 'no position';
    isToldInVain &&= isInVain;
    if (!isInVain) return;
    // Who stands still by now is no nearer to the route.
    reroute.offRouteSince = offRouteSince;
    note('REROUTE', 'Failed', { outcome });
  },
};

/** What came of it is said once it can be heard, and only while it is true. */
function tellOutcome(): void {
  if (isInVain) isToldInVain ||= speech.reroute('Unable to reroute. Check your connection.');
  if (!reroute.hasNews) return;
  const isPressing = !isNewWayTold && isNextWithin(PRESSING_S);
  if (!isPressing && isBeingSaid('REROUTE')) return;
  const street = drive.guidance.currentStreet;
  const isSaid = !isPressing && !isNewWayTold && speech.reroute(street ? `Route updated. Continue on ${street}.` : 'Route updated.');
  isNewWayTold = true;
  reroute.hasNews = isSaid;
}

/** A new way that is the present one brings nobody back to it. */
function staysOnWay(found: LngLat[]): boolean {
  const { lat, lng, heading } = drive.gps;
  const journey = theJourney();
  const beside = journey && lat !== null && lng !== null && goOnBeside(journey, found, { lat, lng, heading });
  if (beside) keepJourney(beside);
  return Boolean(beside);
}

export function installRerouteBrain(): void {
  window.KTRerouteBrain = rerouteBrain;
  onNavPass(rerouteBrain.update);
}
