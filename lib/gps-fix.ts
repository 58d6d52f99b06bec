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

/** Speed is measured from a place so long ago, since from one reading to the next it may jump. */
const MOTION_MS = 3500;
const STANDING_M = 3;
const COURSE_FROM_M = 8;
/** Faster than any car: the phone has only found a better position. */
const LEAP_MPS = 70;

type Seen = LatLng & { ts: number };

/** How fast a phone went to a place, and on which course, by where it was before; null where that tells nothing. */
function motionTo({ lat, lng, ts }: Seen, before: readonly Seen[]): { mph: number; course: number | null } | null {
  const from = before.find((seen) => ts - seen.ts <= MOTION_MS && seen.ts < ts);
  if (!from) return null;
  const metres = distanceBetween(from.lat, from.lng, lat, lng);
  const mps = (metres * 1000) / (ts - from.ts);
  if (mps > LEAP_MPS) return null;
  return { mph: metres < STANDING_M ? 0 : mps * MPH_PER_MPS, course: metres < COURSE_FROM_M ? null : bearingBetween(from.lat, from.lng, lat, lng) };
}

/** Some phones tell no speed or course. Both then follow from the last places. */
export function withMotion(fix: GpsFix, reading: GpsReading, before: GpsFix[]): GpsFix {
  if (isTold(reading.speed) && isTold(reading.heading)) return fix;
  const { mph = 0, course = null } = motionTo(fix, before) ?? {};
  return {
    ...fix,
    speed: isTold(reading.speed) ? fix.speed : Math.round(mph),
    heading: isTold(reading.heading) ? fix.heading : (course ?? fix.heading),
  };
}

/** The same for a reading as the phone told it. */
export function withOwnMotion(reading: PhoneReading, before: readonly PhoneReading[]): PhoneReading {
  const motion = reading.speed === null || reading.heading === null ? motionTo(reading, before) : null;
  return motion ? { ...reading, speed: reading.speed ?? motion.mph, heading: reading.heading ?? motion.course } : reading;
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
