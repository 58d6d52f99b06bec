/*
 * Finds the road under the driver among the features the map has drawn, and tells whether they
 * seem to be in a parking area. Roads near the driver's pixel are cut into segments on a flat
 * plane, and the segment with the lowest score wins: its distance, made worse by a crossing
 * direction and by lying off the route. The result is shared through the `kt2` object, where other
 * code also finds the two functions installed here. Both read what is rendered, so they depend on
 * the map's current view.
 */
import type { MapGeoJSONFeature, Map as MapInstance } from 'maplibre-gl';
import { kt2 } from '../../browser/kt2.ts';
import { angleBetween, type LngLat, METRES_PER_DEGREE, narrowingAt, nearestPart } from '../../lib/geo.ts';
import { own } from '../../lib/own.ts';
import { lineOf, nearestSegment } from '../../lib/route/route-line.ts';

/** Reading the drawn map is dear. */
const EVERY_MS = 2000;
/**
 * Half the side of a square in screen pixels, so the ground it covers changes with the zoom;
 * `REACH` sets the limit on the ground.
 */
const REACH_PX = 40;
const PARKING_REACH_PX = 55;
const RELIABLE_HEADING_MIN_MPH = 3;
/**
 * Compared with a squared length: 1e-18 stands for 1e-9 degrees, about a tenth of a millimetre.
 */
const NO_LENGTH = 1e-18;
/**
 * Being off the route weighs more than being away from the driver: a road 10 m away but 15 m off
 * the route scores as 52 m and loses to one 30 m away on it.
 */
const ROUTE_WEIGHT = 2.8;
/** About 44 m, in degrees of latitude. */
const REACH = 0.0004;
const STALE_MS = 30_000;
const NO_ROAD = /label|symbol|building|transit|rail|admin|boundary|water|background/;
/**
 * A weight above 1 makes a road look farther away: a motorway at 20 m scores as 28 m.
 */
const CLASS_WEIGHTS: Record<string, number> = { motorway: 1.4, trunk: 1.4, motorway_link: 1.4, trunk_link: 1.4, primary: 1.1 };

export interface SnappedPosition {
  lat: number;
  lng: number;
  heading: number;
  road: '';
  ts: number;
}

/**
 * Longitude is shrunk by the narrowing at the driver's latitude, so that both axes have the same
 * scale and plain geometry holds.
 */
type Flat = [x: number, y: number];
export interface Road {
  class: string;
  line: LngLat[];
}

interface Driver {
  lat: number;
  lng: number;
  heading: number;
  /** Miles per hour. */
  speed: number;
}

/** The road on which the driver most likely is; null when none is near. Distances are in degrees of latitude. */
export function snapToRoad(roads: Road[], { lat, lng, heading, speed }: Driver, route: LngLat[] | null) {
  const narrow = narrowingAt(lat);
  const flat = ([x, y]: LngLat): Flat => [x * narrow, y];
  const driver = flat([lng, lat]);
  const isHeadingReliable = Number.isFinite(heading) && speed >= RELIABLE_HEADING_MIN_MPH;
  // Points come in flat, but the route is searched in real coordinates, hence the division by
  // `narrow`. Without a route nothing is added to the score.
  const offRoute = ([x, y]: Flat) => {
    const measure = (a: LngLat, b: LngLat) => ({ metres: between(nearestOn(flat(a), flat(b), [x, y]), [x, y]) * METRES_PER_DEGREE });
    const nearest = route && nearestSegment(lineOf(route), y, x / narrow, measure);
    return nearest ? nearest.hit.metres / METRES_PER_DEGREE : 0;
  };

  let best: { score: number; distance: number; at: Flat; heading: number } | null = null;
  for (const road of roads) {
    const weight = isHeadingReliable ? (own(CLASS_WEIGHTS, road.class) ?? 1) : 1;
    for (const [a, b] of segments(road.line.map(flat))) {
      const at = nearestOn(a, b, driver);
      const distance = between(at, driver);
      // With x before y, the angle runs clockwise from north: a segment due east gives 90, one due
      // west -90 and so 270. It follows the order in which the line is drawn, not the way the
      // driver goes.
      const direction = ((Math.atan2(b[0] - a[0], b[1] - a[1]) * 180) / Math.PI + 360) % 360;
      const penalty = isHeadingReliable ? againstRoad(heading, direction) : 1;
      const score = distance * weight * penalty + ROUTE_WEIGHT * offRoute(at);
      if (!best || score < best.score) best = { score, distance, at, heading: direction };
    }
  }
  // The plain distance is tested here, not the score, so penalties never push a near road out of
  // reach.
  return best && best.distance < REACH ? { lat: best.at[1], lng: best.at[0] / narrow, heading: best.heading } : null;
}

