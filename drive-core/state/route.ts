import type { LatLng, LngLat } from '../../lib/geo.ts';
import type { RouteRecord } from '../../lib/route/route-record.ts';
import type { RouteStep } from '../../lib/route/route-step.ts';

/** One step of a route as the route service tells it to this page. Every field may be missing. */
export interface FeatureStep extends RouteStep {
  instruction?: string;
  /** The street; "-" where it has no name. */
  name?: string;
  /** Kind of maneuver: 1 to 3 lead left, 4 straight on, 5 to 7 right. */
  type?: number;
  /** The first and last point of the route line that the step covers. */
  way_points?: [first: number, last: number];
}

/** The same with all that the other pages' route service tells. */
export interface ToldStep extends FeatureStep {
  maneuver: NonNullable<RouteStep['maneuver']> & { instruction: string };
  way_points: [first: number, last: number];
}

export interface RouteSegment {
  steps?: FeatureStep[];
}

export interface RouteSummary {
  /** Metres. */
  distance?: number;
  /** Seconds. */
  duration?: number;
}

/** A way to the destination as the route service offers it. */
export interface RouteFeature {
  geometry: { coordinates: LngLat[] };
  properties?: { summary?: RouteSummary; segments?: RouteSegment[] };
  /** Where a loop turns. */
  via?: RouteRecord['via'];
}

export interface DriveDestination extends LatLng {
  name: string;
}

/** The way that is being driven. */
export interface ActiveRoute {
  feature: RouteFeature;
  geometry: LngLat[];
  summary: RouteSummary;
  segments: RouteSegment[];
  steps: ToldStep[];
  dest: DriveDestination;
}
