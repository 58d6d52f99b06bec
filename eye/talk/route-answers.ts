import { isNextPast } from '../../browser/journey.ts';
import { kt2 } from '../../browser/kt2.ts';
import { clockTime } from '../../lib/figures.ts';
import { bannerInstruction, followerInstruction, ownWords } from '../../lib/guidance/maneuver-wording.ts';
import { wayLeftWords } from '../../lib/guidance/way-left-words.ts';
import { maneuverType, type RouteStep } from '../../lib/route/route-step.ts';
import { distanceWords } from '../../lib/speech/spoken-distance.ts';

/** On the driver's clock; undefined while nobody knows. */
export function arrivalTime(): string | undefined {
  const { active, eta } = kt2().routeGet?.() ?? {};
  return active && eta ? clockTime(eta) : undefined;
}

/** How long it still takes. */
export function timeLeft(): string {
  const route = kt2().routeGet?.();
  if (!route?.active) return 'No active route. Start navigation first.';
  const minutes = route.remainingMinutes ?? Math.ceil((route.remainingSeconds ?? 0) / 60);
  return wayLeftWords({ minutes, arrival: arrivalTime(), metres: route.remainingDistance });
}

/** A maneuver as guidance words it, with its side. */
export const wordsOf = (step: RouteStep): string => ownWords(step) || followerInstruction(step);

/** 0 while nobody knows it. */
export const metresToTurn = (): number => kt2().routeGet?.()?.distanceToManeuverM ?? kt2()._distanceToManeuverM ?? 0;

/** The maneuver ahead, with its distance where that is known. */
export function nextTurn(): string {
  const route = kt2().routeGet?.();
  // A drive that is over leaves its steps behind.
  const step = route?.active === false ? null : kt2().routeGetCurrentStep?.();
  // As the panel says.
  if (step && isNextPast()) return `${bannerInstruction({ name: kt2().currentRoadName })}.`;
  const metres = metresToTurn();
  const distance = metres > 0 && Number.isFinite(metres) && distanceWords(metres);
  if (step && maneuverType(step) === 'arrive' && distance) return `You arrive in ${distance}.`;
  const turn = step && (route?.currentInstruction || wordsOf(step));
  if (!turn) return route?.active ? 'Continue on your current route.' : 'No active route. Set a destination first.';
  return distance ? `In ${distance}, ${turn[0]!.toLowerCase()}${turn.slice(1)}.` : turn;
}
