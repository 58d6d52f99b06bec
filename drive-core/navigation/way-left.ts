import { lineOf } from '../../lib/route/route-line.ts';
import { secondsFrom } from '../../lib/route/route-progress.ts';
import { drive } from '../state/drive.ts';

/** How far the drive still is. As fast as the route service expects: the driver's speed at a red light tells nothing. */
export function wayLeft(): { metres: number; seconds: number } {
  const { summary: { distance = 0, duration = 0 } = {}, steps = [], geometry = [] } = drive.route ?? {};
  const metres = drive.place?.leftM ?? distance;
  const line = lineOf(geometry);
  const maneuversAlong = steps.map(({ way_points: [first] }) => line.along[first] ?? null);
  const onAverage = distance ? (duration * Math.min(distance, metres)) / distance : 0;
  return { metres, seconds: secondsFrom(drive.place?.alongM ?? 0, steps, maneuversAlong) ?? onAverage };
}
