import { type LatLng, METRES_PER_DEGREE, narrowingAt } from '../../lib/geo.ts';

/** SQL: what may lie within reach of a place. An index on `lat` and `lng` finds it without a look at anything else. */
export const NEAR_PLACE = `
  lat BETWEEN @lat - @reach AND @lat + @reach AND (ABS(lng - @lng) <= @width OR ABS(lng - @lng) >= 360 - @width)`;

export interface NearPlace extends LatLng {
  reach: number;
  width: number;
}

/** The values for it, in degrees. */
export function nearPlace({ lat, lng }: LatLng, metres: number): NearPlace {
  const reach = (metres * 1.01) / METRES_PER_DEGREE;
  return { lat, lng, reach, width: reach / Math.max(0.01, narrowingAt(lat)) };
}
