import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { isNameChange, isRoundaboutExit, readStep, type RouteStep, type Turn } from '../../lib/route/route-step.ts';
import type { FeatureStep, ToldStep } from '../state/route.ts';
import { bearingOf, cleanStreet, toldSteps, turnBetween } from './feature-step.ts';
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
  step?: ToldStep;
}

/** What the driver has to do at a waypoint. */
export interface Maneuver extends LatLng {
  /** As it is shown and said. */
  instruction: string;
  /** The street it leads onto. */
  street: string;
  /** The route service's number for it. */
  type?: number;
  step: RouteStep;
  highway?: HighwayMeta;
  /** Degrees from north of the way after it. */
  bearing: number;
  isArrival: boolean;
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
  return steps.length ? toldSteps(steps, coords).map((step, index) => atStepEnd(coords, step, index)) : atBends(coords);
}

const STRAIGHT = 22;
const turnOf = (degrees = 0): Turn => (degrees < -STRAIGHT ? 'left' : degrees > STRAIGHT ? 'right' : 'straight');

function atStepEnd(coords: readonly LatLng[], step: ToldStep, index: number): Waypoint {
  const [first, last] = step.way_points;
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
    highway: { ...readHighway(step.instruction, name), side: readStep(step).side },
    stepIndex: index,
    step,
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

/** What happens at a waypoint is what the next step tells; the waypoint itself carries the step that ends there. */
export function maneuverAt(waypoints: readonly Waypoint[], index: number): Maneuver | null {
  const here = waypoints[index];
  if (!here) return null;
  const next = waypoints[index + 1];
  const { lat, lng, bearing } = here;
  // Routes end with a step without length, which only says that the driver is there.
  const isArrival = !next || (index + 2 === waypoints.length && next.point === here.point);
  if (isArrival) return { lat, lng, bearing, instruction: ARRIVAL, street: '', step: { maneuver: { type: 'arrive' } }, isArrival };
  const { step, name, type, highway } = next;
  if (!step) {
    const modifier = turnOf(here.turn);
    return {
      lat,
      lng,
      bearing,
      instruction: modifier === 'straight' ? 'Continue' : `Turn ${modifier}`,
      street: '',
      step: { maneuver: { modifier } },
      isArrival,
    };
  }
  const { instruction } = step.maneuver;
  return { lat, lng, bearing: next.bearing, instruction, street: name || streetFromInstruction(instruction), type, step, highway, isArrival };
}

/** Where the road only gets another name there is nothing to do. */
export const isNewName = ({ step }: Maneuver): boolean => isNameChange(step);

/** Who knows the maneuver before it needs no word of it yet: the way out of a roundabout is told with the way in. */
export const isToldBefore = (maneuver: Maneuver): boolean => isNewName(maneuver) || isRoundaboutExit(maneuver.step);
