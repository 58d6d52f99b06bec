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
  /** What its reporter's word is worth until then. */
  weight?: number;
}

/**
 * What somebody's word is worth of a hazard that nobody else has seen: nothing of whatever else newcomers of one network
 * report around there, for a liar tells more than others do, and double that of who is known to drive.
 */
export const WEIGHT = { further: 0, newcomer: 1, known: 2 };

/** Whoever invents reports is not to talk to drivers all the way. */
const MOST_UNCONFIRMED = 2;
/** What may kill is told even after those. */
const DEADLY = 3;
const FORGOTTEN_MS = 1_800_000;
const MOST_MET = 200;

const isDeadly = ({ type, weight = WEIGHT.newcomer }: Warning) => weight > 0 && KNOWN[kindOf(type)].danger >= DEADLY;
const gravityOf = ({ type, weight = WEIGHT.newcomer }: Warning) => weight * KNOWN[kindOf(type)].danger;
const isNear = (a: Warning, b: Warning) =>
  !hasPosition(a) || !hasPosition(b) || distanceBetween(a.lat, a.lng, b.lat, b.lng) <= METRES_PER_MILE;
const isSame = (a: Warning, b: Warning) => a.id === b.id || (hasPosition(a) && hasPosition(b) && tellsOf(a, b));

/**
 * What a driver has heard of hazards: of each once, however many have reported it, and in a mile of few that only one has.
 * What is graver comes through even after those, and so does each kind of danger to life once: a missing warning costs more
 * than a wrong one, and whoever invents accidents and fires by the dozen silences nobody's ice.
 */
export function hazardWarnings(now = Date.now) {
  const met: Warning[] = [];
  let unconfirmed: Array<{ hazard: Warning; at: number }> = [];
  const isTold = ({ id }: Warning) => unconfirmed.some(({ hazard }) => hazard.id === id);
  const toldBeside = (one: Warning) => unconfirmed.flatMap(({ hazard }) => (hazard.id !== one.id && isNear(hazard, one) ? [hazard] : []));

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
      const told = toldBeside(hazard);
      if (isDeadly(hazard) && !told.some(({ type }) => kindOf(type) === kindOf(hazard.type))) return true;
      const gravity = gravityOf(hazard);
      const graver = ahead().filter((other) => !other.isConfirmed && !isTold(other) && gravityOf(other) > gravity && isNear(other, hazard));
      return told.filter((other) => gravityOf(other) >= gravity).length + graver.length < MOST_UNCONFIRMED;
    },
    /** Whether the driver has heard of so much there already that few words have to do. */
    isOneOfMany: (hazard: Warning): boolean => !hazard.isConfirmed && toldBeside(hazard).length >= MOST_UNCONFIRMED,
    say(hazard: Warning): void {
      if (!hazard.isConfirmed && !isTold(hazard)) unconfirmed.push({ hazard, at: now() });
    },
  };
}
