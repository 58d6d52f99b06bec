import { bearingBetween, distanceBetween, type LatLng } from '../../lib/geo.ts';
import type { FeatureStep } from '../state/route.ts';
import { type HighwayMeta, readHighway } from './highway.ts';

/** A place on the way: where a step ends or, on a route without steps, where the line bends. */
export interface Waypoint extends LatLng {
  bearing: number;
  /** Of the route line. */
  point: number;
  /** Degrees by which the line bends here, to the right; on a route without steps. */
  turn?: number;
  /** Of the step that ends here, like all that follows. */
  name?: string;
  instruction?: string;
  /** Metres. */
  distance?: number;
  type?: number;
  highway?: HighwayMeta;
  stepIndex?: number;
}

/** What the driver has to do at a waypoint. */
export interface Maneuver extends LatLng {
  /** As the route service words it. */
  instruction: string;
  /** The street it leads onto. */
  street: string;
  type?: number;
  highway?: HighwayMeta;
  /** Degrees from north of the way after it. */
  bearing: number;
  isArrival: boolean;
}

export function cleanStreet(name?: string): string {
  const street = (name ?? '').trim();
  return /^(-|unnamed road)?$/i.test(street) ? '' : street;
}

/** The street that an instruction names. A side, as in "the ramp on the left", is none. */
export function streetFromInstruction(text?: string): string {
  const found = /\bonto\s+(.*)/i.exec(text ?? '') ?? /\bon\s+(?!the (?:left|right)\b)(.*)/i.exec(text ?? '');
  return cleanStreet(found?.[1]);
}

const BEND = 10;
const CLOSE_M = 50;

export function waypointsOf(coords: readonly LatLng[], steps: readonly FeatureStep[]): Waypoint[] {
  if (coords.length < 2) return [];
  return steps.length ? steps.map((step, index) => atStepEnd(coords, step, index)) : atBends(coords);
}

/** Degrees from one direction to the other: right is more, left less than 0. */
const turnBetween = (from: number, to: number): number => ((((to - from) % 360) + 540) % 360) - 180;

const STRAIGHT = 22;
const turnWord = (turn = 0) => (turn < -STRAIGHT ? 'Turn left' : turn > STRAIGHT ? 'Turn right' : 'Continue');

const bearingOf = (a: LatLng, b: LatLng) => bearingBetween(a.lat, a.lng, b.lat, b.lng);

/** The points of the line that a step covers. */
function pointsOfStep(coords: readonly LatLng[], { way_points }: FeatureStep, index: number): [first: number, last: number] {
  const within = (point: unknown) => Math.min(coords.length - 1, Math.max(0, Number(point) || 0));
  const [first, last] = way_points ?? [0, index + 1];
  return [within(first), within(last)];
}

function atStepEnd(coords: readonly LatLng[], step: FeatureStep, index: number): Waypoint {
  const [first, last] = pointsOfStep(coords, step, index);
  const { lat, lng } = coords[last]!;
  const name = cleanStreet(step.name);
  return {
    lat,
    lng,
    bearing: bearingOf(coords[first]!, coords[last]!),
    point: last,
    name,
    instruction: step.instruction ?? '',
    distance: step.distance ?? 0,
    type: step.type,
    highway: readHighway(step.instruction, name),
    stepIndex: index,
  };
}

function atBends(coords: readonly LatLng[]): Waypoint[] {
  let lastBearing = bearingOf(coords[0]!, coords[1]!);
  const waypoints: Waypoint[] = [];
  for (let i = 1; i < coords.length - 1; i += 1) {
    const bearing = bearingOf(coords[i]!, coords[i + 1]!);
    const turn = turnBetween(lastBearing, bearing);
    if (Math.abs(turn) <= BEND && i < coords.length - 2) continue;
    waypoints.push({ ...coords[i]!, bearing, turn, point: i });
    lastBearing = bearing;
  }
  const end = coords.at(-1)!;
  const last = waypoints.at(-1);
  const isNew = !last || distanceBetween(last.lat, last.lng, end.lat, end.lng) > CLOSE_M;
  return isNew ? [...waypoints, { ...end, bearing: lastBearing, point: coords.length - 1 }] : waypoints;
}

const ARRIVAL = 'Arrive at destination';

/** For steps without a text, by the route service's kind of maneuver. */
const WORDS: Record<number, string | undefined> = {
  0: 'Make a U-turn',
  1: 'Turn sharp left',
  2: 'Turn left',
  3: 'Slight left',
  5: 'Slight right',
  6: 'Turn right',
  7: 'Turn sharp right',
  8: 'Enter the roundabout',
  9: 'Take the ramp',
};

export function wordsFor(type: number | undefined, street: string): string {
  const words = WORDS[type ?? -1];
  if (!street) return words ?? 'Continue';
  return words ? `${words} onto ${street}` : `Continue on ${street}`;
}

/** What happens at a waypoint is what the next step tells; the waypoint itself carries the step that ends there. */
export function maneuverAt(waypoints: readonly Waypoint[], index: number): Maneuver | null {
  const here = waypoints[index];
  if (!here) return null;
  const next = waypoints[index + 1];
  const { lat, lng, bearing } = here;
  // Routes end with a step without length, which only says that the driver is there.
  const isArrival = !next || (index + 2 === waypoints.length && next.point === here.point);
  if (isArrival) return { lat, lng, bearing, instruction: ARRIVAL, street: '', isArrival };
  if (next.instruction === undefined) return { lat, lng, bearing, instruction: turnWord(here.turn), street: '', isArrival };
  const { instruction, name, type, highway } = next;
  const street = name || streetFromInstruction(instruction);
  return { lat, lng, bearing: next.bearing, instruction: instruction || wordsFor(type, street), street, type, highway, isArrival };
}

const STRAIGHT_ON = 4;

/** Where the road only gets another name there is nothing to do. */
export const isNewName = ({ isArrival, type, instruction }: Maneuver): boolean =>
  !isArrival && type === STRAIGHT_ON && /^continue/i.test(instruction);
