/*
 * Turns route options into GeoJSON features of one segment each, leaving out options whose line
 * has already appeared, and ties each step's instruction to its stretch of that line.
 */
import { maneuverNumber } from '../../lib/guidance/maneuver-number.ts';
import type { RouteOption } from './route-option.ts';

/** Routes as GeoJSON features, each way once. */
export function featuresOf(options: RouteOption[]) {
  const lines = options.map(({ geometry }) => JSON.stringify(geometry));
  return options.filter((_, i) => lines.indexOf(lines[i]!) === i).map(featureOf);
}

function featureOf({ geometry, steps, distanceMeters: distance, durationSeconds: duration }: RouteOption) {
  let point = 0;
  const told = steps.map((step) => {
    const { maneuver, name, ref } = step;
    const isArrival = maneuver.type === 'arrive';
    const first = point;
    // The point that two steps share counts once: steps of 5 and 3 points give [0, 4] and [4, 6],
    // and the arrival [6, 6].
    if (!isArrival) point += step.geometry.coordinates.length - 1;
    return {
      instruction: isArrival ? 'Arrive at destination' : (maneuver.instruction ?? ''),
      name: (!isArrival && (name || ref)) || '-',
      distance: step.distance,
      duration: step.duration,
      type: maneuverNumber(step),
      way_points: [first, point],
    };
  });
  return { type: 'Feature', geometry, properties: { summary: { distance, duration }, segments: [{ distance, duration, steps: told }] } };
}
