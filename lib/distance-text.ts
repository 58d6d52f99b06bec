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

/** As guidance shows it. */
export const guidanceDistance = (metres: number) => distanceText(metres, { wholeMilesFrom: 10 });
