import { distanceBetween, hasPosition, type LatLng } from '../geo.ts';
import { METRES_PER_MILE } from '../units.ts';
import { kindOf, tellsOf } from './kinds.ts';
import { KNOWN } from './table.ts';

/** A report as drivers are warned of it. Not every service tells where it is. */
export interface Warning extends Partial<LatLng> {
  id: string;
  type?: string;
  headingDeg?: number | null;
  /** Somebody else has seen it, too. */
  isConfirmed: boolean;
}

/** Whoever invents reports is not to talk to drivers all the way. */
const MOST_UNCONFIRMED = 2;
const FORGOTTEN_MS = 1_800_000;
const MOST_MET = 200;

const dangerOf = ({ type }: Warning) => KNOWN[kindOf(type)].danger;
const isNear = (a: Warning, b: Warning) =>
  !hasPosition(a) || !hasPosition(b) || distanceBetween(a.lat, a.lng, b.lat, b.lng) <= METRES_PER_MILE;
const isSame = (a: Warning, b: Warning) => a.id === b.id || (hasPosition(a) && hasPosition(b) && tellsOf(a, b));

/** What a driver has heard of hazards: of each once, however many have reported it, and in a mile of few that only one has. */
export function hazardWarnings(now = Date.now) {
  const met: Warning[] = [];
  let unconfirmed: Array<{ hazard: Warning; at: number }> = [];
  const isTold = ({ id }: Warning) => unconfirmed.some(({ hazard }) => hazard.id === id);

  return {
    /** Under the id of the first report of the same hazard that the page has met. */
    known<T extends Warning>(report: T): T {
      const first = met.find((other) => isSame(other, report));
      if (first) return { ...report, id: first.id };
      met.push(report);
      met.splice(0, met.length - MOST_MET);
      return report;
    },
    /** Whether a driver is to hear of it, knowing what else lies ahead: the gravest come first. */
    isWorthSaying(hazard: Warning, ahead: () => Warning[]): boolean {
      if (hazard.isConfirmed || isTold(hazard)) return true;
      unconfirmed = unconfirmed.filter(({ at }) => now() - at < FORGOTTEN_MS);
      const graver = ahead().filter((other) => !other.isConfirmed && !isTold(other) && dangerOf(other) > dangerOf(hazard));
      return [...unconfirmed.map((told) => told.hazard), ...graver].filter((other) => isNear(other, hazard)).length < MOST_UNCONFIRMED;
    },
    say(hazard: Warning): void {
      if (!hazard.isConfirmed && !isTold(hazard)) unconfirmed.push({ hazard, at: now() });
    },
  };
}
