import { FEET_PER_METRE, METRES_PER_MILE } from './units.ts';

/**
 * "656 ft", "0.3 mi", "12 mi": whole feet at short range, then miles with one decimal, and whole miles from the limit
 * that the caller sets. Empty for a distance that isn't known.
 */
export function distanceText(metres: number, { wholeMilesFrom }: { wholeMilesFrom: number }): string {
  if (!Number.isFinite(metres) || metres < 0) return '';
  const feet = Math.round(metres * FEET_PER_METRE);
  if (feet < 1000) return `${feet} ft`;
  const miles = metres / METRES_PER_MILE;
  return `${miles.toFixed(miles < wholeMilesFrom ? 1 : 0)} mi`;
}

/** Stands in the place of a distance that nobody knows. */
export const WEAK_GPS = 'Weak GPS';

/** As guidance shows it. */
export const guidanceDistance = (metres: number) => distanceText(metres, { wholeMilesFrom: 10 });

/** One decimal would be up to a quarter off there: "0.25 mi". */
const FINE_MILES = { from: 0.19, to: 0.425 };

/** As the driver watches it run down: never more than an eighth off. */
export function watchedDistance(metres: number): string {
  const miles = metres / METRES_PER_MILE;
  const text = guidanceDistance(metres);
  if (!text.endsWith('mi') || miles < FINE_MILES.from || miles > FINE_MILES.to) return text;
  return `${Math.round(miles * 20) / 20} mi`;
}
