import { bearingBetween, narrowingAt } from '../../lib/geo.ts';
import type { GpsFix, GpsReading } from '../../lib/gps-fix.ts';
import { MPH_PER_MPS, MPH_PER_MPS_EXACT } from '../../lib/units.ts';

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

/** Why a reading is no fix; null for a good one. */
export function refusalOf(reading: GpsReading, before: Partial<GpsFix> | undefined, now: number): Refusal | null {
  const accuracy = Number(reading.accuracy) || 999;
  const speed = Math.round((reading.speed || 0) * MPH_PER_MPS);
  if (!before) {
    return accuracy > FIRST_LIMIT_M ? { speed, reason: ['[GPS] Waiting for better first fix accuracy:', Math.round(accuracy)] } : null;
  }
  const limit = speed < MOVING_MPH ? FIRST_LIMIT_M : MOVING_LIMIT_M;
  if (accuracy > limit) return { speed, reason: ['[GPS] Discarded poor fix accuracy:', accuracy, limit] };
  const mph = impliedMph(reading, before, now);
  return mph > FASTEST_MPH ? { reason: ['[GPS] Rejected impossible jump:', Math.round(mph)] } : null;
}

function impliedMph({ latitude, longitude }: GpsReading, { lat, lng, ts }: Partial<GpsFix>, now: number): number {
  const age = now - (ts ?? Number.NaN);
  if (!lat || !lng || !(age > 0 && age < FORGOTTEN_MS)) return 0;
  const north = (latitude - lat) * METRES_PER_DEGREE;
  const east = (longitude - lng) * METRES_PER_DEGREE * narrowingAt(latitude);
  return (Math.hypot(north, east) / (age / 1000)) * MPH_PER_MPS;
}

export function toEngineFix(reading: GpsReading, before: { lat: number; lng: number } | null | undefined, ts: number): EngineFix {
  const { latitude: lat, longitude: lng } = reading;
  const hasMoved = before && (before.lat !== lat || before.lng !== lng);
  return {
    lat,
    lng,
    speed: Math.round(Math.max(0, reading.speed || 0) * MPH_PER_MPS_EXACT),
    heading: Number(reading.heading),
    movementBearing: hasMoved ? bearingBetween(before.lat, before.lng, lat, lng) : Number.NaN,
    accuracy: Number(reading.accuracy),
    ts,
  };
}
