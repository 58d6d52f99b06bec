import { drive } from '../state/drive.ts';

/** How far the drive still is. As fast as the route service expects: the driver's speed at a red light tells nothing. */
export function wayLeft(): { metres: number; seconds: number } {
  const { distance = 0, duration = 0 } = drive.route?.summary ?? {};
  const metres = drive.place?.leftM ?? distance;
  return { metres, seconds: distance ? (duration * Math.min(distance, metres)) / distance : 0 };
}
