/*
 * Puts the driver's raw position in front of a route's coordinates and adds the stretch from there
 * to the totals and the steps. The feature passed in is not changed: the result is a new one, or
 * the same object if there is no lead or no first step.
 */
import { maneuverNumber } from '../../lib/guidance/maneuver-number.ts';
import type { ForwardOrigin } from '../../lib/route/reroute-controller.ts';
import { leadInto } from '../../lib/route/reroute-origin.ts';
import type { FeatureStep, RouteFeature } from '../state/route.ts';

/** The route from where the driver is, though it was asked for from a little ahead. */
export function fromDriver(feature: RouteFeature, origin: ForwardOrigin): RouteFeature {
  const { geometry, properties } = feature;
  const lead = leadInto(geometry.coordinates, origin);
  const [segment, ...segments] = properties?.segments ?? [];
  const [first, ...steps] = (segment?.steps ?? []).filter(Boolean).map(onePointLater);
  if (!lead || !first) return feature;
  const { metres, seconds, turn } = lead;
  const { distance = 0, duration = 0 } = properties?.summary ?? {};
  // With a turn, the lead becomes a step of its own and the first step starts at point 1. Without
  // one, the first step is stretched back to point 0: [0, 5], shifted to [1, 6], ends as [0, 6].
  const begin: FeatureStep[] = turn
    ? [
        { instruction: 'Depart', distance: metres, way_points: [0, 1] },
        // Worded by its kind and street.
        { ...first, instruction: '', type: maneuverNumber({ maneuver: { modifier: turn } }) },
      ]
    : [{ ...first, distance: metres + (first.distance ?? 0), way_points: [0, first.way_points?.[1] ?? 1] }];
  return {
    ...feature,
    geometry: { ...geometry, coordinates: [[origin.rawLng, origin.rawLat], ...geometry.coordinates] },
    properties: {
      ...properties,
      summary: { distance: distance + metres, duration: duration + seconds },
      segments: [{ ...segment, steps: [...begin, ...steps] }, ...segments],
    },
  };
}

/**
 * One point is put in front of the geometry, so every index must move up by one to keep naming the
 * same place.
 */
const onePointLater = ({ way_points: points, ...step }: FeatureStep): FeatureStep =>
  points ? { ...step, way_points: [points[0] + 1, points[1] + 1] } : step;
