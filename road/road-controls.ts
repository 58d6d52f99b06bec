import type { Marker } from 'maplibre-gl';
import { fetchInTime } from '../browser/fetch-in-time.ts';
import { outside } from '../browser/page/addresses.ts';
import { kt2 } from '../browser/kt2.ts';
import { loadMapLibrary } from '../browser/map/map-library.ts';
import { pace } from '../browser/page/paced-read.ts';
import { markPage } from '../browser/page/page-marks.ts';
import { say } from '../browser/voice/page-voice.ts';
import { whenReady } from '../browser/page/ready.ts';
import { askJson } from '../browser/requests.ts';
import type { LatLng } from '../lib/geo.ts';
import { lineOf, type RouteLine } from '../lib/route/route-line.ts';
import { progressOn } from '../lib/route/route-progress.ts';
import { type DriverReading, readDriver } from './driver-reading.ts';
import { metresAhead } from './rail-crossings.ts';
import { railwayToAnnounce, sentenceOnRoute } from './railway-warnings.ts';
import { badgeLayer } from '../ui/map-badges.ts';
import {
  BADGES,
  cleanControl,
  controlKey,
  fromOverpass,
  isStraightAhead,
  mergeControls,
  type OverpassElement,
  overpassQuery,
  railCrossingsNear,
  type TrafficControl,
  warnWithin,
} from '../lib/traffic-control.ts';
import './road-controls.css';

const PATH = '/api/korvel-tambo/road/traffic-controls';
const RADIUS_M = 850;
const TICK_EVERY_MS = 3500;
const FORCED_AFTER_MS = [1800, 6500];
/** Requests that hang would pile up, and keep those of the rest of the page waiting. */
const ANSWER_WITHIN_MS = 10_000;
/** Farther from the route, drivers may have left it, and come to what lies ahead of them. */
const OFF_ROUTE_M = 50;
/** Further out they would hide the streets. */
const LEAST_ZOOM = 15;
/** A public service that says no is left alone for a while. */
const PAUSE_AFTER_REFUSAL_MS = 60_000;

let badges = new Map<string, Marker>();
let show: ReturnType<typeof badgeLayer> | undefined;
const isDue = pace({ everyMs: 12_000, orAfterM: 45 });
/** What drivers are warned of: a dead spot takes none of it away. */
let known: TrafficControl[] = [];
let started = 0;
let finished = 0;
let overpassRestsUntil = 0;

async function controlsTick(isForced: boolean): Promise<void> {
  const here = readDriver();
  if (!here) return;
  warnOfRail(here);
  if (!isDue(here, isForced)) return;
  const mine = (started += 1);
  const fromBackend = await fetchBackendControls(here).catch((error: unknown) => {
    console.warn('[V83AB] backend controls fetch failed', error);
    return null;
  });
  const fromMap = await fetchOverpassControls(here).catch((error: unknown) => {
    console.warn('[V83AB] overpass controls fetch failed', error);
    return [];
  });
  // A slow answer must not bring back the controls of a place already left.
  if (mine < finished) return;
  finished = mine;
  const list = mergeControls([...(fromBackend ?? []), ...fromMap]);
  if (fromBackend || list.length) known = list;
  kt2().trafficControls = list;
  // The driver has gone on since.
  warnOfRail(readDriver() ?? here);
  await draw(list);
}

async function fetchBackendControls({ lat, lng }: LatLng): Promise<TrafficControl[] | null> {
  const reply = await askJson<{ ok?: boolean; controls?: object[] }>(`${PATH}?lat=${lat}&lng=${lng}&radius=${RADIUS_M}`, {
    cache: 'no-store',
    timeoutMs: ANSWER_WITHIN_MS,
  });
  if (reply?.ok !== true || !Array.isArray(reply.controls)) return null;
  return reply.controls.map(cleanControl).filter((control) => control !== null);
}

