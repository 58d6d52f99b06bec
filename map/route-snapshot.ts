/*
 * Boils down what several sources say of the drive to one `RouteSnapshot` that the surface switch
 * can judge without asking whether a source was there. For most values the sources are tried in a
 * fixed order and the first usable one wins. What nobody knows becomes an empty list, null, 0 or
 * Infinity. It reads only what it is given and changes none of it.
 */
import type { KT2 } from '../browser/kt2.ts';
import { distanceBetween, type LatLng } from '../lib/geo.ts';
import type { NavRecord, RouteBridgeRecord } from '../lib/route/followed-route.ts';
import type { GuidanceTick } from '../lib/guidance/guidance-packet.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import { MPH_PER_MPS_EXACT } from '../lib/units.ts';

/** What the page knows of the drive. Any of it may be missing. */
export interface DriveSources {
  route?: Partial<RouteBridgeRecord> & { distanceToManeuverM?: number };
  currentStep?: RouteStep | null;
  nav?: Partial<NavRecord>;
  shared: KT2;
  /** The latest guidance; it may be older than the fix. */
  guidance: Partial<GuidanceTick> | null;
  isMarkedActive: boolean;
}

export interface RouteSnapshot {
  raw: Partial<RouteBridgeRecord>;
  active: boolean;
  steps: RouteStep[];
  idx: number;
  step: RouteStep | null;
  gps: LatLng | null;
  mph: number;
  /** On a highway, or about to join or leave one. */
  highIntent: boolean;
  /** Infinity when nobody knows. */
  distanceToManeuverM: number;
  distanceSource: string;
  /** Where the current maneuver is. */
  currentLoc: LatLng | null;
}

export function takeSnapshot({ route = {}, currentStep, nav, shared, guidance, isMarkedActive }: DriveSources): RouteSnapshot {
  // `??` passes over missing lists only: an empty `routeSteps` still wins over a filled `steps`.
  const steps = route.routeSteps ?? route.steps ?? nav?.steps ?? [];
  const index = route.currentStepIndex ?? route.stepIndex ?? guidance?.stepIndex ?? nav?.stepIndex ?? 0;
  // With 5 steps, index 7 becomes 4 and -1 becomes 0; NaN becomes 0 too. Without steps the upper
  // limit is -1, which the outer `max` lifts to 0, and the step is then null.
  const idx = Math.max(0, Math.min(steps.length - 1, Math.floor(index) || 0));
  // A current step without a maneuver gives way to the one at `idx`. One that has a maneuver is
  // taken as it is, even if it isn't the step at `idx`.
  const step = (currentStep?.maneuver ? currentStep : steps[idx]) ?? null;
  const gps = shared.gpsPosition ?? shared.displayPosition ?? shared.rawGpsPosition ?? null;
  const mph = readMph(shared.currentSpeedMph, gps);
  const currentLoc = stepLocation(step);

  // `!= null` also catches undefined, while a lower bound of 0 still counts. With only a lower
  // bound known, every measured distance is dropped and the result is Infinity from `none`.
  const isUnknown = guidance?.weakSignal?.atLeastM != null;
  const distances: Array<[source: string, metres: number | undefined]> = isUnknown ? [] : [
    ['KT2._distanceToManeuverM', shared._distanceToManeuverM],
    ['kt:guidance:tick', guidance?.distanceToManeuverM],
    ['routeGet', route.distanceToManeuverM],
    ['gps-to-step-location', metresBetween(gps, currentLoc)],
  ];
  // A distance of 0 is a real answer. Infinity from `metresBetween` is not finite, so it ends as
  // `none` rather than as a distance to the step.
  const [distanceSource, distanceToManeuverM = Infinity] = distances.find(([, metres]) => Number.isFinite(metres)) ?? ['none'];

  return {
    raw: route,
    active: Boolean(route.active || route.routeActive || nav?.active || shared.ktRouteActive || isMarkedActive),
    steps,
    idx,
    step,
    gps,
    mph,
    highIntent: mph >= HIGHWAY_MPH || isHighwayStep(step),
    distanceToManeuverM,
    distanceSource,
    currentLoc,
  };
}

/** A position's own speed up to this is taken as metres per second. */
const FASTEST_MPS = 45;

/**
 * Any finite speed in miles per hour goes first, even 0. Only without one does the position's own
 * `speed` count: 20 is read as metres per second and gives about 44.7, while 50 is above the limit
 * and stays 50.
 */
function readMph(published: number | undefined, gps: { speedMph?: number; speed?: number } | null): number {
  const mph = [published, gps?.speedMph].find((speed) => Number.isFinite(speed));
  if (mph !== undefined) return Math.max(0, mph);
  const speed = gps?.speed;
  if (speed === undefined || !Number.isFinite(speed)) return 0;
  return speed >= 0 && speed <= FASTEST_MPS ? speed * MPH_PER_MPS_EXACT : speed;
}

const HIGHWAY_MPH = 45;
/**
 * The last alternative finds road numbers such as `I-95`, `I 95` and `i95`.
 */
const HIGHWAY_WORDS = /highway|freeway|interstate|ramp|merge|exit|motorway|i[-\s]?\d/i;

function isHighwayStep(step: RouteStep | null): boolean {
  const { type, modifier, instruction } = step?.maneuver ?? {};
  return [type, modifier, instruction, step?.name, step?.ref].some((text) => HIGHWAY_WORDS.test(text ?? ''));
}

export function stepLocation(step: RouteStep | null | undefined): LatLng | null {
  // The location lists longitude before latitude.
  const location = step?.maneuver?.location;
  return location ? { lng: Number(location[0]), lat: Number(location[1]) } : null;
}

/** Infinity when either place is unknown. */
export function metresBetween(a: LatLng | null, b: LatLng | null): number {
  // NaN stands for a missing place, so one check covers that and a distance that can't be
  // computed.
  const metres = a && b ? distanceBetween(a.lat, a.lng, b.lat, b.lng) : NaN;
  return Number.isFinite(metres) ? metres : Infinity;
}
