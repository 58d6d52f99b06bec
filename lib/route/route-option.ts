import { counted } from '../figures.ts';
import type { LngLat } from '../geo.ts';
import { METRES_PER_MILE } from '../units.ts';
import type { AdaptedRoute } from './directions.ts';
import type { SelectedRoute } from './route-record.ts';
import type { RouteStep } from './route-step.ts';

/** One alternative in the route service's reply. */
export interface RouteOption {
  routeId?: string;
  routeType?: string;
  isAlternate?: boolean;
  /** `routeId` of the option that this one is an alternative to. */
  alternateOf?: string;
  name?: string;
  personality?: string;
  tags?: string[];
  durationSeconds?: number;
  duration?: number;
  distanceMeters?: number;
  distance?: number;
  geometry?: { type?: string; coordinates?: LngLat[] };
  provider?: string;
  steps?: RouteStep[];
}

export interface RouteReply {
  ok?: boolean;
  error?: string;
  message?: string;
  result?: { options?: RouteOption[] };
  options?: RouteOption[];
}

/** Nobody can be led along less than a line, whatever else is told of the way. */
export const hasLine = ({ geometry }: RouteOption): boolean => (geometry?.coordinates?.length ?? 0) >= 2;

/** An option as others hand routes on. Its steps stay as the service gave them, so that guidance words them as ever. */
export function asDirections(option: RouteOption): AdaptedRoute {
  const { distanceMeters: distance = 0, durationSeconds: duration = 0, geometry, name, routeType, steps = [] } = option;
  const { type = 'LineString', coordinates = [] } = geometry ?? {};
  return {
    distance,
    duration,
    geometry: { type, coordinates },
    legs: [{ distance, duration, summary: name ?? '', steps }],
    _korvel: { routeType, preferences: {} },
  };
}

/** The other way round, with the steps of all legs in order. */
export const asOption = ({ distance, duration, geometry, legs, _korvel }: AdaptedRoute): RouteOption => ({
  routeType: _korvel?.routeType,
  distanceMeters: distance,
  durationSeconds: duration,
  geometry,
  steps: legs.flatMap(({ steps }) => steps),
});

/** One option as the route picker shows it. */
export interface RouteCard {
  name: string;
  /** Whole minutes. */
  duration: number;
  /** Miles with one decimal. */
  distance: number;
  geometry?: RouteOption['geometry'];
  provider: string;
  type: string;
  isAlternate: boolean;
  /** What is true of this way and not of all: "Fastest · Tolls". */
  apart: string;
  raw: RouteOption;
}

/** Stands where a tab has no second way to offer. */
export interface NoAlternate {
  _noAlternatePlaceholder: true;
  name: string;
  routeType: string;
}

export type PickerTab = 'best' | 'scenic' | 'fastest' | 'eco';

const BEST_TYPES = ['fastest', 'scenic', 'eco'];

const seconds = (option: RouteOption) => Number(option.durationSeconds ?? option.duration ?? 0);
const metres = (option: RouteOption) => Number(option.distanceMeters ?? option.distance ?? 0);

/**
 * What a tab shows: the best of each kind, or one kind with its own alternative. An alternative is never made up, and
 * when a tab's kinds are missing the driver sees whatever routes there are.
 */
export function cardsFor(tab: PickerTab, options: RouteOption[]): Array<RouteCard | NoAlternate> {
  const primary = (type: string) => options.find((option) => option.routeType === type && !option.isAlternate);
  let chosen: Array<RouteOption | undefined>;
  let placeholder: NoAlternate[] = [];
  if (tab === 'best') {
    chosen = BEST_TYPES.map(primary);
  } else {
    const main = primary(tab);
    const other =
      main &&
      options.find((option) => option.routeType === tab && option.isAlternate && option.alternateOf === main.routeId && onlyOnce([main, option])[1]);
    chosen = [main, other];
    if (main && !other) {
      placeholder = [{ _noAlternatePlaceholder: true, name: 'No alternate route available', routeType: tab }];
    }
  }
  const found = chosen.filter((option) => option !== undefined);
  const shown = onlyOnce(found.length ? found : options.slice(0, 3));
  // Without highways, nobody may have looked for the fastest.
  const quickest = options.some(({ routeType }) => routeType === 'fastest') ? Math.min(...options.map(seconds)) : undefined;
  return [...shown.map((option, i) => toCard(option, i, apartText(option, shown, quickest))), ...placeholder];
}

/** The quickest way may also be the one with the least fuel; there is nothing to choose between two that are the same. */
function onlyOnce(options: RouteOption[]): RouteOption[] {
  const lines = options.map(({ geometry }) => geometry && JSON.stringify(geometry));
  return options.filter((_, i) => !lines[i] || lines.indexOf(lines[i]) === i);
}

/** What roads a way has, by the service's tag for them, or has not while others have. */
const ROADS: Array<[tag: string, has: string, hasNot?: string]> = [
  ['scenic', 'Scenic'],
  ['highway', '', 'No highways'],
  ['toll', 'Tolls'],
  ['ferry', 'Ferry'],
];

/**
 * Of the way itself, whatever the driver looked for: one road is the same on every tab. The quickest may be a way that this
 * tab doesn't show.
 */
