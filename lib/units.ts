export const METRES_PER_MILE = 1609.344;
export const MPH_PER_KMH = 0.621371;
export const FEET_PER_METRE = 3.28084;
/** Metres per second to miles per hour as the rounded speeds use it. */
export const MPH_PER_MPS = 2.237;
/** The exact factor, for feeds that pass speeds on unrounded. */
export const MPH_PER_MPS_EXACT = 2.2369362921;
