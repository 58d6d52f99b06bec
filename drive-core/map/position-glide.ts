import { distanceBetween, type LatLng, type LngLat, narrowingAt } from '../../lib/geo.ts';

const MPS_PER_MPH = 0.44704;
const METRES_PER_DEGREE = 111_000;

/** From so many miles per hour on: how many seconds the shown position runs ahead of the fix. */
const LEADS = [
  [90, 0.6],
  [60, 0.45],
  [45, 0.35],
  [15, 0.25],
  [5, 0.15],
  [0, 0.05],
] as const;

/** And which share of the way to there it goes with each fix. */
const SHARES = [
  [90, 0.34],
  [60, 0.28],
  [35, 0.22],
  [10, 0.17],
  [0, 0.12],
] as const;

/** Those shares alone would leave a driver in town 60 m behind, before a corner that is long past. */
const FARTHEST_BEHIND_M = 8;

const bySpeed = (table: ReadonlyArray<readonly [number, number]>, mph: number) => table.find(([from]) => mph >= from)?.[1] ?? table.at(-1)![1];

const ktSmoothAlpha = (mph: number): number => bySpeed(SHARES, mph);
const ktLerp = (a: number, b: number, t: number): number => a + (b - a) * t;

/** Where the driver is by the time the map has moved there. */
function ktPredictAhead(lat: number, lng: number, speed: number, heading: number): LatLng {
  if (!Number.isFinite(heading)) return { lat, lng };
  const mph = Number(speed) || 0;
  const metres = Math.max(0, mph * MPS_PER_MPH * bySpeed(LEADS, mph));
  const course = (heading * Math.PI) / 180;
  return {
    lat: lat + (Math.cos(course) * metres) / METRES_PER_DEGREE,
    lng: lng + (Math.sin(course) * metres) / (METRES_PER_DEGREE * narrowingAt(lat)),
  };
}

export interface Glide {
  smoothPos: LngLat | null;
  targetPos: LngLat | null;
}

/** Moves the shown position on by one fix, calmly, and never far from where the driver is. */
export function ktUpdateSmoothPosition(glide: Glide, lat: number, lng: number, speed: number, heading: number): LngLat {
  const ahead = ktPredictAhead(lat, lng, speed, heading);
  const from = glide.smoothPos;
  const behindM = from ? distanceBetween(from[1], from[0], ahead.lat, ahead.lng) : 0;
  const share = Math.max(ktSmoothAlpha(speed), 1 - FARTHEST_BEHIND_M / behindM);
  glide.targetPos = [ahead.lng, ahead.lat];
  glide.smoothPos = from ? [ktLerp(from[0], ahead.lng, share), ktLerp(from[1], ahead.lat, share)] : glide.targetPos;
  return glide.smoothPos;
}
