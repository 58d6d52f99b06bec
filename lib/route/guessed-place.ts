import type { LatLng, LngLat } from '../geo.ts';
import type { NavRecord } from './followed-route.ts';
import { lineOf } from './route-line.ts';
import { pointAlong } from './route-progress.ts';

/** Where on the route a driver with a weak signal most likely is. */
export interface GuessedPlace extends LatLng {
  /** Of the road there. */
  heading: number;
  mph: number;
  /** The driver is told that the signal is weak. */
  isWeak: boolean;
  /** Near enough for warnings of what lies ahead. */
  isSure: boolean;
  /** No place on the route fits what the phone tells: the driver has left it. */
  isAstray: boolean;
}

type Followed = Pick<NavRecord, 'active' | 'speedMph' | 'weakSignal' | '_whereabouts'> & { geometry: readonly LngLat[] };

/** Null while good readings show the driver themselves, and without a route. */
export function guessedPlaceOf({ active, geometry, speedMph = 0, weakSignal, _whereabouts: found }: Followed): GuessedPlace | null {
  if (!active || !found) return null;
  const { lat, lng, heading } = pointAlong(lineOf(geometry), Math.max(0, found.likeliest));
  return { lat, lng, heading, mph: speedMph, isWeak: Boolean(weakSignal), isSure: weakSignal?.atLeastM == null, isAstray: found.isAstray };
}
