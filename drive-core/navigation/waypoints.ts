import { byId } from '../../browser/dom.ts';
import type { LatLng } from '../../lib/geo.ts';
import type { FeatureStep } from '../state/route.ts';
import { cleanStreet, type Maneuver, maneuverAt, streetFromInstruction, type Waypoint, waypointsOf } from './waypoint.ts';

/** The waypoints of the route that is being driven. */
export const waypoints = {
  _wps: [] as Waypoint[],
  _idx: 0,
  _steps: [] as FeatureStep[],
  init(coords: readonly LatLng[], steps: ReadonlyArray<FeatureStep | null>): void {
    waypoints._steps = steps.filter((step) => step !== null);
    waypoints._wps = waypointsOf(coords, waypoints._steps);
    waypoints._idx = 0;
  },
  current: (): Waypoint | null => waypoints._wps[waypoints._idx] ?? null,
  next: (): Waypoint | null => waypoints._wps[waypoints._idx + 1] ?? null,
  cleanStreet,
  streetFromInstruction,
  setTop(text?: string): void {
    const field = byId<HTMLInputElement>('search');
    if (!field) return;
    field.value = text ?? '';
    field.readOnly = true;
  },
  unlockTop: (): void => byId('search')?.removeAttribute('readonly'),
};

export type Waypoints = typeof waypoints;

/** What the driver has to do next; null without a route. */
export const maneuverAhead = (): Maneuver | null => maneuverAt(waypoints._wps, waypoints._idx);

export function installWaypoints(): void {
  window.KTWaypoints = waypoints;
}
