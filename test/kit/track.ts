import { angleBetween, type LatLng, type LngLat, pointAt } from '../../lib/geo.ts';
import type { RouteOption } from '../../lib/route/route-option.ts';
import { type MeasuredLine, measure } from './line.ts';

/** What a phone reports of its position. */
export interface Reading extends LatLng {
  /** Metres per second. */
  speed: number | null;
  /** Degrees clockwise from north; a phone that stands has none. */
  heading: number | null;
  /** Metres. */
  accuracy: number;
}

/** Readings with the second at which each comes, counted from the track's start. */
export type Track = Array<Reading & { at: number }>;

export interface Manner {
  /** Metres per second that the driver keeps to, by the metres driven so far. */
  limit?: (metres: number) => number;
  /** Where the driver stops on the way, and for how long. */
  stops?: Array<{ metres: number; seconds: number }>;
  /** Speed at the start, metres per second. */
  from?: number;
}

const CITY_LIMIT = 13.4;
const ACCURACY = 5;
/** Metres per second, each second. */
const SPEEDS_UP = 2;
const SLOWS_DOWN = 2.5;
/** Metres between the points at which the driver's speed is worked out. */
const STEP = 2;
/** A bend is judged by the road so many metres before and behind a point. */
const BEND = 10;
const SLOWEST_IN_BENDS = 3;

/**
 * Drives along a line, or a route at the speeds that it expects, as a careful driver would: within the limit, slower in
 * bends, at rest at the end.
 */
export function driveAlong(way: LngLat[] | RouteOption, manner: Manner = {}): Track {
  if (!Array.isArray(way)) return driveAlong(way.geometry!.coordinates!, { limit: pace(way), ...manner });
  const road = measure(way);
  const track: Track = [];
  let previous = { time: 0, metres: 0, speed: manner.from ?? 0 };
  for (const moment of moments(road, manner)) {
    while (track.length <= moment.time) {
      const part = (track.length - previous.time) / (moment.time - previous.time || 1);
      const metres = previous.metres + (moment.metres - previous.metres) * part;
      const speed = previous.speed + (moment.speed - previous.speed) * part;
      const heading = speed > 0.5 ? road.headingAt(metres) : null;
      track.push({ at: track.length, ...road.at(metres), speed, heading, accuracy: ACCURACY });
    }
    previous = moment;
  }
  return [...track, ...standAt(road.at(road.length), 1).map((end) => ({ ...end, at: track.length }))];
}

/** The speed that a route expects on each of its steps. */
function pace({ steps = [] }: RouteOption): Manner['limit'] {
  let end = 0;
  const stretches = steps.map(({ distance = 0, duration = 0 }) => ({ end: (end += distance), speed: distance / duration || CITY_LIMIT }));
  return (metres) => stretches.find((stretch) => metres < stretch.end)?.speed ?? CITY_LIMIT;
}

/** When the driver is where, and how fast, in steps of a few metres. */
function moments(road: MeasuredLine, { limit = () => CITY_LIMIT, stops = [], from = 0 }: Manner) {
  const last = Math.max(1, Math.round(road.length / STEP));
  const step = road.length / last;
  const waits = new Map(stops.map(({ metres, seconds }) => [Math.round(metres / step), seconds]));

  const speeds = Array.from({ length: last + 1 }, (_, i) => {
    const bend = angleBetween(road.headingAt(i * step - BEND), road.headingAt(i * step + BEND));
    return waits.has(i) ? 0 : Math.min(limit(i * step), Math.max(SLOWEST_IN_BENDS, 450 / bend));
  });
  speeds[0] = from;
  speeds[last] = 0;
  const keepTo = (i: number, neighbour: number, change: number) => {
    speeds[i] = Math.min(speeds[i]!, Math.sqrt(speeds[neighbour]! ** 2 + 2 * change * step));
  };
  for (let i = 1; i <= last; i++) keepTo(i, i - 1, SPEEDS_UP);
  for (let i = last - 1; i >= 0; i--) keepTo(i, i + 1, SLOWS_DOWN);

  let time = 0;
  return speeds.flatMap((speed, i) => {
    if (i > 0) time += (2 * step) / (speeds[i - 1]! + speed);
    const moment = { time, metres: i * step, speed };
    const wait = waits.get(i);
    if (!wait) return [moment];
    time += wait;
    return [moment, { ...moment, time }];
  });
}

/** Stands at a place. */
export function standAt({ lat, lng }: LatLng, seconds: number): Track {
  return Array.from({ length: seconds }, (_, at) => ({ at, lat, lng, speed: 0, heading: null, accuracy: ACCURACY }));
}

/** One track after the other. */
export function inTurn(...tracks: Track[]): Track {
  let begin = 0;
  return tracks.flatMap((track) => {
    const moved = track.map((reading) => ({ ...reading, at: begin + reading.at }));
    begin = (moved.at(-1)?.at ?? begin - 1) + 1;
    return moved;
  });
}

type Change = Partial<Reading> | ((reading: Reading) => Partial<Reading> | null);

/** Changes the readings of some seconds: weak signal, no heading. A change to null leaves them out, as a tunnel does. */
export function during(track: Track, [from, to]: [number, number], change: Change): Track {
  return track.flatMap((reading) => {
    if (reading.at < from || reading.at > to) return [reading];
    const changed = typeof change === 'function' ? change(reading) : change;
    return changed ? [{ ...reading, ...changed }] : [];
  });
}

/** Readings that wander around the true place, the same way each time. */
export function jitter(metres: number): Change {
  let count = 0;
  return ({ lat, lng }) => pointAt(lat, lng, (count++ * 137.5) % 360, metres * ((count % 5) / 4));
}

/** The line of a driver who misses a turn: along the line for some metres, then straight on for some more. */
export function goingStraightAfter(line: LngLat[], metres: number, further: number): LngLat[] {
  const road = measure(line);
  const turn = road.at(metres);
  const end = pointAt(turn.lat, turn.lng, road.headingAt(metres - 1), further);
  return [...road.until(metres), [end.lng, end.lat]];
}
