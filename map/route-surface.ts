import type { LatLng } from '../lib/geo.ts';
import type { GuidanceTick } from '../lib/guidance/guidance-packet.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import { MPH_PER_MPS_EXACT } from '../lib/units.ts';
import type { DriversChoice } from '../browser/drivers-choice.ts';
import { metresBetween, type RouteSnapshot, stepLocation } from './route-snapshot.ts';
import type { Surface } from './surface.ts';

/** Published, and read at run time. Metres and ms. */
export const CONFIG = {
  reachedManeuverM: 35,
  cityChainM: 250,
  highwayChainM: 400,
  tickMinMs: 350,
  fallbackTickMs: 850,
  // Limits of an earlier rule, still published; the distances of today's stand in the table below.
  minEnterM: 45,
  cityEnterMaxM: 170,
  fastEnterMaxM: 260,
  highwayEnterMaxM: 380,
  minExitM: 50,
  cityExitMaxM: 90,
  highwayExitMaxM: 140,
};

/** How far before a maneuver the map comes in, and how far behind it the Eye returns. The first fitting row counts. */
const DISTANCES = [
  { highway: true, fromMph: 55, enterM: 805, exitM: 160 },
  { highway: true, fromMph: 0, enterM: 402, exitM: 120 },
  { highway: false, fromMph: 35, enterM: 800, exitM: 120 },
  { highway: false, fromMph: 0, enterM: 300, exitM: 75 },
];

type Pace = Pick<RouteSnapshot, 'mph' | 'highIntent'>;

export function switchDistances({ mph, highIntent }: Pace): { enterM: number; exitM: number } {
  return DISTANCES.find(({ highway, fromMph }) => highway === highIntent && Math.max(0, mph) >= fromMph)!;
}

const REACHED_SECONDS = 1.5;
const REACHED_MIN_M = 18;

/** So near to a maneuver the driver counts as having been there. */
export function reachedDistance(mph: number): number {
  const metres = Math.max(REACHED_MIN_M, (REACHED_SECONDS * mph) / MPH_PER_MPS_EXACT);
  return Math.round(Math.min(CONFIG.reachedManeuverM, metres));
}

/** The map stays through a maneuver and those that follow it closely. */
export interface MapHold {
  dynamicMap: boolean;
  clusterStartIndex: number | null;
  clusterEndIndex: number | null;
  clusterEndLoc: LatLng | null;
  /** The nearest that the driver has come to the end of the chain. */
  minDistanceToClusterEndM: number;
}

export const NO_HOLD: MapHold = {
  dynamicMap: false,
  clusterStartIndex: null,
  clusterEndIndex: null,
  clusterEndLoc: null,
  minDistanceToClusterEndM: Infinity,
};

export interface SwitchState extends MapHold {
  lastRouteActive: boolean;
  lastTickAt: number;
  lastGuidance: GuidanceTick | null;
  lastAppliedSurface: Surface | null;
  lastReason: string;
  lastDebug: SwitchDebug | null;
}

export interface Decision {
  /** The outcome, as the debug record names it. */
  outcome: string;
  hold: MapHold;
  /** Absent when the surface stays as it is. */
  show?: { surface: Surface; reason: string };
}

/** What the driver chose comes before what the page would show. */
export function keepChoice(decision: Decision, choice: DriversChoice | null): Decision {
  const isKept = choice?.surface === 'map' || choice?.isThroughTurn;
  return decision.show && isKept ? { ...decision, show: { surface: choice.surface, reason: 'chosen-by-driver' } } : decision;
}

/** Whether the maneuvers that the map was held for lie behind. The start of a route isn't one to the driver. */
export function isTurnBehind({ steps }: RouteSnapshot, before: MapHold, { hold }: Decision): boolean {
  const isStart = steps[before.clusterEndIndex ?? -1]?.maneuver?.type === 'depart';
  return before.dynamicMap && !isStart && hold.clusterEndLoc !== before.clusterEndLoc;
}

