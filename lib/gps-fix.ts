import { MPH_PER_MPS, MPH_PER_MPS_EXACT } from './units.ts';

/** One accepted position of the driver. Shared by everyone who listens, so never changed after publication. */
export interface GpsFix {
  readonly lat: number;
  readonly lng: number;
  /** Whole miles per hour. */
  readonly speed: number;
  /** Degrees clockwise from north; not-a-number when the device gave no heading value at all. */
  readonly heading: number;
  /** Metres; 999 when the device gave none. */
  readonly accuracy: number;
  /** When the page processed the reading, in ms. */
  readonly ts: number;
}

/** The second feed's record: exact, unfiltered, null where the device gave nothing. */
export interface LiveGpsRecord {
  readonly lat: number;
  readonly lng: number;
  readonly heading: number | null;
  readonly bearing: number | null;
  /** Exact miles per hour; the same as `speedMph`. */
  readonly speed: number;
  readonly speedMps: number;
  readonly speedMph: number;
  readonly accuracy: number | null;
  readonly ts: number;
  readonly source: 'v109_live_gps_bridge';
}

/** What a listener to both feeds may find in a position. */
export interface AnyFix {
  lat?: number;
  lng?: number;
  heading?: number | null;
  /** Miles per hour, as is `speedMph`. */
  speed?: number;
  speedMph?: number;
  speedMps?: number;
  accuracy?: number | null;
}

export type GpsSubscriber = (fix: GpsFix) => void;

/** What the device reports: the fields of the web view's coordinates that a fix is made of. */
export interface GpsReading {
  latitude: number;
  longitude: number;
  speed?: number | null;
  heading?: number | null;
  accuracy?: number | null;
}

const MOVING_MPH = 5;
const LIMIT_MOVING_M = 50;
const LIMIT_SLOW_M = 30;

export function toGpsFix(reading: GpsReading, ts: number): GpsFix {
  return {
    lat: Number(reading.latitude),
    lng: Number(reading.longitude),
    speed: Math.round((Number(reading.speed) || 0) * MPH_PER_MPS),
    heading: Number(reading.heading),
    accuracy: Number(reading.accuracy) || 999,
    ts,
  };
}

/** A fix's own speed in miles per hour, under whichever name it has one. */
export function mphOf({ speedMph, speedMps = Number.NaN, speed }: AnyFix): number | undefined {
  return [speedMph, speedMps * MPH_PER_MPS_EXACT, speed].find((mph) => Number.isFinite(mph));
}

/** Weak readings are dropped, but any reading is better than none while no position is known. */
export function isAccurateEnough(fix: GpsFix, positionKnown: boolean): boolean {
  return !positionKnown || fix.accuracy <= (fix.speed > MOVING_MPH ? LIMIT_MOVING_M : LIMIT_SLOW_M);
}
