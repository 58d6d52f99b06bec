import { angleBetween, bearingBetween, distanceBetween, type LatLng } from './geo.ts';
import { own } from './own.ts';

/** A traffic light, sign or crossing at a point. */
export interface TrafficControl extends LatLng {
  id?: string;
  osmId?: number;
  _id?: unknown;
  type: string;
  source?: string;
  /** The way that a one-way street allows, degrees. */
  bearing?: number;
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
  const type = own(SYNONYMS, named) ?? named;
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

const LEAST_MPH = 3;
const ANY_DIRECTION_M = 85;
const AHEAD_ANGLE_DEG = 80;

/** How many metres before a crossing drivers of this speed hear of it. */
export const warnWithin = (mph: number): number => Math.min(520, Math.max(260, mph * 7.5));

/** Rail crossings close enough to warn of, those behind the driver only when they are very near. */
export function railCrossingsNear(
  controls: TrafficControl[],
  at: LatLng & { speedMph: number; heading?: number },
): TrafficControl[] {
  if (at.speedMph < LEAST_MPH) return [];
  const reach = warnWithin(at.speedMph);
  return controls.filter((control) => {
    if (control.type !== 'level_crossing') return false;
    const metres = distanceBetween(at.lat, at.lng, control.lat, control.lng);
    if (metres > reach) return false;
    if (at.heading === undefined || metres <= ANY_DIRECTION_M) return true;
    return angleBetween(bearingBetween(at.lat, at.lng, control.lat, control.lng), at.heading) <= AHEAD_ANGLE_DEG;
  });
}

/** From one street to the next, a railway has its crossings this near to each other. */
const NEXT_STREET_M = 300;
const OWN_LINE_M = 25;
/** The tracks of one railway lie closer together, and the next street farther away. */
const NEXT_RAILWAY_M = 60;
/** Metres that a crossing may lie aside for each metre ahead, since roads bend. */
const BEND = 0.1;

/** Whether a place lies on the road ahead, as far as a heading tells; without one nobody knows. */
export function isStraightAhead(at: LatLng & { heading?: number }, place: LatLng): boolean {
  const { along, aside } = offLine(at, place);
  return at.heading === undefined || (along > 0 && aside <= OWN_LINE_M + BEND * along);
}

/**
 * The crossings that still need a warning. One is enough for a railway, with all its tracks and its crossings in the
 * streets beside the driver's; another railway lies on the driver's own line, beyond the one that was announced.
 */
export function unannouncedRailways(near: TrafficControl[], announced: TrafficControl[], all: TrafficControl[], at: LatLng & { heading?: number }) {
  const said = [...announced];
  const ownLine = [...near].sort((a, b) => offLine(at, a).aside - offLine(at, b).aside);
  return ownLine.filter((crossing) => {
    const { aside, along } = offLine(at, crossing);
    const railways = railwaysOf(crossing, all);
    const known = railways.filter((other) => said.includes(other)).map((other) => onOwnLine(other, railways, at));
    const isNext = aside <= OWN_LINE_M && known.every((other) => along - offLine(at, other).along > NEXT_RAILWAY_M);
    if (known.length && !isNext) return false;
    said.push(crossing);
    return true;
  });
}

/** Where the driver's line crosses the railway that was announced in another street; it may run at a slant. */
function onOwnLine(announced: TrafficControl, railways: TrafficControl[], at: LatLng & { heading?: number }): TrafficControl {
  if (offLine(at, announced).aside <= NEXT_RAILWAY_M) return announced;
  const metresTo = ({ lat, lng }: LatLng) => distanceBetween(announced.lat, announced.lng, lat, lng);
  const own = railways.filter((other) => offLine(at, other).aside <= OWN_LINE_M);
  return own.sort((a, b) => metresTo(a) - metresTo(b))[0] ?? announced;
}

/** All crossings that hang together with one, from street to street. */
function railwaysOf(crossing: TrafficControl, all: TrafficControl[]): TrafficControl[] {
  const found = [crossing];
  const left = new Set(all.filter(({ type }) => type === crossing.type));
  for (const one of found) {
    for (const other of left) {
      if (distanceBetween(one.lat, one.lng, other.lat, other.lng) > NEXT_STREET_M) continue;
      left.delete(other);
      found.push(other);
    }
  }
  return found;
}

/** How far along the driver's line a place lies, and how far aside of it; without a heading there is no such line. */
function offLine({ lat, lng, heading }: LatLng & { heading?: number }, place: LatLng): { along: number; aside: number } {
  const metres = distanceBetween(lat, lng, place.lat, place.lng);
  if (heading === undefined) return { along: metres, aside: metres };
  const angle = ((bearingBetween(lat, lng, place.lat, place.lng) - heading) * Math.PI) / 180;
  return { along: metres * Math.cos(angle), aside: Math.abs(metres * Math.sin(angle)) };
}
