import { kt2 } from '../../browser/kt2.ts';
import { whereLeft } from '../../browser/position.ts';
import { guideInOneTab } from '../../browser/page/driven-tab.ts';
import { forgetRoute, guidedRoute, routeToGuide, storeRoute } from '../../browser/records/route-store.ts';
import { findWayAnew } from '../../browser/way-anew.ts';
import { placesOf } from '../../lib/route/joined-route.ts';
import { drivenOn, isOver } from '../../lib/route/parking.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { slimStep } from '../../lib/route/route-option.ts';
import { begunAt, isSettingOut, readRoute, type RouteRecord } from '../../lib/route/route-record.ts';
import { goOnFrom } from './route-follower.ts';

const PROGRESS_EVERY_MS = 1000;

/**
 * The drive as the main map page would guide along it, if the driver went there now. It stays the same drive on another
 * way and after a reload: `before` tells when it began, and what was wished for it then.
 */
function recordOfDrive(before: RouteRecord | null): RouteRecord {
  const { _searchFetchedRoutes: choice } = kt2();
  const { destination, routeSteps, routeGeometry, distance, duration, startedAt, rawDirections } = kt2().routeGet!();
  const route = rawDirections?.routes[0];
  const details = route?._korvel;
  const begun = (before && begunAt(before)) || (startedAt ? Date.parse(startedAt) : Date.now());
  return {
    active: true,
    destination,
    selectedRoute: {
      name: details?.name || destination?.name || 'Route',
      type: details?.routeType,
      isAlternate: details?.isAlternate,
      routeId: details?.routeId,
      distance,
      distanceMeters: distance,
      duration,
      durationSeconds: duration,
      geometry: routeGeometry,
      steps: routeSteps.map((step) => slimStep(step)),
    },
    selectedRouteIndex: route && choice ? Math.max(0, choice.indexOf(route)) : 0,
    preferences: before ? before.preferences : details?.preferences,
    settings: before?.settings,
    isOpenDrive: kt2().odIsRunning?.() || undefined,
    via: route && placesOf(route),
    startedAt: begun,
    routeStartedAt: begun,
  };
}

/** The record of a drive that goes on, while it is started again. */
let resumed: RouteRecord | null = null;

/** Phones end pages that are put away: the drive goes on where it was. */
function resume(): void {
  const stored = routeToGuide();
  const route = stored?.active ? readRoute(stored) : null;
  const { lat, lng, latitude, longitude, name, address } = route?.destination ?? {};
  const at = { lat: Number(lat ?? latitude), lng: Number(lng ?? longitude) };
  if (!route || !at.lat || !at.lng) {
    void findWayAnew(whereLeft(), resumeDrive);
    return;
  }
  const { distanceMeters: distance = 0, durationSeconds: duration = 0, type, isAlternate, name: label, routeId } = stored!.selectedRoute!;
  const { isOpenDrive, via = [] } = stored!;
  const seen = whereLeft();
  if (isOver(stored!, at, seen, Date.now(), lineOf(route.points))) {
    forgetRoute();
    return;
  }
  const last = drivenOn(stored!, seen);
  goOnFrom(last);
  // A leg ends at each turning place of a loop.
  const ends = [...via.map(({ along }) => along), distance];
  const legs = ends.map((end, i) => ({ distance: end - (ends[i - 1] ?? 0), duration: i ? 0 : duration, steps: i ? [] : route.steps }));
  const shared = kt2();
  // All others of the Open Drive page end elsewhere, and have no such places.
  if (isOpenDrive && stored!.via) shared.odGoOn?.(at);
  shared.routeSetDestination?.({ ...at, name, address });
  shared.routeSetRoute?.({
    routes: [
      {
        distance,
        duration,
        geometry: { type: 'LineString', coordinates: route.points },
        legs,
        via,
        _korvel: { name: label, routeType: type, isAlternate, routeId, preferences: stored!.preferences ?? {} },
      },
    ],
  });
  // The route picker has just begun it, unless it was driven or says no time.
  const hasJustBegun = !last && Boolean(stored!.startedAt) && isSettingOut(stored!, Date.now());
  resumed = stored;
  shared.routeStart?.(undefined, !hasJustBegun);
  resumed = null;
}

function tellProgress(): void {
  const record = window.ktUpdateRouteProgress && guidedRoute();
  if (record?.active) window.ktUpdateRouteProgress!(record);
}

/** Keeps the stored route in step with the drive, so that no page guides along one that is over. */
export function installStoredRoute(): void {
  const keep = (before: RouteRecord | null) => {
    if (kt2().routeIsActive?.() && !storeRoute(recordOfDrive(before))) console.warn('[KT2] the device has no room for the route');
  };
  kt2().on?.('route:started', () => keep(resumed));
  kt2().on?.('route:swapped', () => {
    const record = guidedRoute();
    if (record) keep(record);
  });
  kt2().on?.('route:stopped', forgetRoute);
  guideInOneTab({ leave: () => kt2().routeStop?.(), goOn: resumeDrive });
  kt2().on?.('route:started', () => {
    clearInterval(window.__ktRouteProgressTimer);
    window.__ktRouteProgressTimer = setInterval(tellProgress, PROGRESS_EVERY_MS);
    tellProgress();
  });
}

/** After everyone who has to hear of a start. */
export function resumeDrive(): void {
  try {
    resume();
  } catch (error) {
    console.warn('[KT2] the stored route makes no sense', error);
    forgetRoute();
  }
}
