import { firstDestination, isNameChange, isRoundaboutExit, maneuverModifier, maneuverType, roadLabel, type RouteStep, text } from './route-step.ts';

/**
 * Three modules put a maneuver into words, and on purpose not all alike: the route follower speaks from the step's
 * fields alone, the guidance engine and the banner fill in for steps that come without its wording.
 */
interface Dialect {
  /** Whether the text that the route service gave is taken as it stands. */
  takesOwnText: (own: string, label: string) => boolean;
  unnamedDepart: string;
  endOfRoad: { left: string; right: string; other: string };
  /** Where a ramp without signposted destinations leads. */
  rampRoad: (step: RouteStep) => string;
  unnamedStraight: string;
}

const AT_INTERSECTION = {
  left: 'At the intersection, turn left',
  right: 'At the intersection, turn right',
  other: 'At the intersection, continue',
};

const FOLLOWER: Dialect = {
  takesOwnText: () => false,
  unnamedDepart: 'Depart',
  endOfRoad: { left: 'Turn left', right: 'Turn right', other: 'Turn' },
  rampRoad: (step) => text(step.name),
  unnamedStraight: 'Continue',
};

const ENGINE: Dialect = {
  takesOwnText: (own, label) => own.toLowerCase() !== label.toLowerCase(),
  unnamedDepart: 'Start route',
  endOfRoad: AT_INTERSECTION,
  rampRoad: roadLabel,
  unnamedStraight: 'Continue straight',
};

const BANNER: Dialect = { ...ENGINE, takesOwnText: () => true };

type Step = RouteStep | null | undefined;

/** The step after it tells where a roundabout is left. */
export const followerInstruction = (step: Step, next?: Step) => instruction(step, next, FOLLOWER);
export const engineInstruction = (step: Step, next?: Step) => instruction(step, next, ENGINE);
export const bannerInstruction = (step: Step, next?: Step) => instruction(step, next, BANNER);

/** Containment decides, so the sharper words stand before "left" and "right". */
const TURNS = [
  ['uturn', 'Make a U-turn'],
  ['sharp left', 'Turn sharp left'],
  ['sharp right', 'Turn sharp right'],
  ['slight left', 'Bear left'],
  ['slight right', 'Bear right'],
  ['left', 'Turn left'],
  ['right', 'Turn right'],
] as const;

/** Empty for no step. */
function instruction(step: Step, next: Step, dialect: Dialect): string {
  if (!step) return '';
  const label = roadLabel(step);
  const own = ownInstruction(step);
  if (own && dialect.takesOwnText(own, label)) return own;

  const modifier = maneuverModifier(step);
  const onto = (words: string) => (label ? `${words} onto ${label}` : words);
  const continueOn = (unnamed: string) => (label ? `Continue on ${label}` : unnamed);

  switch (maneuverType(step)) {
    case 'arrive':
      // Read and heard on the way there, so it can't say that the driver has arrived.
      return label ? `Arrive at ${label}` : 'Arrive at your destination';
    case 'depart':
      return label ? `Head ${modifier || 'straight'} on ${label}` : dialect.unnamedDepart;
    case 'end of road':
      return onto(dialect.endOfRoad[sideOf(modifier) ?? 'other']);
    case 'new name':
      if (!isNameChange(step)) break;
      return continueOn('Continue straight');
    case 'notification':
      return continueOn('Continue');
    case 'off ramp':
    case 'on ramp':
      return rampText(step, dialect);
    case 'fork':
      return onto(`Keep ${sideOf(modifier) ?? 'straight'}`);
    case 'merge':
      return onto('Merge');
    case 'roundabout':
    case 'rotary':
      return roundaboutText(step, next);
    case 'exit roundabout':
    case 'exit rotary':
      return onto('Exit the roundabout');
  }
  const turn = TURNS.find(([word]) => modifier.includes(word));
  if (turn) return onto(turn[1]);
  return continueOn(modifier.includes('straight') ? dialect.unnamedStraight : 'Continue');
}

function sideOf(modifier: string): 'left' | 'right' | null {
  if (modifier.includes('left')) return 'left';
  return modifier.includes('right') ? 'right' : null;
}

function rampText(step: RouteStep, dialect: Dialect): string {
  const exits = text(step.exits);
  const side = sideOf(maneuverModifier(step));
  const way = maneuverType(step) === 'off ramp' ? 'exit' : 'ramp';
  const words = exits ? `Take Exit ${exits}` : `Take the ${way}${side ? ` on the ${side}` : ''}`;
  const toward = firstDestination(step) || dialect.rampRoad(step);
  return toward ? `${words} toward ${toward}` : words;
}

/** "Enter the roundabout, take the 2nd exit onto Elm Street". The road is named by the step that leaves the roundabout. */
function roundaboutText(step: RouteStep, next: Step): string {
  const exit = next && isRoundaboutExit(next) ? next : step;
  const label = roadLabel(exit);
  const toward = firstDestination(exit);
  const where = label ? ` onto ${label}` : toward && ` toward ${toward}`;
  const number = step.maneuver?.exit;
  return number ? `Enter the roundabout, take the ${ordinal(number)} exit${where}` : 'Enter the roundabout';
}

function ordinal(number: number): string {
  const ending = number % 100 > 10 && number % 100 < 14 ? 'th' : (['th', 'st', 'nd', 'rd'][number % 10] ?? 'th');
  return `${number}${ending}`;
}

/** What the route service says itself, without the full stop that some put. */
export const ownInstruction = (step: RouteStep) => text(step.maneuver?.instruction).replace(/\.$/, '');
