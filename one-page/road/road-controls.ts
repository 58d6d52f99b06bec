import { outside } from '../../browser/page/addresses.ts';
import { driverForWarnings, type DriverPlace, watchForWarnings } from '../../browser/driver-for-warnings.ts';
import { theJourney } from '../../browser/journey.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { askJson } from '../../browser/requests.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { placeOnRoute } from '../../lib/route/journey.ts';
import { progressOn } from '../../lib/route/route-progress.ts';
import { controlKey, isStraightAhead, railCrossingsNear, type TrafficControl, unannouncedRailways } from '../../lib/traffic-control.ts';
import { mergeRoadControls, OVERPASS_QUERY, type OverpassNode, roadControl, toRoadControl } from './control-records.ts';
import { isOwnSign, type Way } from './own-signs.ts';
import { signsToCall } from './sign-warnings.ts';

/*
 * Differs from the main map page: signs of more kinds, looked for around the driver or wherever the map is, and short calls
 * of stop signs, yields and lights.
 */

const PATH = '/api/korvel-tambo/road/traffic-controls';
const NEXT_LOAD = { afterM: 300, afterMs: 120_000 };
const FIX_CHECK_MS = 25_000;
const VIEW_LOAD_MS = 8000;
const BOOT_TRY_MS = 1000;
const ANSWER_WITHIN_MS = 12_000;
const OVERPASS_RESTS_MS = 60_000;
const CORRIDOR_M = 22;
const CALL_AGAIN_MS = 90_000;
const SAME_JUNCTION_M = 35;

let lastLoad: (LatLng & { at: number }) | null = null;
let newest = 0;
let checkedAt = 0;
let viewLoadedAt = 0;
let overpassRestsUntil = 0;
const persisted = new Set<string>();
const calledAt = new Map<string, number>();
/** Also those so close together that the map shows one of them. */
let signs: TrafficControl[] = [];
let calledSigns: Array<{ sign: TrafficControl; at: number }> = [];

const theMap = () => shellMap(['KT_V2_MAP', 'KT2.map', 'map']);

/** Around the driver, or where the map is before the first fix. */
function loadPoint(): (LatLng & { source: string }) | null {
  const fix = kt2().gpsPosition;
  if (fix) return { lat: fix.lat, lng: fix.lng, source: 'gps' };
  const center = theMap()?.getCenter();
  return center ? { lat: center.lat, lng: center.lng, source: 'map_center' } : null;
}

async function load(point: LatLng, radius: number, isForced: boolean): Promise<void> {
  const now = Date.now();
  const isNear = lastLoad && distanceBetween(lastLoad.lat, lastLoad.lng, point.lat, point.lng) <= NEXT_LOAD.afterM;
  if (!isForced && lastLoad && isNear && now - lastLoad.at <= NEXT_LOAD.afterMs) return;
  // A driver who looks at another place still wants to be warned here.
  const driver = kt2().gpsPosition;
  const isElsewhere = Boolean(driver) && distanceBetween(driver!.lat, driver!.lng, point.lat, point.lng) > radius;
  if (!isElsewhere) lastLoad = { lat: point.lat, lng: point.lng, at: now };
  const mine = (newest += 1);
  const [fromMap, fromBackend] = await Promise.all([askOverpass(point, radius), askBackend(point, radius)]);
  // A later load may have been quicker.
  if (mine !== newest) return;
  signs = [...(isElsewhere ? signs : []), ...fromMap, ...fromBackend];
  const controls = mergeRoadControls(signs);
  if (fromMap.length > 0) void askJson(`${PATH}/seed`, { body: { controls: fromMap, lat: point.lat, lng: point.lng }, turn: 'telling' }).catch(() => {});
  for (const control of controls) persist(control);
  kt2().trafficControls = controls;
  kt2().trafficRenderV2Feed?.(controls);
  console.log(`[Controls] overpass:${fromMap.length} backend:${fromBackend.length} merged:${controls.length}`);
}

