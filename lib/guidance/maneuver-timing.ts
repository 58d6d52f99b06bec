import { MPH_PER_MPS } from '../units.ts';

/** So many seconds before a maneuver the banner changes and the voice calls it: on fast roads that is earlier in metres. */
export const CALLED_S = { due: 12, near: 55, far: 120 } as const;

/** Whoever stands or crawls will drive on, so nobody is farther from a maneuver than at this speed. */
const LEAST_MPS = 10 / MPH_PER_MPS;

/** Metres per second by which the time to a maneuver is told. */
export const paceTo = (mph: number): number => Math.max(mph / MPH_PER_MPS, LEAST_MPS);
