import { forgetRoute, guidedRoute, preferencesOnTheWay, routeToGuide, storedRoute, storeRoute } from '../../browser/records/route-store.ts';
import type { LatLng, LngLat } from '../../lib/geo.ts';
import { maneuverNumber } from '../../lib/guidance/maneuver-number.ts';
import { followerInstruction, ownWords } from '../../lib/guidance/maneuver-wording.ts';
import { type NewRoute, withNewRoute } from '../../lib/route/new-route.ts';
import { drivenOn, isOver, type LastDriven } from '../../lib/route/parking.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { maneuversAlong } from '../../lib/route/route-place.ts';
import { lengthOf } from '../../lib/route/route-progress.ts';
import { destinationOf, readRoute, type RouteRecord } from '../../lib/route/route-record.ts';
import { roadLabel, type RouteStep } from '../../lib/route/route-step.ts';
import { whereSeenLast } from '../map/last-fix.ts';
import { note } from '../state/diagnostics.ts';
import type { ActiveRoute, DriveDestination, RouteFeature, ToldStep } from '../state/route.ts';
import { cleanStreet } from './feature-step.ts';

/** As the other pages keep a step. */
const toStored = ({ name, distance, duration, maneuver, exits, destinations, driving_side }: ToldStep): RouteStep => ({
  name: cleanStreet(name),
  distance,
  duration,
  maneuver,
  exits,
  destinations,
  driving_side,
});

function fromStored(steps: RouteStep[], points: LngLat[]): ToldStep[] {
  const line = lineOf(points);
  const last = points.length - 1;
  const ends = maneuversAlong(steps, line).map((metres) => {
    const point = metres === null ? -1 : line.along.findIndex((along) => along > metres - 1);
    return point < 0 ? last : point;
  });
  return steps.map((step, i) => {
    const instruction = ownWords(step) || followerInstruction(step, steps[i + 1]);
    return {
      ...step,
      instruction,
      name: roadLabel(step) || '-',
      ref: undefined,
      type: maneuverNumber(step),
      way_points: [ends[i]!, ends[i + 1] ?? last],
      maneuver: { ...step.maneuver, instruction },
    };
  });
}

/** A route of the other pages as this one drives it. */
export const featureOf = ({ points, steps, metres, seconds, via }: NewRoute): RouteFeature => ({
  geometry: { coordinates: points },
  properties: { summary: { distance: metres, duration: seconds }, segments: [{ steps: fromStored(steps, points) }] },
  via,
});

/** The stored drive, if it leads there. */
function driveTo({ lat, lng }: LatLng): RouteRecord | null {
  try {
    const record = storedRoute();
    const to = destinationOf(record?.destination ?? null);
    return record?.active && to?.lat === lat && to.lng === lng ? record : null;
  } catch {
    return null;
  }
}

/** What the driver wants of ways to a place: what they chose when they set out for it may differ from their settings. */
export const preferencesTo = (dest: LatLng) => preferencesOnTheWay(driveTo(dest));

/** Puts the route where every page with a map looks for the one to go on with: a new drive, or a new way on this page's own. */
export function keepDrive({ feature: { via }, geometry, steps, summary: { distance = 0, duration = 0 }, dest }: ActiveRoute, isNew: boolean): void {
  const before = isNew ? driveTo(dest) : guidedRoute();
  if (!isNew && !before) return;
  const stored = steps.map(toStored);
  const { preferences, settings, startedAt } = before ?? {};
  const record = {
    active: true,
    preferences,
    settings,
    destination: dest,
    selectedRoute: { name: dest.name },
    startedAt: isNew ? Date.now() : startedAt,
    isOpenDrive: via && true,
  };
  if (!storeRoute(withNewRoute(record, { points: geometry, steps: stored, metres: distance, seconds: duration, via }))) {
    note('ROUTE', 'This device is out of storage');
  }
}

/** The drive that was under way when the driver left this page, or another one. */
export function keptDrive(): { feature: RouteFeature; dest: DriveDestination; lastDriven: LastDriven | null } | null {
  try {
    const record = routeToGuide();
    const route = record?.active ? readRoute(record) : null;
    const dest = destinationOf(route?.destination ?? null);
    if (!route || !dest?.lat || !dest.lng) return null;
    const seen = whereSeenLast();
    const line = lineOf(route.points);
    if (isOver(record!, dest, seen, Date.now(), line)) {
      forgetRoute();
      return null;
    }
    const metres = record!.selectedRoute!.distanceMeters || lengthOf(line);
    return { feature: featureOf({ ...route, metres, via: record!.via }), dest, lastDriven: drivenOn(record!, seen) };
  } catch (error) {
    note('ROUTE', "The saved route can't be read", { error: String(error) });
    return null;
  }
}
