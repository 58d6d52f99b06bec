import { type LngLat, pointAt } from '../lib/geo.ts';
import { distanceToRouteMeters } from './reroute-distance.ts';

const POINTS = 50_000;
const STEP_M = 20;
const FIXES = 2000;

/** A winding road of 1,000 km. */
export function longRoute(): LngLat[] {
  let at = { lat: 40, lng: -100 };
  return Array.from({ length: POINTS }, (_, i) => {
    at = pointAt(at.lat, at.lng, 60 + 50 * Math.sin(i / 90), STEP_M);
    return [at.lng, at.lat];
  });
}

function medianMs(route: LngLat[], from: number): number {
  const times = Array.from({ length: FIXES }, (_, i) => {
    const [lng, lat] = route[from + i]!;
    const start = performance.now();
    distanceToRouteMeters(lat + 0.0003, lng, route);
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[FIXES / 2]!;
}

/** How long it takes to tell how far the driver is from a long route, near its start and near its end. */
export function benchReroute(): void {
  const route = longRoute();
  medianMs(route, POINTS / 2);
  const early = medianMs(route, 0);
  const late = medianMs(route, POINTS - FIXES);
  console.log(`reroute distance, median: early ${early.toFixed(4)} ms, late ${late.toFixed(4)} ms`);
}