function apartText(option: RouteOption, shown: RouteOption[], quickest: number | undefined): string {
  const roads = ROADS.map(([tag, has, hasNot]) => {
    const isOn = ({ tags }: RouteOption) => tags?.includes(tag);
    const isShared = shown.every((other) => isOn(other) === isOn(option));
    if (isShared || !option.tags) return '';
    return isOn(option) ? has : hasNot;
  });
  return [seconds(option) === quickest && 'Fastest', ...roads].filter(Boolean).join(' · ');
}

function toCard(option: RouteOption, position: number, apart: string): RouteCard {
  const { geometry } = option;
  const plain = option.name || option.personality || '';
  return {
    name: option.isAlternate
      ? `Alternate ${plain.replace(/^alternate\s+/i, '')}`.trim()
      : plain || `Route Option ${position + 1}`,
    // Even the next corner takes a minute; 0 stands for a service that doesn't tell.
    duration: Math.max(Math.sign(seconds(option)), Math.round(seconds(option) / 60)),
    distance: Math.round((metres(option) / METRES_PER_MILE) * 10) / 10,
    // Some routing engines answer with the bare points.
    geometry: Array.isArray(geometry) ? { type: 'LineString', coordinates: geometry } : geometry,
    provider: option.provider || 'osrm',
    type: option.routeType || option.personality || 'real_route',
    isAlternate: Boolean(option.isAlternate),
    apart,
    raw: option,
  };
}

/** "2 hours 5 minutes". */
export function minutesText(value: number): string {
  const total = Math.round(Math.max(0, Number(value) || 0));
  const hours = Math.floor(total / 60);
  const minutes = total % 60;
  if (!hours) return counted(minutes, 'minute');
  return minutes ? `${counted(hours, 'hour')} ${counted(minutes, 'minute')}` : counted(hours, 'hour');
}

/** How much longer a route is than the first one shown, at a glance: "+5 min, −1 mi". */
export function differenceText(card: RouteCard, first: RouteCard): string {
  const signed = (amount: number, text: string) => (amount ? [`${amount > 0 ? '+' : '−'}${text}`] : []);
  const longer = card.duration - first.duration;
  const [hours, minutes] = [Math.floor(Math.abs(longer) / 60), Math.abs(longer) % 60];
  const farther = Math.round((card.distance - first.distance) * 10) / 10;
  return [...signed(longer, `${hours ? `${hours} h ` : ''}${minutes} min`), ...signed(farther, `${Math.abs(farther)} mi`)].join(', ');
}

/** Every step is handed over, but only the first ones with all that is known of their junctions: storage is small. */
const STEPS_WITH_JUNCTIONS = 80;

/** The route as it is handed to the map page, without what guidance never reads. */
export function slimRoute(card: RouteCard): SelectedRoute {
  const { raw } = card;
  return {
    name: card.name,
    type: card.type,
    duration: card.duration,
    distance: card.distance,
    distanceMeters: metres(raw),
    durationSeconds: seconds(raw),
    geometry: card.geometry,
    provider: card.provider,
    routeId: raw.routeId ?? null,
    steps: (raw.steps ?? []).map((step, i) => slimStep(step, i < STEPS_WITH_JUNCTIONS)),
  };
}

type Lane = { indications?: unknown; valid?: unknown; active?: unknown };
type Intersection = { location?: unknown; bearings?: unknown; entry?: unknown; in?: unknown; out?: unknown; lanes?: unknown };

export function slimStep(step: RouteStep, withJunctions = true): RouteStep {
  const { maneuver } = step;
  // Lane data come under several names, depending on the routing engine.
  const named = step as Record<string, unknown>;
  const laneCount = named['laneCount'] ?? named['totalLanes'] ?? null;
  const turnLanes = Object.fromEntries(
    ['', '_forward', '_backward'].map((way) => [
      `turn_lanes${way}`,
      named[`turn_lanes${way}`] ?? named[`turn:lanes${way.replace('_', ':')}`] ?? null,
    ]),
  );
  return {
    maneuver: maneuver
      ? {
          instruction: maneuver.instruction,
          modifier: maneuver.modifier,
          type: maneuver.type,
          location: maneuver.location,
          exit: maneuver.exit,
        }
      : null,
    name: step.name,
    ref: step.ref,
    destinations: step.destinations,
    exits: step.exits,
    rotary_name: step.rotary_name,
    mode: step.mode,
    driving_side: step.driving_side,
    distance: step.distance,
    duration: step.duration,
    // The route's own line goes all the way.
    geometry: null,
    intersections: withJunctions && Array.isArray(step.intersections) ? (step.intersections as Intersection[]).map(slimIntersection) : [],
    lanes: step.lanes ?? laneCount,
    laneCount,
    ...turnLanes,
  } as RouteStep;
}

function slimIntersection({ location, bearings, entry, in: from, out, lanes }: Intersection) {
  const slimLane = ({ indications, valid, active }: Lane) => ({ indications, valid, active });
  return { location, bearings, entry, in: from, out, lanes: Array.isArray(lanes) ? (lanes as Lane[]).map(slimLane) : [] };
}
