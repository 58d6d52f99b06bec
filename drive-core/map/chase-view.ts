import type { EngineFix } from './accepted-fix.ts';

export const CHASE_PITCH = 68;
/** The map's height above a standing driver. */
export const NEAR_ZOOM = 17.5;

const ZOOMS = [
  [75, 15],
  [55, 15.6],
  [35, 16.2],
  [15, 16.8],
  [5, 17.2],
] as const;

/** The faster, the more of the road. */
export const chaseZoom = (mph: number): number => ZOOMS.find(([from]) => mph >= from)?.[1] ?? NEAR_ZOOM;

interface Known {
  /** Direction of the route where the driver is. */
  route: number | null;
  /** Where the phone points. */
  phone: number | null;
  /** The last direction that was sure. */
  stable: number | null;
}

const CREEPING_MPH = 3;
const HEADING_FROM_MPH = 8;

/** Which way is up on the map, and which direction is sure from now on; null keeps the map as it is. */
export function chaseBearing(
  { speed, movementBearing, heading }: Pick<EngineFix, 'speed' | 'movementBearing' | 'heading'>,
  { route, phone, stable }: Known,
) {
  const movement = Number.isFinite(movementBearing) && speed >= 1 ? movementBearing : null;
  const course = Number.isFinite(heading) && speed >= HEADING_FROM_MPH ? heading : null;
  const sure = speed >= 1 ? (route ?? movement ?? course ?? stable) : stable;
  return { stable: sure, bearing: route ?? movement ?? (speed < CREEPING_MPH ? sure : null) ?? course ?? sure ?? phone };
}
