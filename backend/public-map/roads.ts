/*
 * Turns map elements into the roads and traffic controls of one square, then tells which road a
 * position is most likely on and which controls lie around it. The selections say which ways and
 * nodes to ask for, and readRoads makes a road or a control of what comes, dropping what doesn't
 * reach into the box. One-way roads are turned here so that their points run the way they are
 * driven, and nearestOf relies on that when it weighs heading against direction.
 */
import {
  angleBetween,
  bearingBetween,
  distanceBetween,
  type LatLng,
  type LngLat,
  METRES_PER_DEGREE,
  narrowingAt,
  nearestPart,
} from '../../lib/geo.ts';
import { own } from '../../lib/own.ts';
import { besideSame } from '../road/beside.ts';
import type { Control, ControlType, RoadUnder } from '../streets.ts';
import { type Limit, readLimit, usualLimit } from './limits.ts';
import type { Element } from './map-squares.ts';
import type { Box } from './squares.ts';

/** A road as far as it lies in a square. */
export interface MappedRoad {
  name: string;
  ref?: string;
  highway: string;
  /** Along its points. */
  isOneWay?: boolean;
  /**
   * By the order of the points, after any turning. A number is a posted limit and 'none' means no
   * limit; null has nearestOf put in the usual limit for the kind of road and call it a guess.
   */
  limits: [along: Limit, back: Limit];
  points: LngLat[];
}

export type OnRoad = { road: MappedRoad } | { control: Control };

const DRIVEN = 'motorway|trunk|primary|secondary|tertiary|unclassified|residential|living_street|service|road';
/**
 * Both the query and controlOf read this table. A new highway row is asked for by itself, but a
 * row with another key also needs a selection of its own below.
 */
const CONTROLS: Array<[key: string, value: string, type: ControlType]> = [
  ['highway', 'traffic_signals', 'traffic_signals'],
  ['highway', 'stop', 'stop'],
  ['highway', 'give_way', 'yield'],
  ['highway', 'crossing', 'crossing'],
  ['railway', 'level_crossing', 'railroad_crossing'],
];

export const ROAD_SELECTIONS = [
  `way["highway"~"^(${DRIVEN})(_link)?$"]`,
  `node["highway"~"^(${CONTROLS.filter(([key]) => key === 'highway').map(([, value]) => value).join('|')})$"]`,
  'node["railway"="level_crossing"]',
];

export function readRoads(elements: Element[], box: Box): OnRoad[] {
  return elements.flatMap((element): OnRoad[] => {
    if (element.type === 'node') {
      const control = controlOf(element, box);
      return control ? [{ control }] : [];
    }
    const points = pointsIn(element, box);
    return points.length ? [{ road: roadOf(element, points) }] : [];
  });
}

function controlOf({ id, lat = 0, lon = 0, tags = {} }: Element, { south, west, north, east }: Box): Control | null {
  // South and west edges belong to the box, north and east edges don't, so a node on the border of
  // two adjoining boxes is counted once.
  const isHere = lat >= south && lat < north && lon >= west && lon < east;
  const type = CONTROLS.find(([key, value]) => tags[key] === value)?.[2];
  return isHere && type ? { number: id, type, lat, lng: lon } : null;
}

/** From the first piece that reaches into the box to the last. */
function pointsIn({ geometry = [] }: Element, { south, west, north, east }: Box): LngLat[] {
  const points = geometry.flatMap((point): LngLat[] => (point ? [[point.lon, point.lat]] : []));
  // Compares the rectangle around a piece with the box, so a piece that crosses it with both ends
  // outside still counts. The last point begins no piece.
  const isIn = (_: LngLat, i: number) => {
    const [a, b] = [points[i]!, points[i + 1]];
    return (
      b !== undefined &&
      Math.min(a[0], b[0]) <= east &&
      Math.max(a[0], b[0]) >= west &&
      Math.min(a[1], b[1]) <= north &&
      Math.max(a[1], b[1]) >= south
    );
  };
  const first = points.findIndex(isIn);
  // Piece i ends at point i + 1 and slice leaves out its end, hence the 2: if pieces 2 to 4 reach
  // in, points 2 to 5 stay. Pieces between them that leave the box stay too, which keeps the road
  // in one line.
  return first < 0 ? [] : points.slice(first, points.findLastIndex(isIn) + 2);
}

