import { isEmail } from '../lib/driver-profile.ts';
import type { LatLng } from '../lib/geo.ts';

/** Readers for what comes from outside: each gives the checked value, or null. */

export type Fields = Record<string, unknown>;

export function readFields(value: unknown): Fields {
  return value && typeof value === 'object' && !Array.isArray(value) ? (value as Fields) : {};
}

const FIELD_NAME = /^[a-zA-Z]\w{0,39}$/;

/** The fields that hold a single value; anything nested or oddly named stays out. */
export function plainFields(value: unknown): Fields {
  return Object.fromEntries(
    Object.entries(readFields(value))
      .filter(([name, field]) => FIELD_NAME.test(name) && (field === null || ['string', 'number', 'boolean'].includes(typeof field)))
      .slice(0, 100),
  );
}

/** As it is stored; more than a record has room for is refused. */
export function boundedJson(fields: object, longest: number): string {
  const text = JSON.stringify(fields);
  if (text.length > longest) throw Object.assign(new Error("That's too long."), { status: 413 });
  return text;
}

export function readNumber(value: unknown, least = Number.NEGATIVE_INFINITY, most = Number.POSITIVE_INFINITY): number | null {
  if (typeof value !== 'number' && (typeof value !== 'string' || !value.trim())) return null;
  const number = Number(value);
  return Number.isFinite(number) && number >= least && number <= most ? number : null;
}

export function readText(value: unknown, longest = 200): string | null {
  return typeof value === 'string' && value.trim() && value.length <= longest ? value.trim() : null;
}

/** It stands for itself in no text that is stored or sent. */
const HALF_SIGN = /\p{Cs}/u;

/** The device id is a driver's only credential. A short one is a placeholder that phones without an id share. */
export function readDeviceId(value: unknown): string | null {
  const id = readText(value, 100);
  return id && id.length >= 16 && !HALF_SIGN.test(id) ? id : null;
}

/** In lower case: an address names the same mailbox however it is typed. */
export function readEmail(value: unknown): string | null {
  const email = readText(value, 254)?.toLowerCase();
  return email && isEmail(email) ? email : null;
}

/** When the driver made a change. One that waited for a connection says how long: the clocks of phones may be wrong. */
export const readChangeTime = (body: unknown): number => changedAt(readFields(body).unsentFor) ?? Date.now();

/** The same for each field of several, which may have waited differently long. */
export function readChangeTimes(body: unknown): (field: string) => number {
  const { unsentFor } = readFields(body);
  const each = readFields(unsentFor);
  return (field) => changedAt(each[field] ?? unsentFor) ?? Date.now();
}

/** Null where nobody says so. */
export function changedAt(unsentFor: unknown): number | null {
  const ms = readNumber(unsentFor, 0);
  return ms === null ? null : Math.max(0, Date.now() - ms);
}

/** Which way somebody goes, in degrees. Phones that don't know it report north. */
export const readCourse = (value: unknown): number | null => readNumber(value, 0, 360) || null;

/** Coordinates under `lat` and `lng`, or `lon`. */
export function readPosition(value: unknown): LatLng | null {
  const fields = readFields(value);
  const lat = readNumber(fields.lat, -90, 90);
  const lng = readNumber(fields.lng ?? fields.lon, -180, 180);
  return lat === null || lng === null ? null : { lat, lng };
}
