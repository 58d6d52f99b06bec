import type { LatLng } from '../geo.ts';
import type { Journey } from './journey.ts';
import { pointAlong } from './route-progress.ts';

/** Where on the route a driver with a weak signal most likely is. */
export interface GuessedPlace extends LatLng {
  /** Of the road there. */
  heading: number;
  mph: number;
  /** The driver is told that the signal is weak. */
  isWeak: boolean;
  /** The way to the next maneuver is known. */
  isSure: boolean;
  /** Nine times out of ten the driver is no farther from there, in metres. */
  withinM: number;
}

/** Null while good readings show the driver themselves, and without a route. */
export function guessedPlaceOf(journey: Pick<Journey, 'way' | 'where'> | null): GuessedPlace | null {
  const { _whereabouts: found, weakSignal, speedMph: mph } = journey?.where ?? {};
  if (!journey || !found) return null;
  const { lat, lng, heading } = pointAlong(journey.way.line, Math.max(0, found.likeliest));
  const isSure = weakSignal?.atLeastM == null && !found.isAstray;
  return { lat, lng, heading, mph: mph!, isWeak: Boolean(weakSignal), isSure, withinM: (found.to - found.from) / 2 };
}
