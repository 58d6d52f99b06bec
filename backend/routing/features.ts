import type { RouteChoice, RouteOption } from './options.ts';
import type { Step } from './steps.ts';

/** What the AR drive page chooses from, the way that it starts by itself first. */
export const FEATURE_CHOICES: RouteChoice[] = [{ type: 'recommended' }, { type: 'fastest' }, { type: 'scenic' }];

const STRAIGHT = 4;
const TURNS: Record<string, number> = {
  uturn: 0,
  'sharp left': 1,
  left: 2,
  'slight left': 3,
  'slight right': 5,
  right: 6,
  'sharp right': 7,
};
const ROUNDABOUT = 8;
const RAMP = 9;

function maneuverNumber({ type, modifier = '' }: Step['maneuver']): number {
  if (type === 'depart' || type === 'arrive') return STRAIGHT;
  if (type === 'roundabout') return ROUNDABOUT;
  if (type.endsWith(' ramp') && !modifier.includes('left')) return RAMP;
  return TURNS[modifier] ?? STRAIGHT;
}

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
    if (!isArrival) point += step.geometry.coordinates.length - 1;
    return {
      instruction: isArrival ? 'Arrive at destination' : (maneuver.instruction ?? ''),
      name: (!isArrival && (name || ref)) || '-',
      distance: step.distance,
      duration: step.duration,
      type: maneuverNumber(maneuver),
      way_points: [first, point],
    };
  });
  return { type: 'Feature', geometry, properties: { summary: { distance, duration }, segments: [{ distance, duration, steps: told }] } };
}