async function askBackend({ lat, lng }: LatLng, radius: number): Promise<TrafficControl[]> {
  const reply = await askJson<{ controls?: object[] } | null>(`${PATH}?lat=${lat}&lng=${lng}&radius=${radius}`, {
    cache: 'no-store',
    timeoutMs: ANSWER_WITHIN_MS,
  }).catch(() => null);
  return (Array.isArray(reply?.controls) ? reply.controls : []).map(toRoadControl).filter((control) => control !== null);
}

async function askOverpass(point: LatLng, radius: number): Promise<TrafficControl[]> {
  if (Date.now() < overpassRestsUntil) return [];
  const address = `${outside.overpass}?data=${encodeURIComponent(OVERPASS_QUERY(point, radius))}`;
  const reply = await askJson<{ elements?: OverpassNode[] } | null>(address, {
    cache: 'no-store',
    timeoutMs: ANSWER_WITHIN_MS,
    mustSucceed: true,
  }).catch(() => {
    overpassRestsUntil = Date.now() + OVERPASS_RESTS_MS;
    return null;
  });
  return (reply?.elements ?? []).map(roadControl).filter((control) => control !== null);
}

/** What the public map knows is confirmed with the backend, each sign once a visit. */
function persist(control: TrafficControl): void {
  const { type, lat, lng, source = '', tags = {} } = control;
  const key = controlKey(control);
  if (persisted.has(key) || (source && !/overpass|osm/.test(source))) return;
  persisted.add(key);
  const labels: Record<string, string> = { traffic_signals: 'Traffic light', stop: 'Stop sign', level_crossing: 'Railroad crossing' };
  const body = { type, lat, lng, source: 'overpass_browser_seed', label: labels[type] ?? type, confidence: 0.75, status: 'confirmed', tags };
  void askJson(`${PATH}/persist`, { body, turn: 'telling' }).catch(() => {});
}

/** How far around the middle of the map controls are loaded, in metres: farther where more of it shows. */
const radiusAt = (zoom: number) => Math.min(2000, Math.max(600, Math.round(4000 / Math.max(1, zoom - 10))));

async function loadViewport(isForced = false): Promise<void> {
  const map = theMap();
  if (!map || (!isForced && Math.abs(Date.now() - viewLoadedAt) < VIEW_LOAD_MS)) return;
  viewLoadedAt = Date.now();
  const { lat, lng } = map.getCenter();
  await load({ lat, lng }, radiusAt(map.getZoom()), isForced);
}

const AROUND_DRIVER_M = 700;

async function reload(): Promise<void> {
  const point = loadPoint();
  if (!point) {
    console.log('[Controls] reload skipped — no map/gps point');
    return;
  }
  console.log('[Controls] immediate reload from', point.source, point.lat, point.lng);
  await load(point, AROUND_DRIVER_M, true);
}

function onPlace(driver: DriverPlace): void {
  callSigns(driver);
  callRailways(driver);
  if (Math.abs(Date.now() - checkedAt) <= FIX_CHECK_MS) return;
  checkedAt = Date.now();
  void load(driver, AROUND_DRIVER_M, false);
}

const wasCalled = (control: TrafficControl) => Date.now() - (calledAt.get(controlKey(control)) ?? Number.NEGATIVE_INFINITY) < CALL_AGAIN_MS;

/** Whether the driver comes by a crossing; without a route every one ahead counts. */
function isOnWay(driver: DriverPlace): (at: LatLng) => boolean {
  const journey = theJourney();
  const onRoute = journey && placeOnRoute(journey, driver);
  if (onRoute) return ({ lat, lng }) => (progressOn(onRoute.line, lat, lng)?.distanceM ?? 0) <= CORRIDOR_M;
  return (at) => !journey || isStraightAhead(driver, at);
}

