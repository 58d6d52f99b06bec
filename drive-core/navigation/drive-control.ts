import { byId } from '../../browser/dom.ts';
import { guideInOneTab } from '../../browser/page/driven-tab.ts';
import { forgetPick } from '../../browser/records/destination-pick.ts';
import { forgetRoute } from '../../browser/records/route-store.ts';
import { findWayAnew } from '../../browser/way-anew.ts';
import type { LatLng, LngLat } from '../../lib/geo.ts';
import { whereSeenLast } from '../map/last-fix.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import type { ActiveRoute, DriveDestination, FeatureStep, RouteFeature, ToldStep } from '../state/route.ts';
import { cleanStreet, toldSteps } from './feature-step.ts';
import { beginFollowing, endFollowing, followFix, goOnFrom, isSilent } from './follower.ts';
import { clearManeuver } from './maneuver-hud.ts';
import { navTick, onNavPass } from './nav-tick.ts';
import { keepOwn } from './own-place.ts';
import { areCardsOpen, fitCards, hideCards } from './route-cards.ts';
import { speech } from './speech.ts';
import { keepDrive, keptDrive } from './stored-drive.ts';
import { topHud } from './top-hud.ts';
import { waypoints } from './waypoints.ts';
import { cleanInstruction, isCompassDeparture, tellsRoad } from './wording.ts';

const mine = own('navigating', 'route', 'activeRouteCoords', 'selectedRouteIndex', 'arrival', 'guidance', 'reroute');

const DRIVING_MPH = 3;

/** Told when a drive begins and ends. */
const watchers: Array<() => void> = [];
export const onDriveChange = (work: () => void) => void watchers.push(work);

function tellAll(): void {
  if (window.KTMap) window.KTMap.ktRouteActive = drive.navigating;
  for (const watcher of watchers) watcher();
}

const enRoute = () => ({ phase: 'enroute', announced: false, frontageSeen: false, entranceSeen: false }) as const;
export const resetArrival = () => void Object.assign(mine.arrival, enRoute());

const pointsOf = (line: LngLat[]): LatLng[] => line.map(([lng, lat]) => ({ lat, lng }));

/** A field that the route service leaves empty is one that it doesn't tell. */
const filled = <T extends object>(record?: T | null) =>
  Object.fromEntries(Object.entries(record ?? {}).filter(([, value]) => value !== null)) as Partial<T>;

export function routeOf(feature: RouteFeature, dest: DriveDestination): ActiveRoute {
  const { summary, segments = [] } = filled(feature.properties);
  const geometry = feature.geometry.coordinates;
  const steps = segments.flatMap((segment) => filled(segment).steps ?? []).filter(Boolean);
  return { feature, geometry, summary: filled(summary), segments, steps: toldSteps(steps.map(filled), pointsOf(geometry)), dest };
}

const TAKEN_BACK_MS = 20_000;
/** The live voice and the driver's words, written down, tell of the same wish one after the other. */
export const SAME_WISH_MS = 10_000;
/** The latest start of a drive, and the drive that it has ended. */
let started = { at: -Infinity, takenBackAt: -Infinity, from: null as ActiveRoute | null };

export function startNav(index: number, dest: DriveDestination): void {
  const feature = drive.routeOptions[index] ?? drive.routeOptions[0];
  if (!feature) return;
  mine.selectedRouteIndex = index;
  keepOwn(dest);
  started = { at: Date.now(), takenBackAt: -Infinity, from: drive.route };
  setOutBy(feature, dest);
}

function setOutBy(feature: RouteFeature, dest: DriveDestination): void {
  hideCards();
  if (drive.route?.dest !== dest) {
    goOnFrom(null);
    Object.assign(mine.reroute, { hasNewWay: false, hasNews: false });
  }
  goBy(feature, dest);
}

/** Undoes a start that is only moments old: who was on the way elsewhere goes on there. False when there is none. */
export function takeBackStart(): boolean {
  const now = Date.now();
  const { at, takenBackAt, from } = started;
  if (now - takenBackAt < SAME_WISH_MS) return true;
  if (!drive.navigating || now - at > TAKEN_BACK_MS) return false;
  started = { at: -Infinity, takenBackAt: now, from: null };
  if (from) setOutBy(from.feature, from.dest);
  else endDrive();
  return true;
}

export function goBy(feature: RouteFeature, dest: DriveDestination): void {
  const route = routeOf(feature, dest);
  const isNew = drive.route?.dest !== dest;
  begin(route);
  keepDrive(route, isNew);
  const { distance = 0, duration = 0 } = route.summary;
  note('ROUTE', 'Navigation started', { miles: (distance * 0.000621371).toFixed(1), minutes: Math.round(duration / 60) });
}

let isEntered = false;

/** Once the driver has been let in. */
export function enterDrive(): void {
  resumeDrive();
  if (isEntered) return;
  isEntered = true;
  guideInOneTab({
    leave: endDrive,
    goOn() {
      window.KTGPSManager?.forgetPlace();
      resumeDrive();
    },
  });
}

