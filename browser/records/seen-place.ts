import { hasPosition, type LatLng } from '../../lib/geo.ts';
import { type AnyFix, mphOf } from '../../lib/gps-fix.ts';
import { MPH_PER_MPS_EXACT } from '../../lib/units.ts';
import { kt2 } from '../kt2.ts';

/** Where the driver was when something was seen; unknown values are null. */
export interface ReportPlace {
  lat: number | null;
  lng: number | null;
  heading: number | null;
  speedMph: number | null;
}

export type TimedFix = AnyFix & { ts?: number };

/** Others still find a hazard that is off by this much. */
const USABLE_M = 150;
/** A phone that tells no accuracy, which the map's fixes write as 999, is taken to be off by this. */
const UNTOLD = 999;
const UNTOLD_M = 100;
/** Later readings say nothing any more of where the driver was. */
const LOOK_FOR_MS = 60_000;

/** How far off a reading may be for a moment: as far as it was itself, and as far as the driver went in between. */
function errorAt(fix: TimedFix, moment: number, mph: number): number {
  const mps = mph / MPH_PER_MPS_EXACT;
  const metres = fix.accuracy && fix.accuracy !== UNTOLD ? fix.accuracy : UNTOLD_M;
  return metres + (mps * Math.abs(moment - (fix.ts ?? moment))) / 1000;
}

/** Of several readings the one that says best where the driver was at a moment, or null when none is of use. */
export function bestFix(fixes: Array<TimedFix | null | undefined>, moment: number, leastMph = 0): (TimedFix & LatLng) | null {
  const known = fixes.filter(hasPosition);
  // Who waits at a light now drove there from somewhere.
  const mph = fastest(known, leastMph);
  const error = (fix: TimedFix) => errorAt(fix, moment, mph);
  return known.filter((fix) => error(fix) <= USABLE_M).sort((a, b) => error(a) - error(b))[0] ?? null;
}

const fastest = (fixes: TimedFix[], leastMph: number) => Math.max(leastMph, ...fixes.map((fix) => mphOf(fix) ?? 0));

export function placeOf(fix: TimedFix | null | undefined): ReportPlace {
  return { lat: fix?.lat || null, lng: fix?.lng || null, heading: fix?.heading || null, speedMph: (fix && mphOf(fix)) ?? null };
}

/** Also the latest weak readings, which the map drops: here they are better than none. */
const latest = (): Array<TimedFix | null | undefined> => [kt2().gpsPosition, weakReading(), (window as { KT_LATEST_GPS?: TimedFix }).KT_LATEST_GPS];

function weakReading(): TimedFix | undefined {
  const { newestReading } = kt2();
  return newestReading && { ...newestReading, speed: newestReading.speed ?? Number.NaN };
}

/** Notes where the driver is now. With a weak signal, one of the next readings may tell it better. */
export function notePlace(moment = Date.now()): () => ReportPlace {
  let best = bestFix(latest(), moment);
  let mph = 0;
  const look = ({ detail }: CustomEvent<TimedFix>) => {
    mph = fastest([detail], mph);
    best = bestFix([best, detail], moment, mph) ?? best;
    if (Date.now() - moment > LOOK_FOR_MS) window.removeEventListener('kt:gps', look);
  };
  window.addEventListener('kt:gps', look);
  return () => placeOf(best);
}

/** The driver's latest position, for whoever reports something at once. */
export const seenNow = () => bestFix(latest(), Date.now());