/** Off a route nobody knows which of the signs ahead the driver will pass. */
function wayAhead(driver: DriverPlace): Way | null {
  const journey = theJourney();
  const onRoute = journey && placeOnRoute(journey, driver);
  return onRoute && { points: onRoute.line.points, steps: journey.way.steps, driverAt: onRoute.along };
}

/** One call for a junction, however many signs of a kind stand there. */
function callSigns(driver: DriverPlace): void {
  const now = Date.now();
  calledSigns = calledSigns.filter(({ at }) => now - at < CALL_AGAIN_MS);
  const isCalled = ({ type, lat, lng }: TrafficControl) =>
    calledSigns.some(({ sign }) => sign.type === type && distanceBetween(sign.lat, sign.lng, lat, lng) <= SAME_JUNCTION_M);
  const way = wayAhead(driver);
  const railways = signs.filter(({ type }) => type === 'level_crossing');
  for (const { control, line } of signsToCall(signs, driver, driver.heading, isCalled)) {
    // Off the route only what stands straight ahead is surely the driver's.
    const isOwn = way ? isOwnSign(control, way, railways) : !theJourney() || isStraightAhead(driver, control);
    if (isCalled(control) || !isOwn) continue;
    calledSigns.push({ sign: control, at: now });
    // Waits for a turn's line, and is dropped once the sign lies behind.
    const isAhead = () => {
      const here = driverForWarnings();
      return here && signsToCall([control], here, here.heading, () => false).length > 0;
    };
    window.ktSpeakOnce?.(line, { anew: () => (isAhead() ? line : '') });
  }
}

/** Crossings on the driver's own way; without a route every one ahead counts. */
function callRailways(driver: DriverPlace): void {
  const controls = kt2().trafficControls ?? [];
  const here = { ...driver, speedMph: driver.speed };
  const near = railCrossingsNear(controls, here).filter(isOnWay(driver));
  const [next] = unannouncedRailways(near, controls.filter(wasCalled), controls, here);
  if (!next) return;
  calledAt.set(controlKey(next), Date.now());
  const speak = window.ktSpeakOnce;
  if (speak) speak('Railroad crossing ahead', { isUrgent: true });
  else kt2().voiceSpeak?.('Railroad crossing ahead');
  kt2().hudShowToast?.('🚂 Railroad crossing ahead');
}

/** Adds a sign that the Eye or the driver reports. */
function reportMissing(type = 'traffic_signals', givenLat?: number, givenLng?: number, source = 'korvel_eye'): void {
  const fix = kt2().gpsPosition;
  const lat = Number.isFinite(givenLat) ? givenLat : fix?.lat;
  const lng = Number.isFinite(givenLng) ? givenLng : fix?.lng;
  if (!lat || !lng) return;
  const control: TrafficControl = { id: `eye_${Date.now()}`, type, lat, lng };
  signs.push(control);
  const controls = [...(kt2().trafficControls ?? []), control];
  kt2().trafficControls = controls;
  kt2().trafficRenderV2Feed?.([control]);
  void askJson(`${PATH}/report`, { body: { lat, lng, type, source } }).catch(() => {});
}

function boot(): void {
  const map = theMap();
  const point = loadPoint();
  if (!map || !point) {
    setTimeout(boot, BOOT_TRY_MS);
    return;
  }
  console.log('[Controls] boot load from', point.source, point.lat, point.lng);
  void load(point, AROUND_DRIVER_M, true);
  map.on('moveend', () => void loadViewport());
}

/** Signs, lights and crossings around the driver: what the page knows of them, and what it says. */
export function installRoadControls(): void {
  provide({
    eyeReportMissingControl: reportMissing,
    loadTrafficControlsForViewport: loadViewport,
    reloadTrafficControls: reload,
    intersectionFlagIncident: () => {},
    intersectionState: 'normalized',
  });
  watchForWarnings(onPlace);
  window.addEventListener('load', () => setTimeout(boot, 600));
  console.log('[Controls] Persistent marker controller loaded');
}