/** Cruising shows the Eye; the map comes in for the maneuvers and stays until the last of a chain lies behind. */
export function chooseSurface(route: RouteSnapshot, hold: MapHold, eyeAllowed: boolean): Decision {
  if (!route.active || route.steps.length === 0) return { outcome: 'inactive/no-steps', hold: NO_HOLD };
  const metres = route.distanceToManeuverM;
  if (!Number.isFinite(metres)) return { outcome: 'waiting-distance', hold };
  const { enterM, exitM } = switchDistances(route);

  const enterWindow = (): Decision => {
    const reason = `speed-aware-action-window-${Math.round(metres)}m-enter-${enterM}m`;
    return { ...enterMapHold(route, reason), outcome: 'entered-map-action-window' };
  };

  if (!hold.dynamicMap) {
    if (metres <= enterM) return enterWindow();
    const reason = eyeAllowed ? 'route-cruise-eye-speed-aware' : 'power-save-route-cruise-map-below-60';
    return { outcome: reason, hold, show: { surface: eyeAllowed ? 'eye' : 'map', reason } };
  }

  const toEnd = metresBetween(route.gps, hold.clusterEndLoc);
  const nearest = Math.min(hold.minDistanceToClusterEndM, toEnd);
  const isNextStep = route.idx > (hold.clusterEndIndex ?? Infinity);
  const isPast = nearest <= reachedDistance(route.mph) || isNextStep;
  if (isPast && toEnd >= exitM && toEnd < Infinity) {
    // Between two maneuvers so close the Eye would only flash up.
    if (isNextStep && metres <= enterM) return enterWindow();
    return { ...exitToEye(eyeAllowed, `past-final-chain-speed-aware-${exitM}m`), outcome: 'exit-to-eye-after-chain' };
  }
  const reason = 'holding-map-through-chain';
  return { outcome: reason, hold: { ...hold, minDistanceToClusterEndM: nearest }, show: { surface: 'map', reason } };
}

export function enterMapHold(route: RouteSnapshot, reason: string): Decision {
  const end = chainEnd(route.steps, route.idx, route.highIntent ? CONFIG.highwayChainM : CONFIG.cityChainM);
  const clusterEndLoc = stepLocation(route.steps[end]) ?? route.currentLoc;
  return {
    outcome: reason,
    hold: {
      dynamicMap: true,
      clusterStartIndex: route.idx,
      clusterEndIndex: end,
      clusterEndLoc,
      minDistanceToClusterEndM: metresBetween(route.gps, clusterEndLoc),
    },
    show: { surface: 'map', reason: `${reason}:cluster_${route.idx}_${end}` },
  };
}

export function exitToEye(eyeAllowed: boolean, reason: string): Decision {
  return {
    outcome: reason,
    hold: NO_HOLD,
    show: eyeAllowed ? { surface: 'eye', reason } : { surface: 'map', reason: `power-save-map-after-${reason}` },
  };
}

/** The last of the maneuvers that lie within the radius of the one before them. */
function chainEnd(steps: RouteStep[], start: number, radius: number): number {
  let end = start;
  while (metresBetween(stepLocation(steps[end]), stepLocation(steps[end + 1])) <= radius) end++;
  return end;
}

/** A check's view of the drive, for whoever wonders why a surface is shown. */
export function debugRecord(route: RouteSnapshot, hold: MapHold, surface: Surface, eyeAllowed: boolean, reason: string) {
  const rounded = (metres: number) => (Number.isFinite(metres) ? Math.round(metres) : null);
  const { enterM, exitM } = switchDistances(route);
  return {
    active: route.active,
    routeSource: route.raw.source ?? (route.active ? 'KTNav-direct' : 'unknown'),
    surface,
    dynamicMap: hold.dynamicMap,
    idx: route.idx,
    steps: route.steps.length,
    distM: rounded(route.distanceToManeuverM),
    distSource: route.distanceSource,
    mph: Math.round(route.mph),
    highIntent: route.highIntent,
    ...(route.active && { enterM, exitM, reachedM: reachedDistance(route.mph) }),
    chainEnd: hold.clusterEndIndex,
    minEndM: rounded(hold.minDistanceToClusterEndM),
    autoEyeAllowed: eyeAllowed,
    reason,
  };
}

export type SwitchDebug = ReturnType<typeof debugRecord>;
