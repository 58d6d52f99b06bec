/*
 * Turns the raw distance to a maneuver into a steady countdown, and sets by speed how near counts
 * as there and how early a maneuver is prepared. smoothDistance averages recent fixes, weighted by
 * accuracy, and moves the last value part of the way to that average. Samples and last value
 * belong to one waypoint, so resetForWaypoint drops both when the index changes; otherwise a new
 * countdown would start from the old distance.
 */
import { drive } from '../state/drive.ts';

const MPS_PER_MPH = 0.44704;
const UNKNOWN_M = 999;
const USELESS_M = 65;
const GOOD_M = 50;
const SAMPLES_MS = 5000;
const MOST_SAMPLES = 10;
/** In town the countdown may only creep up again. */
const TOWN_MPS = 8;
const LEAP_M = 14;
const CREEP_M = 3;
const ADVANCE_EVERY_MS = 2500;

interface Sample {
  rawM: number;
  speed: number;
  acc: number;
  t: number;
}

/** So far before a maneuver it is prepared, warned of and done, in metres. */
export interface TimingProfile {
  prepM: number;
  warnM: number;
  executeM: number;
}

const HIGHWAY = /exit|merge|ramp|interstate|highway|freeway|motorway/i;
const SHARP = /sharp|u-?turn/i;

/**
 * Highway words win at any speed: a sharp turn onto a ramp still gets 1609 m of preparation.
 */
function timingFor(text: string | undefined, mps: number): TimingProfile {
  if (mps > 22 || HIGHWAY.test(text ?? '')) return { prepM: 1609, warnM: 457, executeM: 91 };
  if (SHARP.test(text ?? '')) return { prepM: 274, warnM: 137, executeM: 37 };
  if (mps > 12) return { prepM: 213, warnM: 91, executeM: 27 };
  return { prepM: 137, warnM: 61, executeM: 18 };
}

/** By speed: faster than so many metres per second, such a share of the way to the measured distance. */
const blendFor = (mps: number) => (mps < 2 ? 0.16 : mps > 22 ? 0.58 : mps > 12 ? 0.46 : 0.34);
/**
 * A fix accurate to 8 m weighs 1.3, one to 50 m 0.775, and from 92 m on the weight stays at 0.25.
 */
const weightOf = ({ acc }: Sample) => Math.min(1.4, Math.max(0.25, 1.4 - acc / 80));

/** Turns distances that jump from fix to fix into a calm countdown, for display alone. */
export const stability = {
  samples: [] as Sample[],
  lastStableDistanceM: null as number | null,
  lastAdvanceAt: 0,
  lastWpIndex: 0,

  speedMps: (): number => Math.max(0, Number.isFinite(drive.gps.speedMph) ? drive.gps.speedMph * MPS_PER_MPH : 0),
  // Accuracy that is missing or 0 counts as 999 m, so as useless and not as perfect.
  accuracyM: (): number => Math.max(0, drive.gps.accuracy || UNKNOWN_M),
  smoothDistance(rawM: number): number {
    const before = stability.lastStableDistanceM;
    if (!Number.isFinite(rawM) || rawM < 0) return before ?? rawM;
    const [speed, acc, t] = [stability.speedMps(), stability.accuracyM(), Date.now()];
    if (acc > USELESS_M && before !== null) return before;

    stability.samples = [...stability.samples, { rawM, speed, acc, t }].filter((sample) => t - sample.t < SAMPLES_MS).slice(-MOST_SAMPLES);
    const good = stability.samples.filter((sample) => sample.acc <= GOOD_M);
    const counted = good.length ? good : stability.samples;
    const weight = counted.reduce((sum, sample) => sum + weightOf(sample), 0);
    const average = counted.reduce((sum, sample) => sum + sample.rawM * weightOf(sample), 0) / weight;

    // At 10 m/s, 200 m before and an average of 180 m give 200 - 20 * 0.34 = 193.2 m.
    let next = before === null ? average : before + (average - before) * blendFor(speed);
    // At 5 m/s, a rise from 100 m to 117 m becomes 103 m.
    if (before !== null && speed < TOWN_MPS && next > before + LEAP_M) next = before + CREEP_M;
    return (stability.lastStableDistanceM = Math.max(0, next));
  },
  resetForWaypoint(index: number): void {
    if (index === stability.lastWpIndex) return;
    Object.assign(stability, { samples: [], lastStableDistanceM: null, lastWpIndex: index });
  },
  shouldAdvance(index: number, smoothM: number): boolean {
    // The first call for a new index only resets, as smoothM may still stem from the waypoint
    // before.
    if (index !== stability.lastWpIndex) {
      stability.resetForWaypoint(index);
      return false;
    }
    const mps = stability.speedMps();
    const reach = mps > 22 ? 42 : mps > 12 ? 30 : 18;
    const now = Date.now();
    if (smoothM > reach || now - stability.lastAdvanceAt <= ADVANCE_EVERY_MS) return false;
    stability.lastAdvanceAt = now;
    return true;
  },
  timingProfile: (text?: string): TimingProfile => timingFor(text, stability.speedMps()),
};

export function installStability(): void {
  window.KTNavStability = stability;
}
