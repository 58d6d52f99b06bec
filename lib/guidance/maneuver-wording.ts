import { isRoundaboutExit, readStep, type RouteStep, type Side, type StepReading, type Turn } from '../route/route-step.ts';

/**
 * Three modules put a maneuver into words, and on purpose not all alike: the route follower speaks from the step's
 * fields alone, the guidance engine and the banner fill in for steps that come without its wording.
 */
interface Dialect {
  /** Whether the text that the route service gave is taken as it stands, where it tells the side. */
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
  rampRoad: ({ name }) => readStep({ name }).road,
  unnamedStraight: 'Continue',
};

const ENGINE: Dialect = {
  takesOwnText: (own, label) => own.toLowerCase() !== label.toLowerCase(),
  unnamedDepart: 'Start route',
  endOfRoad: AT_INTERSECTION,
  rampRoad: (step) => readStep(step).road,
  unnamedStraight: 'Continue straight',
};

const BANNER: Dialect = { ...ENGINE, takesOwnText: () => true };

type Step = RouteStep | null | undefined;

/** The step after it tells where a roundabout is left. */
export const followerInstruction = (step: Step, next?: Step) => instruction(step, next, FOLLOWER);
export const engineInstruction = (step: Step, next?: Step) => instruction(step, next, ENGINE);
export const bannerInstruction = (step: Step, next?: Step) => instruction(step, next, BANNER);

const TURN_WORDS: Partial<Record<Turn, string>> = {
  uturn: 'Make a U-turn',
  'sharp left': 'Turn sharp left',
  left: 'Turn left',
  'slight left': 'Bear left',
  'slight right': 'Bear right',
  right: 'Turn right',
  'sharp right': 'Turn sharp right',
};

/** Empty for no step. */
function instruction(step: Step, next: Step, dialect: Dialect): string {
  if (!step) return '';
  const reading = readStep(step);
  const { kind, turn, side, road } = reading;
  const own = ownWords(step);
  if (own && dialect.takesOwnText(own, road)) return own;

  const onto = (words: string) => (road ? `${words} onto ${road}` : words);
  const continueOn = (unnamed: string) => (road ? `Continue on ${road}` : unnamed);

  switch (kind) {
    case 'arrive':
      // Read and heard on the way there, so it can't say that the driver has arrived.
      return road ? `Arrive at ${road}` : 'Arrive at your destination';
    case 'depart':
      return road ? `Head ${turn ?? 'straight'} on ${road}` : dialect.unnamedDepart;
    case 'end of road':
      return onto(dialect.endOfRoad[side ?? 'other']);
    case 'new name':
      return continueOn('Continue straight');
    case 'notification':
      return continueOn('Continue');
    case 'off ramp':
    case 'on ramp':
      return rampText(step, dialect);
    case 'fork':
      return onto(`Keep ${side ?? 'straight'}`);
    case 'merge':
      return onto('Merge');
    case 'roundabout':
      return roundaboutText(reading, next);
    case 'exit roundabout':
      return onto('Exit the roundabout');
    case 'turn': {
      const words = turn && TURN_WORDS[turn];
      return words ? onto(words) : continueOn(turn === 'straight' ? dialect.unnamedStraight : 'Continue');
    }
  }
}

const SIDED = ['turn', 'end of road', 'fork', 'off ramp', 'on ramp'];

/** The side that a driver has to know of. A numbered exit is taken to lie on the right, where traffic drives there. */
function sideToTell({ kind, side, exit, traffic }: StepReading): Side | null {
  const isExpected = kind === 'off ramp' && exit !== '' && side === 'right' && traffic === 'right';
  return SIDED.includes(kind) && !isExpected ? side : null;
}

function rampText(step: RouteStep, dialect: Dialect): string {
  const reading = readStep(step);
  const way = reading.exit ? `Exit ${reading.exit}` : reading.kind === 'off ramp' ? 'the exit' : 'the ramp';
  const side = sideToTell(reading);
  const toward = reading.toward || dialect.rampRoad(step);
  return `Take ${way}${side ? ` on the ${side}` : ''}${toward && ` toward ${toward}`}`;
}

/** "Enter the roundabout, take the 2nd exit onto Elm Street". The road is named by the step that leaves the roundabout. */
function roundaboutText(roundabout: StepReading, next: Step): string {
  const { road, toward } = next && isRoundaboutExit(next) ? readStep(next) : roundabout;
  const where = road ? ` onto ${road}` : toward && ` toward ${toward}`;
  const { wayOut } = roundabout;
  return wayOut ? `Enter the roundabout, take the ${ordinal(wayOut)} exit${where}` : 'Enter the roundabout';
}

function ordinal(number: number): string {
  const ending = number % 100 > 10 && number % 100 < 14 ? 'th' : (['th', 'st', 'nd', 'rd'][number % 10] ?? 'th');
  return `${number}${ending}`;
}

/** What an instruction says of the maneuver itself, without the road that it leads to. */
export const deedIn = (words: string) => words.split(/ (?:onto|towards?|to stay on|on(?! the (?:left|right)\b)) /i)[0]!;

/** What the route service says itself; empty where that leaves out the side. */
export function ownWords(step: RouteStep): string {
  const reading = readStep(step);
  const side = sideToTell(reading);
  return !side || deedIn(reading.words).toLowerCase().includes(side) ? reading.words : '';
}

/** Many route services give no text of their own. That for the end mostly says that the driver is there, in whatever language. */
export function spokenInstruction(step: RouteStep, next?: Step): string {
  const own = ownWords(step);
  if (own && (readStep(step).kind !== 'arrive' || /^your destination/i.test(own))) return own;
  return followerInstruction(step, next);
}

/** A step away from the start reads "Start" only to who has yet to leave: who is faster was given another route on the way. */
export const isLeaving = (speedMph = 0): boolean => speedMph < 10;
