import { WEAK_GPS } from '../../lib/distance-text.ts';
import { clockTime } from '../../lib/figures.ts';
import { bannerInstruction } from '../../lib/guidance/maneuver-wording.ts';
import { arrowOf, type Arrows, maneuverType, type RouteStep } from '../../lib/route/route-step.ts';
import { FEET_PER_METRE, METRES_PER_MILE } from '../../lib/units.ts';

/** Miles without a unit. */
export function formatMi(metres: number): string {
  const miles = metres / METRES_PER_MILE;
  return miles.toFixed(miles >= 10 ? 0 : miles >= 1 ? 1 : 2);
}

export const formatMin = (minutes: number): string => String(Math.max(0, Math.round(minutes)));

const MILES_FROM_FT = 900;

export function formatFtMi(metres: number): string {
  if (metres === Infinity) return WEAK_GPS;
  const feet = metres * FEET_PER_METRE;
  return feet < MILES_FROM_FT ? `${Math.round(feet / 50) * 50} ft` : `${(metres / METRES_PER_MILE).toFixed(1)} mi`;
}

/** Local time of day with two digits each. */
export function formatArrival(eta: string | number | null | undefined): string {
  const time = new Date(eta ?? Number.NaN);
  return Number.isNaN(time.getTime()) ? '--:--' : clockTime(time);
}

/** The share of the way that is done, in percent. */
export function progressPercent(distance: number, remaining = distance): number {
  return distance > 0 ? Math.min(100, (Math.max(0, distance - remaining) / distance) * 100) : 0;
}

const ICONS: Arrows = {
  uturn: '⤴',
  'sharp left': '↩',
  left: '↰',
  'slight left': '↖',
  straight: '↑',
  'slight right': '↗',
  right: '↱',
  'sharp right': '↪',
};

export interface ShownManeuver {
  instruction: string;
  /** Metres. */
  distance: number;
  icon: string;
  /** Whoever sets out has no way to go until then. */
  isStart?: boolean;
}

/** From here on the next maneuver itself is shown; before it, the road to stay on. */
export const HEADSUP_M = 800;

interface Following {
  steps: RouteStep[];
  index: number;
  /** By road, to the step's maneuver. */
  metres: number | undefined;
  roadName: string | undefined;
}

/** Names may change on the way to a maneuver: the step whose road holds so many metres before it. */
function roadAt({ steps, index }: Pick<Following, 'steps' | 'index'>, metres: number): number {
  let left = metres;
  let road = index - 1;
  while (road > 0 && left > (steps[road]!.distance ?? 0)) {
    left -= steps[road]!.distance ?? 0;
    road -= 1;
  }
  return road;
}

/** Country roads often have a number alone. */
const nameOf = (step: RouteStep | undefined) => step?.name || step?.ref;

export function shownManeuver({ steps, index, metres, roadName }: Following): ShownManeuver | null {
  const step = steps[index];
  if (!step) return null;
  const distance = metres ?? step.distance ?? 0;
  // With a weak signal nobody knows how far it is, and the turn may be near.
  if (distance <= HEADSUP_M || distance === Infinity) {
    return { instruction: bannerInstruction(step, steps[index + 1]), distance, icon: arrowOf(step, ICONS), isStart: maneuverType(step) === 'depart' };
  }
  // For a moment after a turn the phone still names the road that was left.
  const at = roadAt({ steps, index }, distance);
  const isLeft = roadName === nameOf(steps[at - 1]);
  const road = (!isLeft && roadName) || nameOf(steps[at] ?? step) || 'current road';
  return { instruction: `Continue on ${road} for ${formatFtMi(distance)}`, distance, icon: ICONS.straight };
}
