import { bearingBetween, type LatLng, narrowingAt } from '../../lib/geo.ts';
import type { GpsFix } from '../../lib/gps-fix.ts';
import { MPH_PER_MPS } from '../../lib/units.ts';

/** A position as the phone's one watch tells it. */
export interface KnownPosition extends LatLng {
  /** Miles per hour. */
  speed: number;
  heading: number | null;
  accuracy: number | null;
}

export interface EngineFix extends GpsFix {
  /** Degrees from the fix before; not-a-number when the driver hasn't moved. */
  readonly movementBearing: number;
}

const FIRST_LIMIT_M = 25;
const MOVING_MPH = 5;
const MOVING_LIMIT_M = 40;
const FASTEST_MPH = 200;
/** After a longer silence the driver may be anywhere. */
const FORGOTTEN_MS = 30_000;
const METRES_PER_DEGREE = 111_000;

interface Refusal {
  /** What is wrong with the reading, and by how much. */
  reason: [text: string, ...figures: number[]];
  /** Told also by a reading whose place is useless. */
  speed?: number;
}

/** Why the map doesn't take a position; null for a good one. */
export function refusalOf(known: KnownPosition, before: Partial<GpsFix> | undefined, now: number): Refusal | null {
  const accuracy = known.accuracy || 999;
  const speed = Math.round(known.speed);
  if (!before) {
    return accuracy > FIRST_LIMIT_M ? { speed, reason: ['[GPS] Waiting for better first fix accuracy:', Math.round(accuracy)] } : null;
  }
  const limit = speed < MOVING_MPH ? FIRST_LIMIT_M : MOVING_LIMIT_M;
  if (accuracy > limit) return { speed, reason: ['[GPS] Discarded poor fix accuracy:', accuracy, limit] };
  const mph = impliedMph(known, before, now);
  return mph > FASTEST_MPH ? { reason: ['[GPS] Rejected impossible jump:', Math.round(mph)] } : null;
}

function impliedMph(known: LatLng, { lat, lng, ts }: Partial<GpsFix>, now: number): number {
  const age = now - (ts ?? Number.NaN);
  if (!lat || !lng || !(age > 0 && age < FORGOTTEN_MS)) return 0;
  const north = (known.lat - lat) * METRES_PER_DEGREE;
  const east = (known.lng - lng) * METRES_PER_DEGREE * narrowingAt(known.lat);
  return (Math.hypot(north, east) / (age / 1000)) * MPH_PER_MPS;
}

export function toEngineFix(
  { lat, lng, speed, heading, accuracy }: KnownPosition,
  before: { lat: number; lng: number } | null | undefined,
  ts: number,
): EngineFix {
  const hasMoved = before && (before.lat !== lat || before.lng !== lng);
  return {
    lat,
    lng,
    speed: Math.round(speed),
    heading: heading ?? Number.NaN,
    movementBearing: hasMoved ? bearingBetween(before.lat, before.lng, lat, lng) : Number.NaN,
    accuracy: accuracy ?? Number.NaN,
    ts,
  };
}
