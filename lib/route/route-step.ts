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
  geometry?: unknown;
  intersections?: unknown[];
  lanes?: unknown;
}

export const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

export const maneuverType = (step: RouteStep) => text(step.maneuver?.type).toLowerCase();
export const maneuverModifier = (step: RouteStep) => text(step.maneuver?.modifier).toLowerCase();

export const isRoundabout = (step: RouteStep) => /^(roundabout|rotary)$/.test(maneuverType(step));
export const isRoundaboutExit = (step: RouteStep) => /^exit (roundabout|rotary)$/.test(maneuverType(step));

/** The road goes on under another name, or the service has something to note: nobody has to do anything there. */
export const isNameChange = (step: RouteStep) =>
  /^(new name|notification)$/.test(maneuverType(step)) && step.mode !== 'ferry' && !isNamedCorner(step);

/** A road that takes its new name round a corner is a turn to whoever drives it. */
const isNamedCorner = (step: RouteStep) => maneuverType(step) === 'new name' && /^(sharp )?(left|right)$/.test(maneuverModifier(step));

/** Whoever goes on where the road leads does nothing either, but may doubt it at a junction. */
export const isStraightOn = (step: RouteStep) => /^(turn|continue|use lane)$/.test(maneuverType(step)) && maneuverModifier(step) === 'straight';

/** "Main St (US 1)", or whichever of name and number the road has; some services give the number as the name, too. */
export function roadLabel(step: RouteStep): string {
  const name = text(step.name);
  const ref = text(step.ref);
  return name && ref && name !== ref ? `${name} (${ref})` : name || ref;
}

/** The first signposted destination. */
export function firstDestination(step: RouteStep): string {
  return text(text(step.destinations).split(',')[0]);
}

/** Containment decides, so "slight left" is found by "left" once the sharper words are through. */
const ARROWS = [
  ['uturn', '↩'],
  ['sharp left', '⟲'],
  ['sharp right', '⟳'],
  ['left', '↰'],
  ['right', '↱'],
] as const;

/** The side of these is no turn: on it lies the place, or the way into the roundabout, wherever that is left. */
export const isWithoutTurn = (type = '') => /^(arrive|roundabout|rotary)$/i.test(type);

/** The arrow of a step's maneuver; straight on when there is none. */
export const arrowOf = (step: RouteStep | null | undefined) =>
  step ? arrowFor(maneuverModifier(step), maneuverType(step)) : arrowFor();

export function arrowFor(modifier = '', type = ''): string {
  if (/^arrive$/i.test(type)) return '⚑';
  if (/^(roundabout|rotary)$/i.test(type)) return '↻';
  const direction = modifier.toLowerCase();
  return ARROWS.find(([word]) => direction.includes(word))?.[1] ?? '↑';
}
