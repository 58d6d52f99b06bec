import { angleBetween, bearingBetween, distanceBetween, type LatLng } from '../lib/geo.ts';

/** A traffic light, sign or crossing at a point. */
export interface TrafficControl extends LatLng {
  id?: string;
  osmId?: number;
  _id?: unknown;
  type: string;
  source?: string;
  tags?: Record<string, unknown>;
}

/** The controls that the map shows, with their badges, the most important first. */
export const BADGES: Record<string, string> = {
  level_crossing: '🚂',
  traffic_signals: '🚦',
  stop: '🛑',
  yield: 'Yield',
  crossing: '🚸',
};

const SYNONYMS: Record<string, string> = {
  railroad_crossing: 'level_crossing',
  railway_crossing: 'level_crossing',
  railway: 'level_crossing',
  traffic_light: 'traffic_signals',
  signal: 'traffic_signals',
  traffic_signal: 'traffic_signals',
  stop_sign: 'stop',
};

/** A record of any producer in the form that the map uses, or null for controls that it doesn't show. */
export function cleanControl(record: object): TrafficControl | null {
  const raw = record as Record<string, unknown>;
  const lat = Number(raw['lat'] ?? raw['latitude'] ?? Number.NaN);
  const lng = Number(raw['lng'] ?? raw['lon'] ?? raw['longitude'] ?? Number.NaN);
  const named = String(raw['type'] || raw['controlType'] || raw['kind'] || '').toLowerCase();
  const type = Object.hasOwn(SYNONYMS, named) ? SYNONYMS[named]! : named;
  return Number.isFinite(lat) && Number.isFinite(lng) && Object.hasOwn(BADGES, type) ? { ...raw, lat, lng, type } : null;
}

export function controlKey({ id, osmId, _id, type, lat, lng }: TrafficControl): string {
  return String(id || osmId || _id || `${type}:${lat.toFixed(5)}:${lng.toFixed(5)}`);
}

/** The clean controls of several sources; of two records of one control the earlier wins. */
export function mergeControls(records: object[]): TrafficControl[] {
  const merged = new Map<string, TrafficControl>();
  for (const control of records.map(cleanControl)) {
    if (control && !merged.has(controlKey(control))) merged.set(controlKey(control), control);
  }
  return [...merged.values()];
}

export interface OverpassElement {
  id: number;
  lat: number;
  lon: number;
  tags?: Record<string, string>;
}

export function overpassQuery({ lat, lng }: LatLng, radius: number): string {
  const around = `(around:${radius},${lat},${lng})`;
  const tags = ['highway=traffic_signals', 'highway=stop', 'highway=crossing', 'railway=level_crossing', 'railway=crossing'];
  return `[out:json][timeout:7];(${tags.map((tag) => `node${around}[${tag}];`).join('')});out body;`;
}

const HIGHWAY_CONTROLS = new Set(['traffic_signals', 'stop', 'crossing']);
const RAIL_CONTROLS = new Set(['level_crossing', 'crossing']);

export function fromOverpass({ id, lat, lon, tags = {} }: OverpassElement): TrafficControl | null {
  const { highway = '', railway = '' } = tags;
  const type = HIGHWAY_CONTROLS.has(highway) ? highway : RAIL_CONTROLS.has(railway) ? 'level_crossing' : '';
  return cleanControl({ id: `osm_${id}`, osmId: id, source: 'overpass_browser_v83ab', type, lat, lng: lon, tags });
}

const SAME_RAILWAY_M = 300;
const LEAST_MPH = 3;
const ANY_DIRECTION_M = 85;
const AHEAD_ANGLE_DEG = 80;

/** Rail crossings close enough to warn of, those behind the driver only when they are very near. */
export function railCrossingsNear(
  controls: TrafficControl[],
  at: LatLng & { speedMph: number; heading?: number },
): TrafficControl[] {
  if (at.speedMph < LEAST_MPH) return [];
  const reach = Math.min(520, Math.max(260, at.speedMph * 7.5));
  return controls.filter((control) => {
    if (control.type !== 'level_crossing') return false;
    const metres = distanceBetween(at.lat, at.lng, control.lat, control.lng);
    if (metres > reach) return false;
    if (at.heading === undefined || metres <= ANY_DIRECTION_M) return true;
    return angleBetween(bearingBetween(at.lat, at.lng, control.lat, control.lng), at.heading) <= AHEAD_ANGLE_DEG;
  });
}

/** Each track of a railway has a crossing of its own, and so has each street; one warning is enough for them all. */
export const isSameRailway = (a: TrafficControl, b: TrafficControl) =>
  a.type === b.type && distanceBetween(a.lat, a.lng, b.lat, b.lng) < SAME_RAILWAY_M;