/** Goes on with the drive that the driver was on when the last page closed. */
function resumeDrive(): void {
  if (drive.navigating) return;
  const kept = keptDrive();
  if (!kept) {
    void findWayAnew(whereSeenLast(), resumeDrive);
    return;
  }
  goOnFrom(kept.lastDriven);
  begin(routeOf(kept.feature, kept.dest), true);
  note('ROUTE', 'Navigation resumed', { dest: kept.dest });
}

function begin(route: ActiveRoute, isUnderWay = false): void {
  mine.navigating = true;
  // Hours later the driver may be anywhere: only a fix can tell.
  Object.assign(mine.reroute, { offRouteSince: isUnderWay ? 0 : null, active: false, hasNoConnection: false });
  resetArrival();
  mine.route = route;
  mine.activeRouteCoords = pointsOf(route.geometry);
  note('ROUTE', 'Real route geometry loaded', { points: route.geometry.length });

  setMode('NAV');
  document.body.classList.add('navigating', 'nav-active');
  document.body.classList.remove('open-drive');
  waypoints.init(mine.activeRouteCoords, route.steps);
  beginFollowing(route, waypoints._wps, isUnderWay);
  waypoints._idx = drive.place?.waypoint ?? 0;
  note('ROUTE', 'KTWaypoints initialized', { count: waypoints._wps.length });
  navTick.start(route.summary.distance ?? 0);
  if (isUnderWay || isDriving() || drive.reroute.hasNews) sayAhead();
  else sayFirst(route.steps);
  tellAll();
  note('VOICE', 'Route locked chit-chat suppressed');
}

const isNamed = ({ name = '' }: FeatureStep) => name !== '-' && name.length > 1;

/** What a driver who sets off can use: no "Start", and no point of the compass without a street. */
export function firstInstruction(steps: readonly ToldStep[]): string | null {
  const isUseful = (step: ToldStep) => {
    const text = step.maneuver.instruction;
    return !/^(depart|start)/i.test(text) && !(isCompassDeparture(text) && !isNamed(step));
  };
  const step = steps.find(isUseful) ?? steps.find(isNamed) ?? steps[0];
  if (!step) return null;
  const street = cleanStreet(step.name);
  const text = step.maneuver.instruction;
  if (!step.instruction && text === 'Continue') return 'Follow the route';
  if (isCompassDeparture(text)) return street ? `Continue on ${street}` : 'Continue forward';
  const whole = cleanInstruction(text, street);
  return street && !tellsRoad(whole, street) ? `${whole} — ${street}` : whole;
}

const isDriving = () => drive.gps.speedMph >= DRIVING_MPH;

/** Whoever drives already has no use for how to set out, and may be past the first turn. */
function sayAhead(): void {
  topHud.show();
  if (drive.place) navTick.advance(drive.place.waypoint, { isTold: !drive.reroute.hasNewWay });
}

function sayFirst(steps: readonly ToldStep[]): void {
  const first = firstInstruction(steps);
  topHud.show(first ?? 'Follow the route', '');
  if (first) speech.nav(first.replace(' — ', ' onto '), { force: true });
  navTick._updateHUD();
}

export const setMode = (text: string) => {
  const label = byId('mode');
  if (label) label.textContent = drive.safetyMode ? 'SAFE' : text;
};

/** In a tunnel the drive goes on all the same. */
export const installDriveInTunnels = () => onNavPass(() => void (isSilent() && updateGuidance()));

/** The one end of every drive: whoever ends one leaves nothing of it behind. */
export function endDrive({ hasArrived = false } = {}): void {
  mine.navigating = false;
  Object.assign(mine.reroute, { hasNewWay: false, hasNews: false });
  resetArrival();
  if (hasArrived) Object.assign(mine.arrival, { phase: 'arrived', announced: true });
  mine.route = null;
  mine.activeRouteCoords = [];
  forgetRoute();
  if (hasArrived) forgetPick();
  // Who is there may be choosing already where to go next.
  if (hasArrived && areCardsOpen()) fitCards();
  else hideCards();
  navTick.stop();
  endFollowing();
  waypoints.init([], []);
  topHud.hide();
  clearManeuver();
  waypoints.unlockTop();
  const nothing = {
    phase: 'idle',
    lastPhase: null,
    nextInstruction: null,
    laneAdvice: null,
    currentInstruction: '',
    currentStreet: '',
    distanceText: '',
    etaText: '',
    maneuverLabel: '',
  };
  Object.assign(mine.guidance, nothing);
  setMode(hasArrived ? 'ARRIVED' : 'AR');
  tellAll();
  window.KT_NAV_STATE?.mirrorFromS('drive_end');
  note('ROUTE', 'Drive ended', { hasArrived });
}

/** Follows the driver along the route on each fix: the only judge of which turn is next and when the drive is over. */
export function updateGuidance(): void {
  if (!drive.navigating) return;
  const end = followFix();
  if (end) endDrive({ hasArrived: end === 'arrived' });
  if (end === 'arrived') speech.arrival('You have arrived.', { force: true });
  else if (drive.place && drive.place.waypoint !== waypoints._idx) {
    // Who is taken back to where they had parked has heard of that turn.
    navTick.advance(drive.place.waypoint, { isTold: drive.place.weakSignal?.atLeastM !== Infinity });
  }
}
