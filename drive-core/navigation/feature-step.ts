import { bearingBetween, type LatLng } from '../../lib/geo.ts';
import { RAMP, ROUNDABOUT, turnOf } from '../../lib/guidance/maneuver-number.ts';
import { deedIn, followerInstruction, ownWords } from '../../lib/guidance/maneuver-wording.ts';
import { roadLabel, type StepKind, turnIn } from '../../lib/route/route-step.ts';
import type { FeatureStep, ToldStep } from '../state/route.ts';
import { readHighway } from './highway.ts';

/** Empty for a street without a name. */
export const cleanStreet = (name?: string): string => roadLabel({ name });

/** For steps without a text, by the route service's kind of maneuver. */
const WORDS: Record<number, string | undefined> = {
  0: 'Make a U-turn',
  1: 'Turn sharp left',
  2: 'Turn left',
  3: 'Slight left',
  5: 'Slight right',
  6: 'Turn right',
  7: 'Turn sharp right',
  8: 'Enter the roundabout',
  9: 'Take the ramp',
};

function wordsFor(type: number | undefined, street: string): string {
  const words = WORDS[type ?? -1];
  if (!street) return words ?? 'Continue';
  return words ? `${words} onto ${street}` : `Continue on ${street}`;
}

/** The first that fits counts. */
const KINDS: ReadonlyArray<[words: RegExp, kind: StepKind]> = [
  [/^exit the (roundabout|rotary)/i, 'exit roundabout'],
  [/\b(roundabout|rotary)\b/i, 'roundabout'],
  [/\bexit\b/i, 'off ramp'],
  [/\bramp\b/i, 'on ramp'],
  [/^merge\b/i, 'merge'],
  [/^keep\b/i, 'fork'],
  [/^continue\b/i, 'new name'],
];

/** Degrees from one direction to the other: right is more, left less than 0. */
export const turnBetween = (from: number, to: number): number => ((((to - from) % 360) + 540) % 360) - 180;
export const bearingOf = (a: LatLng, b: LatLng): number => bearingBetween(a.lat, a.lng, b.lat, b.lng);

/** Where traffic keeps to the left, one turns left into a roundabout. */
function trafficAt(line: readonly LatLng[], point: number): 'left' | 'right' {
  const [before, here, after] = [line[point - 1], line[point], line[point + 1]];
  return before && here && after && turnBetween(bearingOf(before, here), bearingOf(here, after)) < 0 ? 'left' : 'right';
}

function tell(step: FeatureStep, index: number, line: readonly LatLng[]): ToldStep {
  const within = (point: unknown) => Math.min(line.length - 1, Math.max(0, Number(point) || 0));
  const [first, last] = [within(step.way_points?.[0]), within(step.way_points?.[1] ?? index + 1)];
  const name = cleanStreet(step.name);
  const words = step.instruction || wordsFor(step.type, name);
  const deed = deedIn(words);
  const kind = step.type === ROUNDABOUT ? 'roundabout' : (KINDS.find(([pattern]) => pattern.test(deed))?.[1] ?? 'turn');
  const { lat, lng } = line[first]!;
  const told: ToldStep = {
    ...step,
    way_points: [first, last],
    maneuver: {
      type: index === 0 ? 'depart' : first === line.length - 1 ? 'arrive' : kind,
      modifier: turnOf(step.type) ?? turnIn(deed) ?? (step.type === RAMP ? 'slight right' : undefined),
      instruction: words,
      location: [lng, lat],
    },
    ...(kind === 'off ramp' && { exits: readHighway(deed).exitNumber }),
    ...(kind.endsWith(' ramp') && { destinations: / towards? (.+)$/i.exec(words)?.[1] }),
    ...(kind === 'roundabout' && { driving_side: trafficAt(line, first) }),
  };
  // Where the text leaves out the side, the other pages' words tell it.
  return ownWords(told) ? told : { ...told, maneuver: { ...told.maneuver, instruction: followerInstruction(told) } };
}

/** A step is read where it arrives; one that has been, or comes from another page's route, stays as it is. */
export const toldSteps = (steps: readonly FeatureStep[], line: readonly LatLng[]): ToldStep[] =>
  steps.map((step, i) => ('maneuver' in step ? (step as ToldStep) : tell(step, i, line)));