const between = (a: Flat, b: Flat) => Math.hypot(a[0] - b[0], a[1] - b[1]);

function segments(line: Flat[]): Array<[Flat, Flat]> {
  // Points that coincide are dropped, since a segment without length has no direction.
  return line.slice(1).flatMap((b, i) => (between(line[i]!, b) ** 2 < NO_LENGTH ? [] : [[line[i]!, b] as [Flat, Flat]]));
}

function nearestOn(a: Flat, b: Flat, to: Flat): Flat {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
  const part = nearestPart(dx, dy, to[0] - a[0], to[1] - a[1]);
  return [a[0] + part * dx, a[1] + part * dy];
}

/** Roads are driven in both directions. */
function againstRoad(heading: number, direction: number): number {
  // Heading 200 on a road drawn towards 10 is 170 degrees off one way but 10 the other, so it
  // costs nothing extra.
  const angle = Math.min(angleBetween(heading, direction), angleBetween(heading, direction + 180));
  if (angle > 60) return 6;
  return angle > 30 ? 2 : 1;
}

const around = (map: MapInstance, lng: number, lat: number, reach: number) => {
  const { x, y } = map.project([lng, lat]);
  return map.queryRenderedFeatures([
    [x - reach, y - reach],
    [x + reach, y + reach],
  ]);
};

const roadsAround = (map: MapInstance, lng: number, lat: number): Road[] =>
  around(map, lng, lat, REACH_PX).flatMap(({ geometry, layer, properties }) =>
    geometry.type === 'LineString' && layer.type === 'line' && layer.id && !NO_ROAD.test(layer.id)
      ? [{ class: String(properties['class'] ?? properties['type'] ?? ''), line: geometry.coordinates as LngLat[] }]
      : [],
  );

const lower = (...texts: unknown[]) => texts.map((text) => String(text ?? '').toLowerCase());

function ktDetectParkingContext(map: MapInstance | null, lng: number, lat: number): boolean {
  if (!map || !Number.isFinite(lng) || !Number.isFinite(lat)) return false;
  try {
    const features = around(map, lng, lat, PARKING_REACH_PX);
    const isRoad = ({ properties: { class: name, type, kind, highway } }: MapGeoJSONFeature) =>
      /motorway|trunk|primary|secondary|tertiary|street|residential/.test(lower(name || type || kind || highway)[0]!);
    const isParking = ({ layer, properties: { amenity, service, landuse, name } }: MapGeoJSONFeature) =>
      lower(amenity, service, landuse, layer.id, name).some((text) => text.includes('parking'));
    // One road in the square is enough to say no, so a car park beside a street does not count.
    return features.some(isParking) && !features.some(isRoad);
  } catch {
    return false;
  }
}

/** Reads the road under the driver from the map on the screen. */
export function installRoadSnap(mapOf: () => MapInstance | null, routeLine: () => LngLat[] | null): void {
  const shared = kt2();
  let lastRun = 0;
  let last: SnappedPosition | null = null;

  shared._gpsTrySnap = (lat, lng, heading, speed) => {
    const now = Date.now();
    if (now - lastRun < EVERY_MS) return;
    // Set before the map is looked up, so an attempt that finds nothing also waits two seconds for
    // the next.
    lastRun = now;
    const map = mapOf();
    if (!map) return;
    try {
      const roads = roadsAround(map, lng, lat);
      if (!roads.length) return;
      const at = snapToRoad(roads, { lat, lng, heading, speed }, routeLine());
      // Without a match the last snapped position stays.
      if (at) last = shared.snappedPosition = { ...at, road: '', ts: now };
    } catch (error) {
      console.warn('[KT2] client snap failed', error);
    }
    // An old position is dropped only while the driver stands or crawls.
    if (speed <= 1 && last && now - last.ts > STALE_MS) last = shared.snappedPosition = null;
  };
  shared._gpsDetectParkingContext = ktDetectParkingContext;
}
