import { isNameChange, readStep, type RouteStep } from '../route/route-step.ts';
import { distanceWords } from '../speech/spoken-distance.ts';
import { uncapped } from './last-word.ts';
import { followerInstruction, ownWords, spokenInstruction } from './maneuver-wording.ts';

const SAYS_NOTHING = ['Depart', 'Start route'];

/**
 * What a driver who sets out has to know: the road, how long they stay on it, and what comes then. A point of the compass
 * helps nobody. Empty where there is nothing to tell.
 */
export function startWords(steps: readonly RouteStep[]): string {
  const [first] = steps;
  if (!first) return '';
  const { road } = readStep(first);
  const turn = steps.findIndex((step, i) => i > 0 && !isNameChange(step));
  const metres = steps.slice(0, Math.max(0, turn)).reduce((sum, { distance = 0 }) => sum + distance, 0);
  if (road && metres > 0) return `Continue on ${road} for ${distanceWords(metres)}, then ${uncapped(spokenInstruction(steps[turn]!, steps[turn + 1]))}`;
  const words = ownWords(first) || followerInstruction(first, steps[1]);
  // Whoever sets out from a road without a name needs no word for it.
  return SAYS_NOTHING.includes(words) ? '' : words;
}
