import { distanceBetween, type LatLng, type LngLat, narrowingAt } from '../geo.ts';
import type { RouteLine } from './route-line.ts';
import { pointAlong, progressOn } from './route-progress.ts';

/** A map of the whole earth is so wide in pixels at zoom 0. */
const WORLD_PX = 512;
const EQUATOR_M = 40_075_017;
/** The share of the screen's smaller side that lies between the driver and the line. */
const APART = 0.5;
const NEAREST_ZOOM = 16;

/** From above, with the driver and the nearest place of a line that they have left both in view. */
export function viewOfWayBack({ lat, lng }: LatLng, line: RouteLine, smallerSidePx: number): { center: LngLat; zoom: number } | null {
  const place = progressOn(line, lat, lng);
  if (!place) return null;
  const back = pointAlong(line, place.progressM);
  const metresPerPx = Math.max(1, distanceBetween(lat, lng, back.lat, back.lng)) / (smallerSidePx * APART);
  const zoom = Math.log2((EQUATOR_M * narrowingAt(lat)) / WORLD_PX / metresPerPx);
  return { center: [(lng + back.lng) / 2, (lat + back.lat) / 2], zoom: Math.min(NEAREST_ZOOM, zoom) };
}
