import type { LngLat } from '../geo.ts';

/** One step of a route as the route service gives it. Every field may be missing in a stored route. */
export interface RouteStep {
  maneuver?: {
    type?: string;
    modifier?: string;
    instruction?: string;
    location?: LngLat;
    exit?: number;
    bearing_before?: number;
    bearing_after?: number;
  } | null;
  name?: string;
  ref?: string;
  destinations?: string;
  exits?: string;
  rotary_name?: string;
  mode?: string;
  driving_side?: string;
  /** Metres. */
  distance?: number;
  /** Seconds. */
  duration?: number;
  /** Some services tell the maneuver's words and the distance by these names. */
  instruction?: string;
  distanceMeters?: number;
  geometry?: unknown;
  intersections?: unknown[];
  lanes?: unknown;
}

/** From left to right, after the turn back. */
export const TURNS = ['uturn', 'sharp left', 'left', 'slight left', 'straight', 'slight right', 'right', 'sharp right'] as const;
export type Turn = (typeof TURNS)[number];
export type Side = 'left' | 'right';

const KINDS = [
  'depart',
  'arrive',
  'turn',
  'end of road',
  'new name',
  'notification',
  'off ramp',
  'on ramp',
  'fork',
  'merge',
  'roundabout',
  'exit roundabout',
] as const;
export type StepKind = (typeof KINDS)[number];

/** What a step asks of the driver and where it leads. All who show, say or draw a maneuver take it from here. */
export interface StepReading {
  kind: StepKind;
  /** Null where there is none, or nobody knows which. */
  turn: Turn | null;
  side: Side | null;
  /** "Main St (US 1)", or whichever of name and number the road has. */
  road: string;
  /** The exit's number on its sign: "12B". */
  exit: string;
  /** Which way out of a roundabout. */
  wayOut: number | null;
  /** The first signposted destination. */
  toward: string;
  /** The service's own text, without the full stop that some put. */
  words: string;
  /** The side of the road on which traffic drives there. */
  traffic: Side;
}

export const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

const readings = new WeakMap<RouteStep, StepReading>();

/** A step is read once, however many ask; a stored one keeps what its service said, and nothing else. */
export function readStep(step: RouteStep): StepReading {
  let reading = readings.get(step);
  if (!reading) readings.set(step, (reading = read(step)));
  return reading;
}

function read(step: RouteStep): StepReading {
  const { maneuver } = step;
  // Some callers know only a turn, and give it as the type.
  const modifier = turnIn(text(maneuver?.modifier) || text(maneuver?.type));
  const kind = kindOf(step, modifier);
  // The side of these is no turn: on it lies the place, or the way into the roundabout, wherever that is left.
  const isWithoutTurn = kind === 'arrive' || kind === 'roundabout';
  const isBoarding = step.mode === 'ferry' && modifier === 'straight';
  const turn = isWithoutTurn || isBoarding ? null : modifier;
  return {
    kind,
    turn,
    side: sideOf(turn),
    road: roadOf(step),
    exit: text(step.exits),
    wayOut: maneuver?.exit ?? null,
    toward: text(text(step.destinations).split(',')[0]),
    words: text(maneuver?.instruction).replace(/\.$/, ''),
    traffic: step.driving_side === 'left' ? 'left' : 'right',
  };
}

const TURN_WORDS: ReadonlyArray<[words: RegExp, turn: Turn]> = [
  [/u-?turn/i, 'uturn'],
  [/sharp left/i, 'sharp left'],
  [/sharp right/i, 'sharp right'],
  [/(slight|keep|bear) left/i, 'slight left'],
  [/(slight|keep|bear) right/i, 'slight right'],
  [/\bleft\b/i, 'left'],
  [/\bright\b/i, 'right'],
  [/\bstraight\b/i, 'straight'],
];

export const turnIn = (words: string): Turn | null => TURN_WORDS.find(([pattern]) => pattern.test(words))?.[1] ?? null;

const sideOf = (turn: Turn | null): Side | null => (turn?.includes('left') ? 'left' : turn?.includes('right') ? 'right' : null);

function kindOf({ maneuver, mode }: RouteStep, turn: Turn | null): StepKind {
  const type = text(maneuver?.type).toLowerCase().replace('rotary', 'roundabout');
  const kind = KINDS.find((known) => known === type) ?? 'turn';
  if (kind !== 'new name' && kind !== 'notification') return kind;
  // A road that takes its new name round a corner is a turn to whoever drives it, and a ferry is boarded.
  const isCorner = kind === 'new name' && sideOf(turn) !== null && !turn!.startsWith('slight');
  return isCorner || mode === 'ferry' ? 'turn' : kind;
}

/** Some services give the number as the name, too, and some a mark where there is none. */
function roadOf(step: RouteStep): string {
  const name = text(step.name).replace(/^(-|unnamed road)$/i, '');
  const ref = text(step.ref);
  return name && ref && name !== ref ? `${name} (${ref})` : name || ref;
}

export const roadLabel = (step: RouteStep) => readStep(step).road;
export const maneuverType = (step: RouteStep) => readStep(step).kind;

export const isRoundabout = (step: RouteStep) => maneuverType(step) === 'roundabout';
export const isRoundaboutExit = (step: RouteStep) => maneuverType(step) === 'exit roundabout';

/** The road goes on under another name, or the service has something to note: nobody has to do anything there. */
export const isNameChange = (step: RouteStep) => /^(new name|notification)$/.test(maneuverType(step));

/** Whoever goes on where the road leads does nothing either, but may doubt it at a junction. */
export const isStraightOn = (step: RouteStep) => maneuverType(step) === 'turn' && readStep(step).turn === 'straight';

/** Each app has arrows of its own. */
export type Arrows = Readonly<Record<Turn, string>>;

const ARROWS: Arrows = {
  uturn: '↩',
  'sharp left': '⟲',
  left: '↰',
  'slight left': '↰',
  straight: '↑',
  'slight right': '↱',
  right: '↱',
  'sharp right': '⟳',
};

/** Round the island as traffic goes there. */
const ROUND = { right: '↺', left: '↻' };

/** The arrow of a step's maneuver; straight on when there is none. */
export function arrowOf(step: RouteStep | null | undefined, arrows = ARROWS): string {
  const { kind, turn, traffic } = readStep(step ?? {});
  if (kind === 'arrive') return '⚑';
  return kind === 'roundabout' ? ROUND[traffic] : arrows[turn ?? 'straight'];
}

export const arrowFor = (modifier?: string, type?: string) => arrowOf({ maneuver: { type, modifier } });