function roadOf({ tags = {} }: Element, points: LngLat[]): MappedRoad {
  const { ref, highway = 'road', oneway = '', junction = '' } = tags;
  const isBackward = oneway === '-1' || oneway === 'reverse';
  const isUsuallyOneWay = highway === 'motorway' || junction === 'roundabout' || junction === 'circular';
  // An explicit "no" overrules what is usual for motorways and roundabouts, but not the other way
  // round: "yes" makes any road one-way.
  const isOneWay = isBackward || ['yes', '1', 'true'].includes(oneway) || (isUsuallyOneWay && oneway !== 'no');
  const limits = ['forward', 'backward'].map((way) => readLimit(tags[`maxspeed:${way}`] ?? tags['maxspeed'])) as MappedRoad['limits'];
  return {
    // Pages that hear no name go on calling it by that of the road before.
    name: tags['name'] ?? ref?.split(';')[0] ?? '',
    ...(ref && { ref: ref.replaceAll(';', '; ').replaceAll('  ', ' ') }),
    highway,
    ...(isOneWay && { isOneWay }),
    limits: isBackward ? [limits[1], limits[0]] : limits,
    points: isBackward ? points.toReversed() : points,
  };
}

/** Beside a street there are often others that hardly anybody drives on, and over it a bridge. */
const DOUBT_M: Partial<Record<string, number>> = { service: 12, living_street: 3, motorway: 8 };

/** The road that somebody is on, most likely. */
export function nearestOf(roads: MappedRoad[], at: LatLng, heading: number | null): RoadUnder | null {
  const lngMetres = METRES_PER_DEGREE * narrowingAt(at.lat);
  let best: RoadUnder | null = null;
  let bestScore = Infinity;
  for (const road of roads) {
    const { points, isOneWay, highway, limits, name, ref } = road;
    const doubt = own(DOUBT_M, highway) ?? 0;
    for (let i = 1; i < points.length; i++) {
      const [a, b] = [points[i - 1]!, points[i]!];
      const [x, y] = [(a[0] - at.lng) * lngMetres, (a[1] - at.lat) * METRES_PER_DEGREE];
      const [dx, dy] = [(b[0] - a[0]) * lngMetres, (b[1] - a[1]) * METRES_PER_DEGREE];
      const part = nearestPart(dx, dy, -x, -y);
      const away = Math.hypot(x + dx * part, y + dy * part);
      // Heading can only add to the score, so a piece that is already too far is passed over
      // before its bearing is worked out.
      if (away + doubt >= bestScore) continue;
      const along = bearingBetween(a[1], a[0], b[1], b[0]);
      // A two-way road is taken in whichever direction fits the heading better. For a piece due
      // north and a heading of 170, that gives a bearing of 180 and 10 degrees of difference; on a
      // one-way road the bearing stays 0 and the difference 170.
      const isBack = heading !== null && !isOneWay && angleBetween(heading, along) > 90;
      const bearing = isBack ? (along + 180) % 360 : along;
      // Three degrees weigh as much as one metre: those 10 degrees add about 3 metres, the 170
      // about 57.
      const score = away + doubt + (heading === null ? 0 : angleBetween(heading, bearing) / 3);
      if (score >= bestScore) continue;
      const limit = limits[isBack ? 1 : 0];
      bestScore = score;
      best = {
        name,
        ref,
        highway,
        limitMph: limit === 'none' ? null : (limit ?? usualLimit(highway)),
        isPosted: typeof limit === 'number',
        isGuess: limit === null,
        at: { lat: a[1] + (b[1] - a[1]) * part, lng: a[0] + (b[0] - a[0]) * part },
        metresAway: away,
        bearing,
      };
    }
  }
  return best;
}

/** A map may have a crossing for each lane and each arm of a junction. To a driver those are one. */
const SAME_CROSSING_M = 35;

export function controlsWithin(found: OnRoad[], at: LatLng, metres: number): Control[] {
  const near = found.flatMap((one) =>
    'control' in one && distanceBetween(at.lat, at.lng, one.control.lat, one.control.lng) <= metres ? [one.control] : [],
  );
  const crossings = besideSame(SAME_CROSSING_M);
  // Always in the same order, or badges would change their places from one look to the next.
  return near
    .sort((a, b) => a.number - b.number)
    .filter((control) => {
      if (control.type !== 'crossing') return true;
      // As the list is sorted by now, the crossing with the lowest number stands for its
      // neighbours. One that is dropped isn't added, so it can't push out others in turn.
      const isNew = !crossings.has(control);
      if (isNew) crossings.add(control);
      return isNew;
    });
}
