import { distanceBetween, hasPosition, type LatLng } from '../../lib/geo.ts';
import type { Warning } from '../../lib/hazards/warnings.ts';
import type { Reported, WayLeft } from '../../lib/route/way-ahead.ts';

export interface NearbyHazardReport extends Reported {
  _id: string;
  type: string;
  distanceMeters?: number;
  streetName?: string;
  /** Set once somebody else has seen it. */
  lastConfirmedAt?: string | null;
  lastSeenAt?: string | null;
  weight?: number;
  imageBase64?: string;
  imageUrl?: string | null;
}

/** A report that the driver comes to. */
export interface Approach {
  report: NearbyHazardReport;
  hazard: Warning;
  /** Where the driver was when the service told its distance. */
  from: LatLng;
  /** Left to it; null while it doesn't lie on the way, NaN where nobody knows. */
  metres: number | null;
  passedAt?: number;
}

/** Farther off the road may still turn. */
const FAR_M = 1000;
/** Who was so near and now isn't on the way there any more has passed it. */
const PASSED_M = 150;
/** So long after passing it a driver still knows what was there. */
const ASKED_MS = 15_000;
/** The next hazard needs the card by then. */
const SOON_S = 10;

/** How far a report still is that tells no place; null once the driver has passed it. */
function metresLeft(metres: number | undefined, from: LatLng, here: LatLng): number | null {
  if (!metres) return Number.NaN;
  const left = metres - distanceBetween(from.lat, from.lng, here.lat, here.lng);
  return left > 0 ? left : null;
}

function leftTo({ report, from }: Approach, here: LatLng, left: WayLeft, withinM: number): number | null {
  const byWay = left(report, withinM);
  if (hasPosition(report)) return byWay;
  const metres = metresLeft(report.distanceMeters, from, here);
  return byWay === null && (metres ?? 0) < FAR_M ? null : metres;
}

/** What is left to each of them for a driver who is here now. Those that have been passed for a while are forgotten. */
export function approachesAt(approaches: Approach[], here: LatLng, left: WayLeft, withinM: number, now: number): Approach[] {
  return approaches
    .map((approach) => {
      if (approach.passedAt) return approach;
      const metres = leftTo(approach, here, left, withinM);
      const isPassed = metres === null && approach.metres !== null && approach.metres < PASSED_M;
      return { ...approach, metres, ...(isPassed && { passedAt: now }) };
    })
    .filter(({ passedAt }) => !passedAt || now - passedAt < ASKED_MS);
}

/** The hazard that concerns the driver: the one that is being passed, until another one is close; else the next. */
export function nearest(approaches: Approach[], mps: number): Approach | undefined {
  // None are left to one that is being passed.
  const metresTo = ({ metres }: Approach) => (Number.isNaN(metres) ? Infinity : (metres ?? Infinity));
  const ahead = approaches.filter(({ metres, passedAt }) => metres !== null && !passedAt).sort((a, b) => metresTo(a) - metresTo(b))[0];
  const passed = approaches.findLast(({ passedAt }) => passedAt);
  return passed && !(ahead && metresTo(ahead) < SOON_S * mps) ? passed : ahead;
}
