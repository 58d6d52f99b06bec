import { isNextPast } from '../../browser/journey.ts';
import { clockTime } from '../../lib/figures.ts';
import { bannerInstruction, followerInstruction, ownWords } from '../../lib/guidance/maneuver-wording.ts';
import { wayLeftWords } from '../../lib/guidance/way-left-words.ts';
import { maneuverType, type RouteStep } from '../../lib/route/route-step.ts';
import { distanceWords } from '../../lib/speech/spoken-distance.ts';
import { app } from '../app.ts';

/** On the driver's clock; undefined while nobody knows. */
export function arrivalTime(): string | undefined {
  const { active, eta } = app().routeGet?.() ?? {};
  return active && eta ? clockTime(eta) : undefined;
}

/** How long it still takes. */
export function timeLeft(): string {
  const route = app().routeGet?.();
  if (!route?.active) return 'No active route. Start navigation first.';
  const minutes = route.remainingMinutes ?? Math.ceil((route.remainingSeconds ?? 0) / 60);
  return wayLeftWords({ minutes, arrival: arrivalTime(), metres: route.remainingDistance });
}

/** A maneuver as guidance words it, with its side. */
export const wordsOf = (step: RouteStep): string => ownWords(step) || followerInstruction(step);

/** 0 while nobody knows it. */
export const metresToTurn = (): number => app().routeGet?.()?.distanceToManeuverM ?? app()._distanceToManeuverM ?? 0;

/** The maneuver ahead, with its distance where that is known. */
export function nextTurn(): string {
  const route = app().routeGet?.();
  // A drive that is over leaves its steps behind.
  const step = route?.active === false ? null : app().routeGetCurrentStep?.();
  // As the panel says.
  if (step && isNextPast()) return `${bannerInstruction({ name: app().currentRoadName })}.`;
  const metres = metresToTurn();
  const distance = metres > 0 && Number.isFinite(metres) && distanceWords(metres);
  if (step && maneuverType(step) === 'arrive' && distance) return `You arrive in ${distance}.`;
  const turn = step && (route?.currentInstruction || wordsOf(step));
  if (!turn) return route?.active ? 'Continue on your current route.' : 'No active route. Set a destination first.';
  return distance ? `In ${distance}, ${turn[0]!.toLowerCase()}${turn.slice(1)}.` : turn;
}