async function fetchOverpassControls(here: LatLng): Promise<TrafficControl[]> {
  if (Date.now() < overpassRestsUntil) return [];
  const response = await fetchInTime(`${outside.overpass}?data=${encodeURIComponent(overpassQuery(here, RADIUS_M))}`, {
    cache: 'no-store',
    timeoutMs: ANSWER_WITHIN_MS,
  });
  if (!response.ok) {
    overpassRestsUntil = Date.now() + PAUSE_AFTER_REFUSAL_MS;
    return [];
  }
  const reply = (await response.json().catch(() => null)) as { elements?: OverpassElement[] } | null;
  const controls = (reply?.elements ?? []).map(fromOverpass).filter((control) => control !== null);
  // Offered to the backend for whoever drives here next.
  if (controls.length > 0) {
    askJson(`${PATH}/seed`, { body: { lat: here.lat, lng: here.lng, controls }, turn: 'telling' }).catch(() => {});
  }
  return controls;
}

/** The badges always match the last list: known ones move, missing ones go. */
async function draw(controls: TrafficControl[]): Promise<void> {
  // A phone that can't draw maps still warns.
  if (!window.KTState?.map) return;
  const { Marker } = await loadMapLibrary();
  const map = window.KTState.map;
  if (!map) return;
  const types = Object.keys(BADGES);
  const known = badges;
  badges = new Map();
  for (const control of [...controls].sort((a, b) => types.indexOf(a.type) - types.indexOf(b.type))) {
    const key = controlKey(control);
    const badge = known.get(key) ?? new Marker({ element: badgeFor(control) });
    badges.set(key, badge.setLngLat([control.lng, control.lat]));
  }
  show ??= badgeLayer(map, LEAST_ZOOM);
  show([...badges.values()]);
}

function badgeFor({ type }: TrafficControl): HTMLElement {
  const element = document.createElement('div');
  element.className = 'kt-road-control-marker-v83ab';
  element.dataset['type'] = type;
  element.title = type.replace(/_/g, ' ');
  element.textContent = BADGES[type] ?? '•';
  return element;
}

/** The route that the driver is on, not merely has. */
function lineUnder(here: DriverReading): RouteLine | null {
  const route = kt2().routeGet?.();
  const line = route?.active ? lineOf(route.geometry) : null;
  return line && (progressOn(line, here.lat, here.lng)?.distanceM ?? Infinity) <= OFF_ROUTE_M ? line : null;
}

/** Whether the driver will come to a crossing: along the route, or straight ahead for who has none or has left it. */
function isOnWay(here: DriverReading, line: RouteLine | null): (crossing: TrafficControl) => boolean {
  if (!line) return (crossing) => isStraightAhead(here, crossing);
  return (crossing) => {
    const aheadM = metresAhead(line, here, crossing) ?? -1;
    return aheadM >= 0 && aheadM <= warnWithin(here.speedMph);
  };
}

/** Speaks of rail crossings on the driver's way, whether or not a route is driven. */
function warnOfRail(here: DriverReading): void {
  const line = lineUnder(here);
  if (!railwayToAnnounce(railCrossingsNear(known, here).filter(isOnWay(here, line)), known, here)) return;
  try {
    say(line ? sentenceOnRoute() : 'Railroad crossing ahead.', ['ktSpeakOnce', 'voiceSpeak', 'eyeSpeak'], { isUrgent: true });
    toast('🚂 Railroad crossing ahead');
  } catch (error) {
    // A page that can't speak still shows its badges.
    console.warn('[V83AB] rail warning failed', error);
  }
}

function toast(message: string): void {
  const { hudShowToast } = kt2();
  if (hudShowToast) hudShowToast(message);
  else window.ktBubble?.(message, 2600);
}

/** Traffic lights, signs and crossings around the driver, always on. */
export function installRoadControls(): void {
  markPage('__KT_ALWAYS_ROAD_CONTROLS_DISTANCE_V83AB__');
  whenReady(() => {
    setInterval(() => void controlsTick(false), TICK_EVERY_MS);
    for (const delay of FORCED_AFTER_MS) setTimeout(() => void controlsTick(true), delay);
    kt2().reloadAlwaysRoadControlsV83AB = () => controlsTick(true);
    console.log('[V83AB] always-on road controls + distance clock loaded');
  });
}
