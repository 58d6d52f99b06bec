/** The driver's record as the backend computes it; any field may be missing. */
export interface DriverStats {
  milesDriven?: number;
  totalTrips?: number;
  totalHours?: number;
  driverRating?: number;
  hazardReports?: number;
  driverLevel?: number;
  xpCurrent?: number;
  xpTarget?: number;
  tierName?: string;
}

interface Achievement {
  id: string;
  icon: string;
  label: string;
  /**
   * Any field passes the type, even the textual `tierName`; text that is no number counts as 0 in
   * `progressOf`.
   */
  stat: keyof DriverStats;
  goal: number;
}

/**
 * Two goals may share a counter: `hazardReports` reaches one at 5 and the next at 10.
 */
export const ACHIEVEMENTS: readonly Achievement[] = [
  { id: 'first_trip', icon: '🏁', label: 'First Trip', stat: 'totalTrips', goal: 1 },
  { id: 'road_warrior', icon: '🛣', label: 'Road Warrior', stat: 'milesDriven', goal: 100 },
  { id: 'speed_demon', icon: '⚡', label: 'Speed Demon', stat: 'totalTrips', goal: 10 },
  { id: 'night_owl', icon: '🌙', label: 'Night Owl', stat: 'totalHours', goal: 10 },
  { id: 'explorer', icon: '🗺', label: 'Explorer', stat: 'hazardReports', goal: 5 },
  { id: 'korvel_elite', icon: '👑', label: 'Korvel Elite', stat: 'hazardReports', goal: 10 },
];

/** Whole per cent of a goal, never more than all of it. */
export const percentOf = (value: number, goal: number): number => Math.min(100, Math.round((value / goal) * 100));

/**
 * Only the percentage has a ceiling: 7 reports towards a goal of 5 give a value of 7 and 100 per
 * cent.
 */
export function progressOf({ stat, goal }: Achievement, stats: DriverStats): { value: number; percent: number } {
  // A missing stat becomes NaN, which `||` turns into 0.
  const value = Number(stats[stat]) || 0;
  return { value, percent: percentOf(value, goal) };
}
