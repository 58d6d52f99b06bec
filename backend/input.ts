import type { LatLng } from '../lib/geo.ts';

/** Readers for what comes from outside: each gives the checked value, or null. */

export type Fields = Record<string, unknown>;

export function readFields(value: unknown): Fields {
  return value && typeof value === 'object' && !Array.isArray(value) ? (value as Fields) : {};
}

export function readNumber(value: unknown, least = Number.NEGATIVE_INFINITY, most = Number.POSITIVE_INFINITY): number | null {
  if (typeof value !== 'number' && (typeof value !== 'string' || !value.trim())) return null;
  const number = Number(value);
  return Number.isFinite(number) && number >= least && number <= most ? number : null;
}

export function readText(value: unknown, longest = 200): string | null {
  return typeof value === 'string' && value.trim() && value.length <= longest ? value.trim() : null;
}

/** Coordinates under `lat` and `lng`, or `lon`. */
export function readPosition(value: unknown): LatLng | null {
  const fields = readFields(value);
  const lat = readNumber(fields.lat, -90, 90);
  const lng = readNumber(fields.lng ?? fields.lon, -180, 180);
  return lat === null || lng === null ? null : { lat, lng };
}
