import type { LngLat } from '../../lib/geo.ts';

export type RoadClass = 'motorway' | 'trunk' | 'primary' | 'secondary' | 'tertiary' | 'minor';

export interface Road {
  kind: RoadClass;
  name: string;
  /** Road number, such as "I-47". */
  ref?: string;
  /** Miles per hour. */
  limit: number;
  /** How well the limit is known: read from a sign, guessed from the kind of road, or not at all. */
  limitKnown: 'posted' | 'estimated' | 'unknown';
  oneWay?: boolean;
  /** Part of a roundabout. */
  circle?: boolean;
  toll?: boolean;
  scenic?: boolean;
  /** A ramp between a highway and another road. */
  ramp?: { toward: string; exit?: string };
}

/** A stretch of road. Traffic can change to other roads at its joints only. */
export interface Way {
  road: Road;
  points: LngLat[];
  /** Indexes of the points that are joints; the first and the last point always are. */
  joints: number[];
  /** House numbers at its first and its last point. */
  houses?: [number, number];
}

export function isHighway(road: Road): boolean {
  return road.kind === 'motorway' || road.kind === 'trunk';
}

/** A road that people live and shop on. */
export function isStreet(road: Road): boolean {
  return !isHighway(road) && !road.circle;
}
