import { spokenName } from '../browser/records/driver-name.ts';
import type { LatLng } from '../lib/geo.ts';
import { controlKey, railCrossingsNear, type TrafficControl, unannouncedRailways } from '../lib/traffic-control.ts';

/** Every third warning speaks to the driver by name. */
export function railSentence(count: number, name: string): string {
  const text = `${count % 3 === 0 && name ? `${name}, ` : ''}Railroad crossing ahead on your route.`;
  return text.charAt(0).toUpperCase() + text.slice(1);
}

let warnings = 0;
/** For a crossing on the route, whichever watch finds it first. */
export const sentenceOnRoute = () => railSentence((warnings += 1), spokenName());

const WARN_AGAIN_MS = 90_000;
const CREEPING_MPH = 5;
const warnedAt = new Map<string, number>();

/**
 * The first of the crossings near the driver whose railway nobody has warned of lately; it then counts as announced. Those
 * on the route and those around the driver are watched apart, and the driver hears of each railway once.
 */
export function railwayToAnnounce(near: TrafficControl[], all: TrafficControl[], here: LatLng & { heading?: number }): TrafficControl | undefined {
  const now = Date.now();
  for (const [key, at] of warnedAt) if (now - at >= WARN_AGAIN_MS) warnedAt.delete(key);
  // Whoever waits before the barrier, or in the jam there, has heard of it.
  for (const key of railCrossingsNear(all, { ...here, speedMph: CREEPING_MPH }).map(controlKey)) {
    if (warnedAt.has(key)) warnedAt.set(key, now);
  }
  const announced = all.filter((crossing) => warnedAt.has(controlKey(crossing)));
  const [next] = unannouncedRailways(near, announced, all, here);
  if (next) warnedAt.set(controlKey(next), now);
  return next;
}
