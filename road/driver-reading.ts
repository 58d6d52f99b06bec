import { driverHeading } from '../browser/driver-heading.ts';
import type { LatLng } from '../lib/geo.ts';

/** Where the driver is, as modules that keep their own rhythm read it from the page. */
export interface DriverReading extends LatLng {
  speedMph: number;
  heading?: number;
  ts: number;
}

export function readDriver(): DriverReading | null {
  const state = window.KTState;
  if (!state?.userPos) return null;
  const [lng, lat] = state.userPos;
  return { lat, lng, speedMph: Number(state.speedMph) || 0, heading: driverHeading(), ts: Date.now() };
}
