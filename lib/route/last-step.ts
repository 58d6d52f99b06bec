import { placeReached } from '../open-drive.ts';
import { maneuverType, type RouteStep, readStep } from './route-step.ts';

/**
 * The steps of a route with the last one named after the place that it leads to: the service names the road, on which the
 * driver is already. Its own words stay where they tell on which side the place lies.
 */
export function endingAt(steps: RouteStep[], destination: { name?: string; address?: string } | null): RouteStep[] {
  const last = steps.at(-1);
  if (!last || !destination || maneuverType(last) !== 'arrive') return steps;
  const name = placeReached(destination);
  const { words } = readStep(last);
  const instruction = words && !/^your destination/i.test(words) ? `Arrive at ${name}` : last.maneuver?.instruction;
  return [...steps.slice(0, -1), { ...last, name, ref: undefined, maneuver: { ...last.maneuver, instruction } }];
}
