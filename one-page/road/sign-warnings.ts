/*
 * Picks the stop signs, yield signs and traffic lights worth announcing at this moment. It keeps
 * no record of what was announced: the caller answers that through the callback and has to
 * remember the returned signs itself.
 */
import { angleBetween, bearingBetween, distanceBetween } from '../../lib/geo.ts';
import type { GpsFix } from '../../lib/gps-fix.ts';
import type { TrafficControl } from '../../lib/traffic-control.ts';

const LINES: Record<string, string> = { stop: 'Stop sign ahead', yield: 'Yield ahead', traffic_signals: 'Traffic light ahead' };
const NEAREST_M = 5;
const FARTHEST_M = 80;
const AHEAD_DEG = 55;
const LEAST_MPH = 1.5;

/** The signs that a driver is about to reach, with what to say of them. */
export function signsToCall(
  controls: TrafficControl[],
  { lat, lng, speed }: Pick<GpsFix, 'lat' | 'lng' | 'speed'>,
  heading: number,
  wasCalled: (control: TrafficControl) => boolean,
): Array<{ control: TrafficControl; line: string }> {
  if (speed <= LEAST_MPH) return [];
  return controls.flatMap((control) => {
    const line = LINES[control.type];
    const metres = distanceBetween(lat, lng, control.lat, control.lng);
    if (!line || metres < NEAREST_M || metres > FARTHEST_M || wasCalled(control)) return [];
    // With a heading of 0, a sign at bearing 40 is ahead, and one at bearing 90 is beside the road
    // and left out.
    const isAhead = angleBetween(bearingBetween(lat, lng, control.lat, control.lng), heading) <= AHEAD_DEG;
    return isAhead ? [{ control, line }] : [];
  });
}
