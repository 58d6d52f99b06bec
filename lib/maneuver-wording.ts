import { firstDestination, maneuverModifier, maneuverType, roadLabel, type RouteStep, text } from './route-step.ts';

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

export const followerInstruction = (step: RouteStep | null | undefined) => instruction(step, FOLLOWER);
export const engineInstruction = (step: RouteStep | null | undefined) => instruction(step, ENGINE);
export const bannerInstruction = (step: RouteStep | null | undefined) => instruction(step, BANNER);

/** As it is said ahead of the maneuver. Empty for an unnamed end, since "You have arrived" is true only once the driver has. */
export const announcedInstruction = (step: RouteStep) =>
  maneuverType(step) === 'arrive' && !roadLabel(step) ? '' : followerInstruction(step);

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
function instruction(step: RouteStep | null | undefined, dialect: Dialect): string {
  if (!step) return '';
  const label = roadLabel(step);
  const own = text(step.maneuver?.instruction);
  if (own && dialect.takesOwnText(own, label)) return own;

  const modifier = maneuverModifier(step);
  const onto = (words: string) => (label ? `${words} onto ${label}` : words);
  const continueOn = (unnamed: string) => (label ? `Continue on ${label}` : unnamed);

  switch (maneuverType(step)) {
    case 'arrive':
      return label ? `Arrive at ${label}` : 'You have arrived';
    case 'depart':
      return label ? `Head ${modifier || 'straight'} on ${label}` : dialect.unnamedDepart;
    case 'end of road':
      return onto(dialect.endOfRoad[sideOf(modifier) ?? 'other']);
    case 'new name':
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
      return 'Enter the roundabout';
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
  const toward = firstDestination(step) || dialect.rampRoad(step);
  return [exits && `Take Exit ${exits}`, toward && `toward ${toward}`].filter(Boolean).join(' ') || 'Take the ramp';
}
