import { hasPosition, pointAt } from '../lib/geo.ts';
import type { ForwardOrigin, RerouteFix } from '../lib/route/reroute-controller.ts';
import { MPH_PER_MPS } from '../lib/units.ts';

/** What the page knows when the fix itself has no heading or speed: the first that is present counts. */
export interface KnownMotion {
  headings?: Array<number | null | undefined>;
  speedsMps?: Array<number | null | undefined>;
}

const LEAST_AHEAD_M = 12;
const MOST_AHEAD_M = 105;

export function metresAhead(mps: number): number {
  if (mps < 1) return LEAST_AHEAD_M;
  const metres = mps <= 18 ? 22 + 1.25 * mps : mps <= 35 ? 55 + 0.65 * mps : 78 + 0.35 * mps;
  return Math.min(MOST_AHEAD_M, metres);
}

const firstPresent = (values: Array<number | null | undefined>) => Number(values.find((value) => value != null) ?? Number.NaN);

export function forwardOrigin(fix: RerouteFix, reason: string, known: KnownMotion = {}): ForwardOrigin | null {
  const { lat, lng } = fix;
  if (!hasPosition(fix)) return null;
  const course = firstPresent([fix.heading, fix.bearing, fix.course, ...(known.headings ?? [])]);
  const heading = Number.isFinite(course) ? ((course % 360) + 360) % 360 : null;
  const ownSpeed = fix.speedMps ?? (fix.speed == null ? null : fix.speed / MPH_PER_MPS);
  const speedMps = Math.max(0, firstPresent([ownSpeed, ...(known.speedsMps ?? [])]) || 0);
  const ahead = heading === null ? 0 : metresAhead(speedMps);
  return {
    ...(heading === null ? { lat, lng } : pointAt(lat, lng, heading, ahead)),
    rawLat: lat,
    rawLng: lng,
    heading,
    speedMps,
    projected: heading !== null,
    metersAhead: ahead,
    reason,
  };
}
