/** A position as the map library and route lines keep it: degrees, longitude first. */
export type LngLat = [lng: number, lat: number];

export interface LatLng {
  lat: number;
  lng: number;
}

export function isPosition(value: unknown): value is LngLat {
  return Array.isArray(value) && Number.isFinite(value[0]) && Number.isFinite(value[1]);
}

export function hasPosition<T extends { lat?: unknown; lng?: unknown }>(place: T | null | undefined): place is T & LatLng {
  return Number.isFinite(place?.lat) && Number.isFinite(place?.lng);
}

const EARTH_RADIUS_M = 6_371_000;
export const EARTH_RADIUS_MILES = 3958.7613;
/** Of latitude; a degree of longitude is narrower by `narrowingAt`. */
export const METRES_PER_DEGREE = 111_320;

const RAD = Math.PI / 180;

/** How much narrower than at the equator a degree of longitude is. */
export const narrowingAt = (lat: number): number => Math.cos(lat * RAD);

/** Great-circle distance by the haversine formula, in the unit of `radius` (metres unless told otherwise). */
export function distanceBetween(aLat: number, aLng: number, bLat: number, bLng: number, radius = EARTH_RADIUS_M): number {
  const dLat = (bLat - aLat) * RAD;
  const dLng = (bLng - aLng) * RAD;
  const q = Math.sin(dLat / 2) ** 2 + Math.cos(aLat * RAD) * Math.cos(bLat * RAD) * Math.sin(dLng / 2) ** 2;
  return 2 * radius * Math.atan2(Math.sqrt(q), Math.sqrt(1 - q));
}

/** Initial great-circle bearing from a to b, 0 to below 360 degrees clockwise from north. */
export function bearingBetween(aLat: number, aLng: number, bLat: number, bLng: number): number {
  const dLng = (bLng - aLng) * RAD;
  const y = Math.sin(dLng) * Math.cos(bLat * RAD);
  const x = Math.cos(aLat * RAD) * Math.sin(bLat * RAD) - Math.sin(aLat * RAD) * Math.cos(bLat * RAD) * Math.cos(dLng);
  return (Math.atan2(y, x) / RAD + 360) % 360;
}

/** The point `metres` away from a start on an initial bearing. */
export function pointAt(lat: number, lng: number, bearing: number, metres: number): LatLng {
  const d = metres / EARTH_RADIUS_M;
  const lat1 = lat * RAD;
  const b = bearing * RAD;
  const lat2 = Math.asin(Math.sin(lat1) * Math.cos(d) + Math.cos(lat1) * Math.sin(d) * Math.cos(b));
  const dLng = Math.atan2(Math.sin(b) * Math.sin(d) * Math.cos(lat1), Math.cos(d) - Math.sin(lat1) * Math.sin(lat2));
  return { lat: lat2 / RAD, lng: ((lng + dLng / RAD + 540) % 360) - 180 };
}

/** The smaller angle between two headings, 0 to 180 degrees. */
export function angleBetween(a: number, b: number): number {
  const turn = (((a - b) % 360) + 360) % 360;
  return turn > 180 ? 360 - turn : turn;
}

/** On a flat segment that runs from the origin to (dx, dy): how far along it, 0 to 1, the point nearest to (x, y) lies. */
export function nearestPart(dx: number, dy: number, x: number, y: number): number {
  const squared = dx * dx + dy * dy;
  return squared > 0 ? Math.min(1, Math.max(0, (x * dx + y * dy) / squared)) : 0;
}
