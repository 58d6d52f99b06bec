import type { LatLng } from '../lib/geo.ts';
import { controlKey, type TrafficControl, unannouncedRailways } from '../lib/traffic-control.ts';

const WARN_AGAIN_MS = 90_000;
const warnedAt = new Map<string, number>();

/**
 * The first of the crossings near the driver whose railway nobody has warned of lately; it then counts as announced. Those
 * on the route and those around the driver are watched apart, and the driver hears of each railway once.
 */
export function railwayToAnnounce(near: TrafficControl[], all: TrafficControl[], here: LatLng & { heading?: number }): TrafficControl | undefined {
  const now = Date.now();
  for (const [key, at] of warnedAt) if (now - at >= WARN_AGAIN_MS) warnedAt.delete(key);
  const announced = all.filter((crossing) => warnedAt.has(controlKey(crossing)));
  const [next] = unannouncedRailways(near, announced, all, here);
  if (next) warnedAt.set(controlKey(next), now);
  return next;
}
