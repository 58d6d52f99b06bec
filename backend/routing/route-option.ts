import type { LatLng, LngLat } from '../../lib/geo.ts';

export type RouteType = 'fastest' | 'scenic' | 'eco' | 'recommended' | 'avoid_tolls';

export interface Preferences {
  avoidHighways: boolean;
  avoidTolls: boolean;
  avoidFerries?: boolean;
  preferScenic?: boolean;
}

export interface RouteChoice {
  type: RouteType;
  /** A second way of the same kind. */
  isAlternate?: boolean;
}

export interface RouteRequest {
  origin: LatLng;
  destination: LatLng;
  heading: number | null;
  /** Where the driver goes on to from there, and will ask for next. */
  onward?: LatLng[];
  /** What a turn right after the start costs more than others. */
  hastyTurnSeconds: number;
  preferences: Preferences;
  types: RouteChoice[];
  withInstructions: boolean;
  /** For the AR drive page, see `features.ts`. */
  asFeatures?: boolean;
}

export interface RouteOption {
  routeId: string;
  routeType: RouteType;
  isAlternate: boolean;
  alternateOf: string | null;
  name: string;
  personality: string;
  tags: string[];
  durationSeconds: number;
  distanceMeters: number;
  geometry: GeoJSON.LineString;
  provider: string;
  steps: Step[];
}

export interface Maneuver {
  type: string;
  modifier?: string;
  /** A point of the route line. */
  location: LngLat;
  bearing_before: number;
  bearing_after: number;
  /** Which way out of a roundabout. */
  exit?: number;
  instruction?: string;
}

export interface Intersection {
  location: LngLat;
  /** Directions of all roads that meet here. */
  bearings: number[];
  /** Whether one may drive into each of them. */
  entry: boolean[];
  /** Indexes in `bearings` of the road that one comes from and of the one that one takes. */
  in?: number;
  out?: number;
  lanes?: Lane[];
  /** What the road is from here on, such as "motorway" or "toll". */
  classes?: string[];
}

export interface Lane {
  indications: string[];
  valid: boolean;
  active?: boolean;
}

export interface Step {
  maneuver: Maneuver;
  name: string;
  ref?: string;
  destinations?: string;
  exits?: string;
  mode: string;
  driving_side: string;
  distance: number;
  duration: number;
  geometry: GeoJSON.LineString;
  intersections: Intersection[];
}
