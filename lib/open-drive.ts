import { type LatLng, pointAt } from './geo.ts';
import { own } from './own.ts';
import type { RouteOption } from './route/route-option.ts';
import type { SelectedRoute } from './route/route-record.ts';
import type { RouteStep } from './route/route-step.ts';
import { METRES_PER_MILE } from './units.ts';

export const OPEN_DRIVE_KEY = 'kt_open_drive_state_v1';

export interface Mood {
  /** As the preview names it. */
  label: string;
  /** As the route and its destination are named. */
  startName: string;
  /** The route type that suits the mood. */
  wants: string;
  mph: number;
}

const MOODS: Record<string, Mood> = {
  mommy: { label: 'Mommy Route', startName: 'Mommy Route', wants: 'recommended', mph: 25 },
  scenic: { label: 'Scenic', startName: 'Scenic Route', wants: 'scenic', mph: 32 },
  calm: { label: 'Calm', startName: 'Calm Drive', wants: 'avoid_tolls', mph: 25 },
  adventure: { label: 'Adventure', startName: 'Adventure Drive', wants: 'fastest', mph: 40 },
  night: { label: 'Night Cruise', startName: 'Night Cruise', wants: 'recommended', mph: 32 },
  loop: { label: 'Loop Drive', startName: 'Loop Drive', wants: 'scenic', mph: 32 },
};

export const moodOf = (name: string): Mood | undefined => own(MOODS, name);

/** Where an open drive ends. Its destination is named after the drive, and has this in place of an address. */
export const DRIVE_END = { loop: 'Return to start', wayBack: 'Open Drive start point', elsewhere: 'Open Drive' } as const;

/** The place that a driver has come to, as they are told. */
export function placeReached({ name, address }: { name?: string; address?: string }): string {
  if (address === DRIVE_END.loop || address === DRIVE_END.wayBack) return 'your starting point';
  return (address !== DRIVE_END.elsewhere && name) || 'your destination';
}

const DEFAULT_MPH = 32;
const DEFAULT_WANTS = 'recommended';
const DEFAULT_MINUTES = 30;
const LEAST_M = 800;

/** The point that half the drive's time reaches at the mood's speed, on a bearing of 0 to 360 degrees. */
export function targetPoint(from: LatLng, minutes: number, mood: string, bearing: number): LatLng {
  const miles = ((moodOf(mood)?.mph ?? DEFAULT_MPH) * ((minutes || DEFAULT_MINUTES) / 2)) / 60;
  return pointAt(from.lat, from.lng, bearing, Math.max(LEAST_M, miles * METRES_PER_MILE));
}

export function optionFor(mood: string, options: RouteOption[]): RouteOption | undefined {
  const wants = moodOf(mood)?.wants ?? DEFAULT_WANTS;
  return options.find((option) => option.routeType === wants) ?? options[0];
}

/** "4.2 mi", or "150 m" for the shortest routes. */
export function milesText(metres: number): string {
  const miles = metres / METRES_PER_MILE;
  return miles < 0.1 ? `${Math.round(metres)} m` : `${miles.toFixed(1)} mi`;
}

/** The route as the Open Drive page remembers it, with the whole option. */
export function summarize(option: RouteOption, mood: string) {
  return {
    name: moodOf(mood)?.startName || option.personality || 'Open Drive',
    duration: Math.round((option.durationSeconds ?? 0) / 60),
    distance: milesText(option.distanceMeters ?? 0),
    geometry: option.geometry,
    provider: option.provider || 'osrm',
    type: option.routeType || 'open_drive',
  };
}

/** The route as it is handed to the map page. */
export function handOver(option: RouteOption, mood: string): SelectedRoute {
  const plain = (option.steps ?? []).map((step): RouteStep & { distanceMeters: number } => ({
    maneuver: step.maneuver ?? null,
    name: step.name ?? '',
    distance: step.distance ?? 0,
    distanceMeters: step.distance ?? 0,
    duration: step.duration ?? 0,
    // Without these a ramp leads nowhere, and every road is driven on the right.
    ref: step.ref,
    exits: step.exits,
    destinations: step.destinations,
    driving_side: step.driving_side,
    mode: step.mode,
  }));
  return {
    ...summarize(option, mood),
    distanceMeters: option.distanceMeters ?? 0,
    durationSeconds: option.durationSeconds ?? 0,
    steps: plain.map((step) => ({ ...step, geometry: null })),
    raw: { steps: plain },
  };
}
