import { bearingBetween, distanceBetween, type LatLng } from './geo.ts';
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

/** A reading of whatever quality, null where the phone told nothing: a fix itself then has no speed, and goes north. */
export interface PhoneReading {
  readonly lat: number;
  readonly lng: number;
  /** Exact miles per hour. */
  readonly speed: number | null;
  readonly heading: number | null;
  readonly accuracy: number;
  readonly ts: number;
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

export function toReading(reading: GpsReading, ts: number): PhoneReading {
  const { speed, heading } = reading;
  return {
    lat: Number(reading.latitude),
    lng: Number(reading.longitude),
    speed: isTold(speed) ? Number(speed) * MPH_PER_MPS : null,
    heading: isTold(heading) ? Number(heading) : null,
    accuracy: Number(reading.accuracy) || 999,
    ts,
  };
}

/** A weaker reading doesn't show a place, only where the driver may be. */
export const SHARP_M = 20;

/** So long back a place still tells how fast the driver is; longer than from one reading to the next, which may jump. */
const MOTION_MS = 3500;
const STANDING_M = 3;
const COURSE_FROM_M = 8;
/** Faster than any car: the phone has only found a better position. */
const LEAP_MPS = 70;

/** Some phones tell no speed or course. Both then follow from the last places. */
export function withMotion(fix: GpsFix, reading: GpsReading, before: GpsFix[]): GpsFix {
  const from = before.find(({ ts }) => fix.ts - ts <= MOTION_MS && ts < fix.ts);
  if (!from || (isTold(reading.speed) && isTold(reading.heading))) return fix;
  const metres = distanceBetween(from.lat, from.lng, fix.lat, fix.lng);
  const mps = (metres * 1000) / (fix.ts - from.ts);
  if (metres < STANDING_M || mps > LEAP_MPS) return fix;
  return {
    ...fix,
    speed: isTold(reading.speed) ? fix.speed : Math.round(mps * MPH_PER_MPS),
    heading: isTold(reading.heading) || metres < COURSE_FROM_M ? fix.heading : bearingBetween(from.lat, from.lng, fix.lat, fix.lng),
  };
}

/** The last good place, which may be an hour old, until a weaker reading shows that the driver is there no more. */
export function surestPlace<T extends LatLng>(fix: T | undefined, newest: (T & { accuracy: number }) | undefined): T | undefined {
  if (!fix || !newest) return fix ?? newest;
  return distanceBetween(fix.lat, fix.lng, newest.lat, newest.lng) > newest.accuracy ? newest : fix;
}

const isTold = (value: number | null | undefined) => value !== null && Number.isFinite(Number(value));

/** A fix's own speed in miles per hour, under whichever name it has one. */
export function mphOf({ speedMph, speedMps = Number.NaN, speed }: AnyFix): number | undefined {
  return [speedMph, speedMps * MPH_PER_MPS_EXACT, speed].find((mph) => Number.isFinite(mph));
}

/** Weak readings are dropped, but any reading is better than none while no position is known. */
export function isAccurateEnough(fix: Pick<GpsFix, 'speed' | 'accuracy'>, positionKnown: boolean): boolean {
  return !positionKnown || fix.accuracy <= (fix.speed > MOVING_MPH ? LIMIT_MOVING_M : LIMIT_SLOW_M);
}
