/*
 * Finds the direction from the driver to a point farther along the route. The driver's place is
 * matched to the route line, a target is taken some way ahead of it, and the bearing to that
 * target is set against the heading. Without a position, an active drive or a route with length
 * there is no aim, only null.
 */
import { bearingBetween } from '../../lib/geo.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { lengthOf, pointAlong, progressOn } from '../../lib/route/route-progress.ts';
import { drive, type DriveGps } from '../state/drive.ts';

/** Where the route leads from here, as seen from the driver's seat. Angles in degrees, distances in metres. */
interface Aim {
  /** From the driver's heading to the target, left less than 0. */
  rel: number;
  routeBearing: number;
  currentBearing: number;
  futureBearing: number;
  turnDelta: number;
  blend: 1;
  nearestMeters: number;
  nearestIndex: number;
  targetLat: number;
  targetLng: number;
  lookAhead: number;
}

const STANDING_M = 45;
const PER_MPH_M = 2.2;
const FARTHEST_M = 120;

/**
 * A heading of 0 is finite and counts as known; north is also the fallback when none is.
 */
const firstKnown = (...headings: Array<number | null | undefined>) => headings.find((heading) => Number.isFinite(heading)) ?? 0;

function angleFor(gps: Partial<DriveGps> | null): Aim | null {
  const { lat, lng } = gps ?? {};
  if (typeof lat !== 'number' || typeof lng !== 'number' || !drive.navigating || !drive.route) return null;
  const line = lineOf(drive.route.geometry);
  const at = progressOn(line, lat, lng);
  if (!at || lengthOf(line) === 0) return null;
  // At 30 mph this looks 45 + 66 = 111 m ahead; from about 34 mph the cap holds.
  const lookAhead = Math.min(FARTHEST_M, STANDING_M + PER_MPH_M * (gps?.speedMph ?? 0));
  const target = pointAlong(line, Math.min(lengthOf(line), at.progressM + lookAhead));
  const routeBearing = bearingBetween(lat, lng, target.lat, target.lng);
  const heading = firstKnown(drive.stableHeading, gps?.heading, window._ktCompassHeading);
  // Brings the difference into -180 to 180: bearing 10 with heading 350 gives -340, then 200, then
  // 20, a little to the right.
  const rel = ((((routeBearing - heading) % 360) + 540) % 360) - 180;
  return {
    rel,
    routeBearing,
    currentBearing: routeBearing,
    futureBearing: routeBearing,
    turnDelta: rel,
    blend: 1,
    nearestMeters: at.distanceM,
    nearestIndex: at.segmentIndex,
    targetLat: target.lat,
    targetLng: target.lng,
    lookAhead,
  };
}

export const routeAim = { angleFor };

export function installRouteAim(): void {
  window.KTRouteArrowBrain = routeAim;
}
