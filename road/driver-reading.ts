import { kt2 } from '../browser/kt2.ts';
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
  const shared = kt2();
  const heading = [shared.activeHeading ?? shared.compassHeading, state.heading].find((value) => Number.isFinite(value));
  return { lat, lng, speedMph: Number(state.speedMph) || 0, heading, ts: Date.now() };
}
