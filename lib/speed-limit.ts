import type { AnyFix } from './gps-fix.ts';
import { MPH_PER_KMH } from './units.ts';

/** A limit that can stand on a sign, in mph. */
export function validMph(value: unknown): number | null {
  const mph = Number(value);
  return mph >= 5 && mph <= 100 ? mph : null;
}

const EXACT_FAMILIES = ['osm_maxspeed', 'government_segment_', 'government_sign_', 'observed_sign_', 'confirmed_correction_'];

/** Only posted limits reach the sign: never a speed that was guessed from traffic or from the kind of road. */
export function isExactSource(source: unknown): boolean {
  const id = String(source ?? '').trim().toLowerCase();
  return id === 'tomtom_speed_limit_section' || EXACT_FAMILIES.some((family) => id.startsWith(family));
}

/** The reason of a question about a place ahead. Others are about the road under the driver. */
export const ASKED_AHEAD = 'speed_change_ahead_v29';

/** What the speed-limit service answers. */
export interface SpeedLimitReply {
  ok?: boolean;
  speed_limit?: unknown;
  source?: string;
  road?: string | SpeedLimitRoad;
  snap?: unknown;
  speedLimitSource?: string;
  isPostedSpeedLimit?: boolean;
}

export interface SpeedLimitRoad {
  name?: string;
  ref?: string;
  highway?: string;
  speedLimitMph?: unknown;
  speedLimitSource?: string;
  speedEstimateMph?: unknown;
  speedEstimateSource?: string;
  confidence?: unknown;
}

const LIMIT_KEYS = [
  'speedLimitMph',
  'speed_limit_mph',
  'postedSpeedLimitMph',
  'posted_speed_limit_mph',
  'currentSpeedLimitMph',
  'current_speed_limit_mph',
  'speedLimit',
  'speed_limit',
  'postedSpeedLimit',
  'maxspeed',
];

/** The first limit anywhere in a reply, estimates included, in mph. Values are mph unless their name says km/h. */
export function findLimit(reply: unknown, path = ''): number | null {
  if (typeof reply !== 'object' || reply === null) return null;
  const entries = Object.entries(reply);
  const named = LIMIT_KEYS.map((key) => entries.find(([name]) => name === key)).filter((entry) => entry !== undefined);
  for (const [key, value] of named) {
    const limit = readLimit(value, `${path}.${key}`);
    if (limit) return limit;
  }
  for (const [key, value] of entries) {
    const limit = findLimit(value, `${path}.${key}`);
    if (limit) return limit;
  }
  return null;
}

function readLimit(value: unknown, path: string): number | null {
  const number = typeof value === 'object' ? Number.NaN : Number(value);
  if (!Number.isFinite(number) || number <= 0) return null;
  return Math.round(/kph|kmh|kilometer/i.test(path) ? number * MPH_PER_KMH : number) || null;
}

/** The road under the driver and its posted limit, replaced with every answer of the speed-limit service. */
export interface RoadIntelligence {
  rawGps: AnyFix | null;
  snappedPoint: unknown;
  roadName: string;
  roadRef: string;
  highwayType: string;
  /** Only from an exact source. */
  speedLimitMph: number | null;
  speedLimitSource: string;
  speedEstimateMph: number | null;
  speedEstimateSource: string;
  exactSpeedAvailable: boolean;
  confidence: number;
  source: string;
  update(fix: AnyFix | null): void;
}
