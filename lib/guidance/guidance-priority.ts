/** A lower number outranks a higher one. */
export const PRIORITY = { EMERGENCY: 1, HAZARD: 2, MANEUVER: 3, REROUTE: 4, SPEED_LIMIT: 5, ROAD_AWARE: 6, SOCIAL: 7 } as const;
