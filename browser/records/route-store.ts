import { routePreferences } from '../../lib/driver-settings.ts';
import { randomDigits } from '../../lib/random-digits.ts';
import { isGivenUp } from '../../lib/route/parking.ts';
import { begunAt, FULL_ROUTE_KEY, readRoute, ROUTE_KEY, type RouteRecord } from '../../lib/route/route-record.ts';
import { whereLeft } from '../position.ts';
import { deviceStore, tabStore, writeMakingRoom } from '../storage.ts';
import { navGet } from './driver-settings.ts';

/** All tabs share one stored drive. One of them guides along it: the last to begin one or to go on with it. */
const GUIDE_KEY = 'kt_route_tab';
const thisTab = randomDigits(8);
/** Follows the name of a tab that guides where nobody sees it. */
const UNSEEN = '-';
/** In place of a tab whose page has been left: the next page guides, seen or not. */
const NOBODY = UNSEEN;
/** When the drive began that this page guides. It changes and ends only its own. */
let guidedSince: number | undefined;

const guideWatchers = new Set<() => void>();
/** Tells when this tab begins a drive or goes on with one. */
export const onDriveHere = (watcher: () => void) => void guideWatchers.add(watcher);

function signAsGuide(): void {
  // On a full device no tab is better than a wrong one.
  if (!deviceStore.writeText(GUIDE_KEY, document.hidden ? thisTab + UNSEEN : thisTab)) deviceStore.remove(GUIDE_KEY);
}

const isNobodys = () => (deviceStore.readText(GUIDE_KEY) ?? NOBODY) === NOBODY;
function signOff(): void {
  if (deviceStore.readText(GUIDE_KEY)?.startsWith(thisTab)) deviceStore.writeText(GUIDE_KEY, NOBODY);
}
/** A page that Back brings out of the browser's memory goes on where it was. */
const signOnAgain = ({ persisted }: PageTransitionEvent) => void (persisted && isNobodys() && signAsGuide());

function guideHere(record: RouteRecord): void {
  guidedSince = begunAt(record);
  signAsGuide();
  window.addEventListener('pagehide', signOff);
  window.addEventListener('pageshow', signOnAgain);
  for (const watcher of guideWatchers) watcher();
}

/** Lets a tab in sight go on, and speak, in place of one that is put away. */
export function tellWhetherSeen(): void {
  if (deviceStore.readText(GUIDE_KEY)?.startsWith(thisTab)) signAsGuide();
}

/** Another tab guides along the stored drive, or did so last. */
export function isDriveElsewhere(): boolean {
  if (!(deviceStore.readText(GUIDE_KEY) ?? thisTab).startsWith(thisTab)) return true;
  // A record that can't be read is nobody's.
  const record = readableRoute();
  return record !== null && !Object.is(begunAt(record), guidedSince);
}

/** Tells when another tab begins a drive or goes on with this one's, and whether the driver sees that tab. */
export const onDriveTaken = (leave: (isSeen: boolean) => void) =>
  window.addEventListener('storage', ({ key }) => {
    if ((key === GUIDE_KEY || key === ROUTE_KEY) && isDriveElsewhere()) leave(!deviceStore.readText(GUIDE_KEY)?.endsWith(UNSEEN));
  });

/**
 * Keeps the route that the map page guides along. An earlier route is removed first, so that a refused write can never
 * send the driver onto it. Answers false when the map page would find nothing to guide.
 */
export function storeRoute(route: RouteRecord): boolean {
  removeRoute();
  guideHere(route);
  const record = { ...route, settings: route.settings ?? routePreferences(navGet()) };
  if (writeMakingRoom(ROUTE_KEY, record)) return true;

  const reduced = { ...record, selectedRoute: { ...record.selectedRoute, geometry: null, steps: [] } };
  if (tabStore.writeJson(FULL_ROUTE_KEY, record) && deviceStore.writeJson(ROUTE_KEY, reduced)) return true;
  tabStore.remove(FULL_ROUTE_KEY);
  return false;
}

export const isRouteStored = () => Boolean(deviceStore.readText(ROUTE_KEY));

/** The stored record, whole even where the device had room for a reduced one only. Throws when it can't be read. */
export function storedRoute(): RouteRecord | null {
  const record = JSON.parse(deviceStore.readText(ROUTE_KEY) || 'null') as RouteRecord | null;
  if (!record?.selectedRoute || readRoute(record)) return record;
  const full = tabStore.readJson<RouteRecord>(FULL_ROUTE_KEY);
  return full?.startedAt && full.startedAt === record.startedAt ? full : record;
}

/** The stored record, for the page that guides along it from now on. One that opens out of sight takes it from no other tab. */
export function routeToGuide(): RouteRecord | null {
  const record = storedRoute();
  if (!record || (document.hidden && isDriveElsewhere() && !isNobodys())) return null;
  guideHere(record);
  return record;
}

/** The record of the drive that this page guides; none once the driver has ended it, or another tab guides. */
export const guidedRoute = (): RouteRecord | null => (isDriveElsewhere() ? null : readableRoute());

function readableRoute(): RouteRecord | null {
  try {
    return storedRoute();
  } catch {
    return null;
  }
}

/** Nobody can be guided by a record that can't be read, or of which the device had room for no more than where it leads. */
export function isDriveUnderWay(): boolean {
  const record = readableRoute();
  return record?.active === true && readRoute(record) !== null && !isGivenUp(record, whereLeft(), Date.now());
}

/** What the driver wants of another way to the same place: what they chose for this drive, unless they have changed it since. */
export function preferencesOnTheWay(record: RouteRecord | null): Record<string, boolean> {
  const now: Record<string, boolean> = routePreferences(navGet());
  const before = record?.settings ?? now;
  const changed = Object.entries(now).filter(([name, value]) => value !== before[name]);
  return { ...(record?.preferences ?? now), ...Object.fromEntries(changed) };
}

/** Ends the drive that this page guides. */
export function forgetRoute(): void {
  if (!isDriveElsewhere()) removeRoute();
}

function removeRoute(): void {
  deviceStore.remove(ROUTE_KEY);
  tabStore.remove(FULL_ROUTE_KEY);
}

/** Answers what brings the present route back, or none, for a driver who changes their mind about the next one. */
export function rememberRoute(): () => void {
  const route = isDriveUnderWay() ? storedRoute() : null;
  return () => {
    if (isDriveElsewhere()) return;
    if (route) storeRoute(route);
    else removeRoute();
  };
}
